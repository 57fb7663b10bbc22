import { DestroyRef, Injectable, inject } from '@angular/core';
import { Events } from '../frame/events';
import { tryParseJson } from '../frame/json';
import { storedNameOf, onDevice } from '../frame/kept';
import { quietly } from '../frame/quietly';

/**
 * Called with the ids of the tags that were added or removed. If the listener returns a promise, the next change is
 * reported only after it has settled.
 */
export type PermanentFiltersListener = (changed: number[]) => unknown;

const KEY = 'zentaro-permanentFilters';
const LOGIN_KEY = 'userLoginData';
/** The type of filter under which the tags are stored. There is no other type. */
const PRODUCT_TAGS = 1;
const QUIET_MS = 100;

/**
 * The stored filters: the ids of the tags, and in `of` the id of the shopper who has chosen them. Guests have no id.
 */
interface Stored {
  [PRODUCT_TAGS]?: unknown;
  of?: number;
}

/** The product tags by which the shopper filters the whole shop. They are stored on the device. */
@Injectable({ providedIn: 'root' })
export class PermanentFilters {
  /**
   * The ids of the tags, in the order in which they were added. This is always the same array, and only this service
   * changes it.
   */
  readonly productTags: readonly number[] = storedTags();
  private readonly listeners = new Set<PermanentFiltersListener>();
  private readonly changed = new Set<number>();
  private told?: Promise<unknown[]>;
  private telling: Promise<unknown> = Promise.resolve();
  private timer?: ReturnType<typeof setTimeout>;
  private startNotifying = () => undefined as void;

  constructor() {
    // Another tab has changed the filters or the login. Applies the filters here, too, so that both tabs show the same
    // products.
    addEventListener('storage', ({ key }) => {
      if (key === storedNameOf(KEY) || key === LOGIN_KEY) quietly(this.applyInThisTab(storedTags()));
    });
    // This event follows a login as well as a logout. The filters of a guest stay when the guest logs in, but those of
    // a shopper no longer apply after their logout.
    inject(Events).on('session.ended', () => quietly(this.replaceTagsAndNotify(storedTags())));
  }

  hasProductTagFilter(id: number): boolean {
    return this.productTags.includes(id);
  }

  /** No screen uses this or `removeProductTagFilter` yet. */
  addProductTagFilter(id: number): Promise<unknown[]> {
    return this.addProductTagsFilters([id]);
  }

  removeProductTagFilter(id: number): Promise<unknown[]> {
    return this.removeProductTagsFilters([id]);
  }

  addProductTagsFilters(ids: readonly number[], replaceOthers = false): Promise<unknown[]> {
    const kept = this.productTags.filter(id => !replaceOthers || ids.includes(id));
    return this.replaceTagsAndNotify([...new Set([...kept, ...ids])]);
  }

  removeProductTagsFilters(ids: readonly number[]): Promise<unknown[]> {
    return this.replaceTagsAndNotify(this.productTags.filter(id => !ids.includes(id)));
  }

  /** Changes the filters only in this tab. The stored ones stay as the shopper has chosen them. */
  applyInThisTab(ids: readonly number[]): Promise<unknown[]> {
    return this.replaceTagsAndNotify([...ids], false);
  }

  /** No screen uses this yet. */
  clearProductTagsFilters(): Promise<unknown[]> {
    return this.replaceTagsAndNotify([]);
  }

  /** Calls `listener` after each change, until the returned function is called or `until` is destroyed. */
  subscribe(listener: PermanentFiltersListener, until?: DestroyRef): () => void {
    // The shopper may have left the screen before it subscribed.
    if (until?.destroyed) return () => undefined;
    this.listeners.add(listener);
    const unsubscribe = () => void this.listeners.delete(listener);
    until?.onDestroy(unsubscribe);
    return unsubscribe;
  }

  /**
   * Changes the filters and notifies the listeners. Changes that are less than 100 ms apart are reported together.
   * Resolves with the results of the listeners, or rejects with the first failure.
   */
  private replaceTagsAndNotify(ids: number[], isKept = true): Promise<unknown[]> {
    // Stores the filters at once, because the app may be about to reload. Does so even if the filters are the same as
    // before. If a guest has just logged in, they are now stored as that shopper's filters.
    if (isKept && (ids.length || !belongToOtherShopper())) {
      onDevice.setItem(KEY, JSON.stringify({ [PRODUCT_TAGS]: ids, of: loggedInShopperId() } satisfies Stored));
    }
    const before = [...this.productTags];
    const changed = [...ids.filter(id => !before.includes(id)), ...before.filter(id => !ids.includes(id))];
    if (!changed.length) return Promise.resolve([]);
    (this.productTags as number[]).splice(0, before.length, ...ids);
    for (const id of changed) this.changed.add(id);
    if (!this.told) {
      const before = this.telling;
      const quiet = new Promise<void>(resolve => (this.startNotifying = resolve));
      this.told = quiet.then(() => before).then(() => this.notifyListeners());
      this.telling = quietly(this.told);
    }
    clearTimeout(this.timer);
    this.timer = setTimeout(this.startNotifying, QUIET_MS);
    return this.told;
  }

  private notifyListeners(): Promise<unknown[]> {
    const changed = [...this.changed];
    this.changed.clear();
    this.told = undefined;
    return Promise.all([...this.listeners].map(async listener => listener(changed)));
  }
}

const readStored = () => tryParseJson<Stored>(onDevice.getItem(KEY), {});

const loggedInShopperId = () => tryParseJson<{ uid?: number }>(onDevice.getItem(LOGIN_KEY), {}).uid;

/**
 * Whether the stored filters belong to a shopper who isn't logged in. They stay stored for that shopper's next login,
 * unless somebody else chooses filters before that.
 */
const belongToOtherShopper = () => ![undefined, loggedInShopperId()].includes(readStored().of);

function storedTags(): number[] {
  const ids = readStored()[PRODUCT_TAGS];
  return Array.isArray(ids) && !belongToOtherShopper() ? ids.filter(Number.isInteger) : [];
}
