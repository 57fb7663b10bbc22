import { roundQuantity, isProduct } from '../line';
import type { RequestLine, ServerLine } from '../types';
import { requestedQuantity, serverKey } from './server-line';
import { type Late, Unanswered } from './unanswered';

/**
 * How long the cart counts as current after it has been read. If two devices change a line within this time, the last
 * change wins.
 */
const AT_ONCE = 10_000;
const ABOUT_TO_BE_READ = 60_000;

/** Which lines to delete: all, or the products with these keys and all lines that aren't products, such as fees. */
export type Unwanted = 'all' | string[];

/** The quantities in the back end's cart, as far as this device knows them. */
export class Known {
  /** Whether the back end's cart was read, so that `amounts` contains all its lines. `requireReading` resets this. */
  isRead = false;
  /** Lines to delete from the back end's cart once it has been read. */
  private leaving?: { unwanted: Unwanted; until?: number };
  readonly unanswered: Unanswered;
  private amounts = new Map<string, number>();
  private readAt = 0;
  private isDoubted = false;

  constructor(sent: Late[] = []) {
    this.unanswered = new Unanswered(sent);
  }

  get isCurrent(): boolean {
    return this.isRead && !this.isDoubted && Date.now() - this.readAt <= AT_ONCE;
  }

  /**
   * Call this if the back end's cart has to be read before more changes are sent. The `unwanted` lines are then deleted
   * there, unless the time `until` has passed.
   */
  requireReading(unwanted?: Unwanted, until?: number): void {
    this.isRead = false;
    this.leaving = unwanted && { unwanted, until };
  }

  /** The lines to delete from the back end's cart once it has been read. Undefined after the time `unwantedUntil`. */
  get unwanted(): Unwanted | undefined {
    const { unwanted, until = Infinity } = this.leaving ?? {};
    return Date.now() < until ? unwanted : undefined;
  }

  get unwantedUntil(): number | undefined {
    return this.leaving?.until;
  }

  /**
   * Call this when the cart is emptied. If the back end's cart hasn't been read yet, it may have lines that this device
   * doesn't know. They are deleted once it has been read, if that happens within a minute.
   */
  deleteAllOnceRead(): void {
    if (!this.isRead) this.requireReading('all', Date.now() + ABOUT_TO_BE_READ);
  }

  clearUnwanted(): void {
    this.leaving = undefined;
  }

  isUnwanted(from: ServerLine): boolean {
    const { unwanted } = this;
    return unwanted === 'all' || (!!unwanted && (!isProduct(from) || unwanted.includes(serverKey(from))));
  }

  /** Call this if other devices or tabs may have changed the cart. It is then read before more changes are sent. */
  markOutdated(): void {
    this.isDoubted = true;
  }

  has(key: string): boolean {
    return this.isRead || this.amounts.has(key);
  }

  quantityOf(key: string): number {
    return this.amounts.get(key) ?? 0;
  }

  setQuantity(key: string, amount: number): void {
    this.amounts.set(key, roundQuantity(amount));
  }

  /** Returns how much more of a line the shopper wants than the back end is known to have. */
  differenceTo(key: string, line?: RequestLine): number {
    return roundQuantity(requestedQuantity(line) - this.quantityOf(key));
  }

  /**
   * Whether no other device seems to have changed the line: the back end's quantity `now` is the last known one, or one
   * that this device has sent, but that the back end hasn't confirmed.
   */
  isUnchangedElsewhere(key: string, now: number): boolean {
    return now === this.quantityOf(key) || (this.has(key) && this.unanswered.has(key, now));
  }

  /**
   * Returns the quantity that a line should have, if it was changed on this device, and the back end has the quantity
   * `now`. If another device has changed the quantity of a product, too, both changes are added up. But if both devices
   * have reduced it, only the greater reduction counts.
   */
  mergeQuantities(key: string, line: RequestLine, now: number): number {
    const own = requestedQuantity(line);
    if (this.isUnchangedElsewhere(key, now) || !isProduct(line)) return own;
    const there = this.quantityOf(key);
    const isReducedTwice = own < there && now < there;
    return isReducedTwice ? Math.min(own, now) : roundQuantity(now + own - there);
  }

  replaceQuantities(amounts: Map<string, number>): void {
    this.amounts = amounts;
  }

  /** Call this when a response has been applied. `isAsked` says whether the request was sent to read the cart. */
  noteRead(isAsked: boolean): void {
    this.isRead = true;
    this.leaving = undefined;
    this.readAt = Date.now();
    this.isDoubted &&= !isAsked;
    this.unanswered.dropExpired();
  }
}
