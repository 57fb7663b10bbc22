import { DestroyRef, Injectable, inject } from '@angular/core';
import { Events } from '../frame/events';
import { tryParseJson } from '../frame/json';
import { nameOf, onDevice } from '../frame/kept';
import { quietly } from '../frame/quietly';

/** Told the ids of the tags that changed; changes that follow wait until it has settled. */
export type PermanentFiltersListener = (changed: number[]) => unknown;

const KEY = 'zentaro-permanentFilters';
const LOGIN_KEY = 'userLoginData';
/** The kind of filter under which the device keeps them; there is no other. */
const PRODUCT_TAGS = 1;
const QUIET_MS = 100;

/** What the device keeps: the chosen ids, and who has chosen them, unless it was a guest. */
interface Stored {
  [PRODUCT_TAGS]?: unknown;
  of?: number;
}

/** The product tags by which the shopper filters the whole shop. They stay on the device. */
@Injectable({ providedIn: 'root' })
export class PermanentFilters {
  /** In the order in which they were added. One list for good, that only this service changes. */
  readonly productTags: readonly number[] = stored();
  private readonly listeners = new Set<PermanentFiltersListener>();
  private readonly changed = new Set<number>();
  private told?: Promise<unknown[]>;
  private telling: Promise<unknown> = Promise.resolve();
  private timer?: ReturnType<typeof setTimeout>;
  private tell = () => undefined as void;

  constructor() {
    // All tabs show the same shop.
    addEventListener('storage', ({ key }) => {
      if (key === nameOf(KEY) || key === LOGIN_KEY) quietly(this.showOnly(stored()));
    });
    // They go with their shopper, and come back with them. What a guest has chosen goes along into their login.
    inject(Events).on('session.ended', () => quietly(this.set(stored())));
  }

  hasProductTagFilter(id: number): boolean {
    return this.productTags.includes(id);
  }

  /** As `removeProductTagFilter`, no screen uses it so far: they come and go by lists. */
  addProductTagFilter(id: number): Promise<unknown[]> {
    return this.addProductTagsFilters([id]);
  }

  removeProductTagFilter(id: number): Promise<unknown[]> {
    return this.removeProductTagsFilters([id]);
  }

  addProductTagsFilters(ids: readonly number[], replaceOthers = false): Promise<unknown[]> {
    const kept = this.productTags.filter(id => !replaceOthers || ids.includes(id));
    return this.set([...new Set([...kept, ...ids])]);
  }

  removeProductTagsFilters(ids: readonly number[]): Promise<unknown[]> {
    return this.set(this.productTags.filter(id => !ids.includes(id)));
  }

  /** In this tab alone: the device keeps what the shopper has chosen. */
  showOnly(ids: readonly number[]): Promise<unknown[]> {
    return this.set([...ids], false);
  }

  /** No screen uses it so far. */
  clearProductTagsFilters(): Promise<unknown[]> {
    return this.set([]);
  }

  /** Listens until the answered function is called or `until` is destroyed. */
  subscribe(listener: PermanentFiltersListener, until?: DestroyRef): () => void {
    // A screen that had to wait for something may have been left meanwhile.
    if (until?.destroyed) return () => undefined;
    this.listeners.add(listener);
    const off = () => void this.listeners.delete(listener);
    until?.onDestroy(off);
    return off;
  }

  /** Changes of the same 100 ms are one. Answers what the listeners answer, or the first failure among them. */
  private set(ids: number[], isKept = true): Promise<unknown[]> {
    // At once, and even unchanged: the app may be about to reload, or have emptied the storage.
    if (isKept && (ids.length || !isOthers())) {
      onDevice.setItem(KEY, JSON.stringify({ [PRODUCT_TAGS]: ids, of: shopper() } satisfies Stored));
    }
    const before = [...this.productTags];
    const changed = [...ids.filter(id => !before.includes(id)), ...before.filter(id => !ids.includes(id))];
    if (!changed.length) return Promise.resolve([]);
    (this.productTags as number[]).splice(0, before.length, ...ids);
    for (const id of changed) this.changed.add(id);
    if (!this.told) {
      const before = this.telling;
      const quiet = new Promise<void>(resolve => (this.tell = resolve));
      this.told = quiet.then(() => before).then(() => this.flush());
      this.telling = quietly(this.told);
    }
    clearTimeout(this.timer);
    this.timer = setTimeout(this.tell, QUIET_MS);
    return this.told;
  }

  private flush(): Promise<unknown[]> {
    const changed = [...this.changed];
    this.changed.clear();
    this.told = undefined;
    return Promise.all([...this.listeners].map(async listener => listener(changed)));
  }
}

const read = () => tryParseJson<Stored>(onDevice.getItem(KEY), {});

/** Who is logged in on the device. */
const shopper = () => tryParseJson<{ uid?: number }>(onDevice.getItem(LOGIN_KEY), {}).uid;

/** They wait for who has chosen them. */
const isOthers = () => ![undefined, shopper()].includes(read().of);

function stored(): number[] {
  const ids = read()[PRODUCT_TAGS];
  return Array.isArray(ids) && !isOthers() ? ids.filter(Number.isInteger) : [];
}
