import { DestroyRef, inject } from '@angular/core';
import { Cart } from '../../cart/cart';
import { Events } from '../../frame/events';
import { quietly } from '../../frame/quietly';
import { Places } from '../../frame/routing/places';
import { SingleOperationQueue } from '../../frame/single-operation-queue';
import { PermanentFilters } from '../../product/permanent-filters';

/**
 * For this long after a failure, scroll events load nothing. The message about the failure moves the list, which causes
 * such events although the shopper isn't scrolling.
 */
const MOVING_MS = 1000;

/** The state of a list that is kept while the shopper is on another screen. */
interface Kept<Item> {
  items: Item[];
  received: number;
  total?: number;
  ended: boolean;
  filteredBy: string;
}

/**
 * The list of a screen, which is loaded page by page. The screen creates it in an injection context, and passes a
 * function that loads a page. If the shopper returns with "back" or "forward", the list is usually restored.
 */
export abstract class ListPages<Item = unknown, Page extends { total: number } = { total: number }> {
  /** New pages are added to the same array. `reset` replaces it by a new one. */
  items: Item[] = [];
  /** The number of all entries. Undefined until the first page is loaded. */
  total?: number;
  /** Whether a page is loading. Already true before the screen calls `start`, unless the list was restored. */
  loading = true;
  /** Whether the last request for a page has failed. */
  failed = false;
  /** Called after each new page, if the screen has set it. `before` is the number of entries before that page. */
  listed?(page: Page, before: number): void;

  protected readonly cart = inject(Cart);
  /** How many entries the back end has sent. `items` can contain others, too. */
  protected received = 0;
  private readonly permanent = inject(PermanentFilters);
  private readonly queue = new SingleOperationQueue<void>();
  private ended = false;
  private failedAt = -MOVING_MS;
  /**
   * Incremented by every reset, and when the screen closes, to detect responses to earlier requests, which no longer
   * belong to the list.
   */
  private era = 0;

  /**
   * The list ends with an empty page. With `endsAtTotal`, it also ends as soon as it has as many entries as the total
   * says.
   */
  constructor(
    private readonly getPage: (from: number) => Promise<Page>,
    private readonly endsAtTotal = false,
  ) {
    const [destroyed, events, places] = [inject(DestroyRef), inject(Events), inject(Places)];
    const hasJustFailed = () => performance.now() - this.failedAt < MOVING_MS;
    events.on('vertical-scroll-end', () => void (hasJustFailed() || this.more()), destroyed);
    destroyed.onDestroy(() => this.era++);
    places.keepOnLeave(this.constructor, (): Kept<Item> | undefined => this.stateToKeep(), destroyed);
    this.restore(places.getKept(this.constructor) as Kept<Item> | undefined);
  }

  /** Adds a page to `items`, and returns how many entries the back end has sent in it. */
  protected abstract add(page: Page): number;

  /** Whether the list has been loaded, but has no entries. */
  get isEmpty(): boolean {
    return this.total === 0 && !this.loading;
  }

  /** Whether all pages are loaded. */
  get isComplete(): boolean {
    return this.ended;
  }

  /** Loads the first page. Returns undefined if the list already has entries, because it has been restored. */
  start(): Promise<void> | undefined {
    return this.items.length ? undefined : this.reset();
  }

  /** Loads the next page, unless all are loaded or a request is in progress. */
  async more(): Promise<void> {
    if (!this.loading && !this.ended) await this.loadNextPage();
  }

  /** Empties the list and loads its first page again, for example after a change of the filters. */
  reset(): Promise<void> {
    this.era++;
    this.items = [];
    this.received = 0;
    this.total = undefined;
    this.ended = false;
    this.loading = true;
    return this.queue.do(() => this.loadNextPage());
  }

  private async loadNextPage(): Promise<void> {
    const { era } = this;
    this.loading = true;
    this.failed = false;
    const page = await quietly(this.getPage(this.received));
    if (era !== this.era) return;
    this.loading = false;
    // After a failure, `<pages-end>` below the list shows a message and a button to retry.
    this.failed = !page;
    if (!page) {
      this.failedAt = performance.now();
      return;
    }
    const before = this.items.length;
    this.total = page.total;
    const length = this.add(page);
    this.listed?.(page, before);
    this.received += length;
    if (!length) this.total = this.received;
    this.ended = !length || (this.endsAtTotal && this.received >= page.total);
  }

  private stateToKeep(): Kept<Item> | undefined {
    const { items, received, total, ended } = this;
    return items.length ? { items, received, total, ended, filteredBy: this.filterKey } : undefined;
  }

  private restore(kept: Kept<Item> | undefined): void {
    if (kept?.filteredBy !== this.filterKey) return;
    const { items, received, total, ended } = kept;
    Object.assign(this, { items, received, total, ended, loading: false });
  }

  private get filterKey(): string {
    return String(this.permanent.productTags);
  }
}
