import { cleanQuantity, isProduct } from '../line';
import type { RequestLine, ServerLine } from '../types';
import { amountIn, serverKey } from './server-line';
import { type Late, Unanswered } from './unanswered';

/** What two devices change within that time goes together: the last one wins. */
const AT_ONCE = 10_000;
const ABOUT_TO_BE_READ = 60_000;

export type Unwanted = 'all' | string[];

/** How much the server's cart has of each line, as far as this device knows. */
export class Known {
  /** The cart has been read: what isn't among the amounts isn't in it. */
  isRead = false;
  /** What of it is to go once it has been read. */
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

  /** The cart is another, or may be. */
  begin(unwanted?: Unwanted, until?: number): void {
    this.isRead = false;
    this.leaving = unwanted && { unwanted, until };
  }

  /**
   * Before the cart has been read, the shopper has emptied it, or keeps it apart from an order that another device edits
   * there: those lines of it are to go.
   */
  get unwanted(): Unwanted | undefined {
    const { unwanted, until = Infinity } = this.leaving ?? {};
    return Date.now() < until ? unwanted : undefined;
  }

  get unwantedUntil(): number | undefined {
    return this.leaving?.until;
  }

  /** Who empties a cart that has yet to be read means all of it. Later they have only meant what they saw. */
  noteEmptied(): void {
    if (!this.isRead) this.begin('all', Date.now() + ABOUT_TO_BE_READ);
  }

  wantAll(): void {
    this.leaving = undefined;
  }

  isUnwanted(from: ServerLine): boolean {
    const { unwanted } = this;
    return unwanted === 'all' || (!!unwanted && (!isProduct(from) || unwanted.includes(serverKey(from))));
  }

  /** Other devices may have changed the cart meanwhile: it is read before anything is sent. */
  doubt(): void {
    this.isDoubted = true;
  }

  has(key: string): boolean {
    return this.isRead || this.amounts.has(key);
  }

  amountOf(key: string): number {
    return this.amounts.get(key) ?? 0;
  }

  set(key: string, amount: number): void {
    this.amounts.set(key, cleanQuantity(amount));
  }

  /** How much more of the line the shopper wants than there was. */
  moreIn(key: string, line?: RequestLine): number {
    return cleanQuantity(amountIn(line) - this.amountOf(key));
  }

  /** Nobody else has changed the line: there is as much of it as there was, or as a request without an answer was to bring. */
  isAsLeft(key: string, now: number): boolean {
    return now === this.amountOf(key) || (this.has(key) && this.unanswered.has(key, now));
  }

  /**
   * How much of a line there is to be now that the server has so much of it. What was changed here counts together with what
   * another device has made of it: what both have taken out is taken out once.
   */
  together(key: string, line: RequestLine, now: number): number {
    const own = amountIn(line);
    if (this.isAsLeft(key, now) || !isProduct(line)) return own;
    const there = this.amountOf(key);
    const isReducedTwice = own < there && now < there;
    return isReducedTwice ? Math.min(own, now) : cleanQuantity(now + own - there);
  }

  /** The server has said how much it has. */
  take(amounts: Map<string, number>): void {
    this.amounts = amounts;
  }

  /** An answer has come; `isAsked`: to a request that only read. */
  noteRead(isAsked: boolean): void {
    this.isRead = true;
    this.leaving = undefined;
    this.readAt = Date.now();
    this.isDoubted &&= !isAsked;
    this.unanswered.noteRead();
  }
}
