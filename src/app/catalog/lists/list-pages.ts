import { DestroyRef, inject } from '@angular/core';
import { Cart } from '../../cart/cart';
import { Events } from '../../frame/events';
import { quietly } from '../../frame/quietly';
import { Places } from '../../frame/routing/places';
import { SingleOperationQueue } from '../../frame/single-operation-queue';
import { PermanentFilters } from '../../product/permanent-filters';

/** So long after a failure its message still moves what is on the screen, which isn't the shopper scrolling. */
const MOVING_MS = 1000;

/** What is worth keeping while the shopper is elsewhere. */
interface Kept<Item> {
  items: Item[];
  received: number;
  total?: number;
  ended: boolean;
  filteredBy: string;
}

/**
 * What a screen lists, which grows page by page. The screen makes it where it may call `inject()`, and says how a page
 * is got. Coming back to the screen, the shopper finds the same list.
 */
export abstract class ListPages<Item = unknown, Page extends { total: number } = { total: number }> {
  /** One list until the next `reset`. */
  items: Item[] = [];
  /** As the last answer said. */
  total?: number;
  /** Also until the screen starts it. */
  loading = true;
  /** The last page couldn't be got. */
  failed = false;
  /** Told of each page that has come into the list, and how many entries stood before it. */
  listed?(page: Page, before: number): void;

  protected readonly cart = inject(Cart);
  /** How many the back end has sent. */
  protected received = 0;
  private readonly permanent = inject(PermanentFilters);
  private readonly queue = new SingleOperationQueue<void>();
  private ended = false;
  private failedAt = -MOVING_MS;
  /** Grows with every reset: what was asked for before it doesn't belong to the list any more. */
  private era = 0;

  /** A list ends with an empty page, or with the number that the answers name. */
  constructor(
    private readonly getPage: (from: number) => Promise<Page>,
    private readonly endsAtTotal = false,
  ) {
    const [destroyed, events, places] = [inject(DestroyRef), inject(Events), inject(Places)];
    const isMoving = () => performance.now() - this.failedAt < MOVING_MS;
    events.on('vertical-scroll-end', () => void (isMoving() || this.more()), destroyed);
    destroyed.onDestroy(() => this.era++);
    places.keep(this.constructor, (): Kept<Item> | undefined => this.keep(), destroyed);
    this.restore(places.kept(this.constructor) as Kept<Item> | undefined);
  }

  /** Lists a page, and says how many it has. */
  protected abstract add(page: Page): number;

  /** The filtered list has nothing in it. */
  get isEmpty(): boolean {
    return this.total === 0 && !this.loading;
  }

  /** Nothing follows what is listed. */
  get isWhole(): boolean {
    return this.ended;
  }

  /** The first page, unless the shopper came back to a list that is here already. */
  start(): Promise<void> | undefined {
    return this.items.length ? undefined : this.reset();
  }

  /** The next page, if there is one and none is on its way. */
  async more(): Promise<void> {
    if (!this.loading && !this.ended) await this.load();
  }

  /** Begins anew, with what the shopper wants now. */
  reset(): Promise<void> {
    this.era++;
    this.items = [];
    this.received = 0;
    this.total = undefined;
    this.ended = false;
    this.loading = true;
    return this.queue.do(() => this.load());
  }

  private async load(): Promise<void> {
    const { era } = this;
    this.loading = true;
    this.failed = false;
    const page = await quietly(this.getPage(this.received));
    if (era !== this.era) return;
    this.loading = false;
    // What follows the list says so, and offers to try again.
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

  private keep(): Kept<Item> | undefined {
    const { items, received, total, ended } = this;
    return items.length ? { items, received, total, ended, filteredBy: this.filteredBy } : undefined;
  }

  private restore(kept: Kept<Item> | undefined): void {
    if (kept?.filteredBy !== this.filteredBy) return;
    const { items, received, total, ended } = kept;
    Object.assign(this, { items, received, total, ended, loading: false });
  }

  private get filteredBy(): string {
    return String(this.permanent.productTags);
  }
}
