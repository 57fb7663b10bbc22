import { tryParseJson } from '../../frame/json';
import { onDevice } from '../../frame/kept';
import { roundQuantity } from '../line';

/**
 * The parts of the unsent change of one line's quantity, for example 2 and later -1. Their keys are random ids, by
 * which a tab recognises parts that another tab has already sent.
 */
type Parts = Record<string, number>;

/** Storage key for the ids of changes that a tab has sent, or is about to send. */
const DONE = 'doneAdditions';
/** How many ids are stored. Older ids are dropped, because open tabs hardly need them any more. */
const MOST = 200;

const storedDoneIds = (): string[] => tryParseJson<string[]>(onDevice.getItem(DONE), []);
const sum = (amounts: number[]): number => amounts.reduce((all, each) => all + each, 0);

/**
 * Quantity changes that have yet to be sent. Other tabs may have restored the same changes from the device's storage.
 * The first tab that has read the cart sends them, and the others skip them.
 */
export class Additions {
  constructor(readonly byKey: Record<string, Parts> = {}) {}

  get hasAny(): boolean {
    return Object.keys(this.byKey).length > 0;
  }

  /**
   * Gives an id to the part of a line's change that has none yet. Call this before the line is stored on the device, so
   * that only one tab sends the change. `quantity` is by how much the line differs from the back end's.
   */
  assignId(key: string, quantity: number): void {
    const parts = (this.byKey[key] ??= {});
    const more = roundQuantity(quantity - sum(Object.values(parts)));
    if (more) parts[Math.random().toString(36).slice(2)] = more;
  }

  /** Takes over another tab's changes of a line. Returns by how much they change the quantity here. */
  adoptFromTab(key: string, parts: Parts = {}): number {
    const own = (this.byKey[key] ??= {});
    const names = storedDoneIds();
    const news = Object.entries(parts).filter(([name]) => !(name in own) && !names.includes(name));
    Object.assign(own, Object.fromEntries(news));
    return sum(news.map(([, quantity]) => quantity));
  }

  /** Returns how much of a line's change another tab has sent, or is about to send. */
  quantitySentElsewhere(key: string): number {
    const names = storedDoneIds();
    const parts = Object.entries(this.byKey[key] ?? {});
    return sum(parts.filter(([name]) => names.includes(name)).map(([, quantity]) => quantity));
  }

  /** Marks all changes as done, so that other tabs don't send them again. This tab has sent them, or is about to. */
  markDone(): void {
    const names = Object.values(this.byKey).flatMap(parts => Object.keys(parts));
    if (names.length) onDevice.setItem(DONE, JSON.stringify([...storedDoneIds(), ...names].slice(-MOST)));
    for (const key in this.byKey) delete this.byKey[key];
  }
}
