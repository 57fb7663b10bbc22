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

export type Unwanted = 'all' | string[];

/** The quantities in the server's cart, as far as this device knows them. */
export class Known {
  /** Whether the cart has been read. If so, it has no lines other than those in `amounts`. */
  isRead = false;
  /** Lines to delete from the server's cart once it has been read. */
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

  /** Has the server's cart read again. If that happens before `until`, its `unwanted` lines are deleted. */
  requireReading(unwanted?: Unwanted, until?: number): void {
    this.isRead = false;
    this.leaving = unwanted && { unwanted, until };
  }

  /**
   * Lines to delete from the server's cart once it has been read, because the shopper emptied the cart before that, or
   * doesn't join an order that another device edits there.
   */
  get unwanted(): Unwanted | undefined {
    const { unwanted, until = Infinity } = this.leaving ?? {};
    return Date.now() < until ? unwanted : undefined;
  }

  get unwantedUntil(): number | undefined {
    return this.leaving?.until;
  }

  /**
   * Call this when the shopper empties the cart. If it hasn't been read yet, all its lines on the server are deleted,
   * provided that it is read within a minute.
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

  /** Has the cart read before changes are sent, because other devices or tabs may have changed it. */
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

  /** Returns how much more of a line the shopper wants than the server is known to have. */
  differenceTo(key: string, line?: RequestLine): number {
    return roundQuantity(requestedQuantity(line) - this.quantityOf(key));
  }

  /**
   * Whether no other device seems to have changed the line: the server's quantity `now` is the last known one, or one
   * that this device has sent without getting a response.
   */
  isUnchangedElsewhere(key: string, now: number): boolean {
    return now === this.quantityOf(key) || (this.has(key) && this.unanswered.has(key, now));
  }

  /**
   * Merges a change made here with another device's change of the same line. `now` is the quantity that the other
   * device has left on the server. Returns the merged quantity. If both have reduced the line, only the greater
   * reduction counts.
   */
  mergeQuantities(key: string, line: RequestLine, now: number): number {
    const own = requestedQuantity(line);
    if (this.isUnchangedElsewhere(key, now) || !isProduct(line)) return own;
    const there = this.quantityOf(key);
    const isReducedTwice = own < there && now < there;
    return isReducedTwice ? Math.min(own, now) : roundQuantity(now + own - there);
  }

  /** Stores the quantities from a response. */
  replaceQuantities(amounts: Map<string, number>): void {
    this.amounts = amounts;
  }

  /** Call this after each successful response. `isAsked` says whether the request was sent to read the cart. */
  noteRead(isAsked: boolean): void {
    this.isRead = true;
    this.leaving = undefined;
    this.readAt = Date.now();
    this.isDoubted &&= !isAsked;
    this.unanswered.dropExpired();
  }
}
