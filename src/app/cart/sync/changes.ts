import { CART_LINE_TYPES } from '../enums';
import { roundQuantity, keyByLine } from '../line';
import type { OrderedCart } from '../ordered-cart';
import type { CartLine, NewLine, RequestLines, ServerLine } from '../types';
import { Additions } from './additions';
import { Known } from './known';
import type { RefusedLine } from './refusal';
import { requestedQuantity, toDeletionLine, toServerLine, withQuantity } from './server-line';
import { Suspects } from './suspects';
import { type SentChange, Waiting, requestLines } from './waiting';

/** The content of one request. */
export interface Sent {
  /** By line key. */
  changes: Map<string, SentChange>;
  /** Whether another request has to follow, to send more changes, or to read or price the cart again. */
  hasNext: boolean;
  /** Whether the back end's cart has to be read before changes can be sent. This request then carries none. */
  isToRead: boolean;
  /**
   * Whether the changes were reset since the request began, for example because this device now uses another cart. The
   * response isn't applied then.
   */
  isForgotten?: boolean;
}

/**
 * Tracks how the cart on this device differs from the back end's cart: the changes that are `waiting` to be sent, those
 * that are `underway`, and the back end's last `known` quantities. `mergeWithServer()` merges the changes with the back
 * end's lines, and `adoptAndStoreUnsent()` stores them for the next start of the app. `docs/cart-sync.md` describes the
 * states of a line.
 */
export class Changes {
  readonly waiting: Waiting;
  /** The id of the shopper to whom the changes belong. A guest's changes go to the next shopper who logs in. */
  owner?: number;
  /**
   * The changes as text, as this tab last stored them on the device or restored them from there. If the device has a
   * different text, another tab has stored it.
   */
  stored: string | null = null;
  /** The request in progress, with the changes that it sends. */
  underway?: Sent;
  /** Whether the changes belong to a placed order that is being edited in this cart. */
  isForOrder = false;
  known = new Known();
  additions = new Additions();
  private suspects = new Suspects();

  constructor(readonly lines: Record<string, CartLine>) {
    this.waiting = new Waiting(lines);
  }

  get isRead(): boolean {
    return this.known.isRead;
  }

  /** Whether a waiting change may have made a request fail. Such changes are sent one at a time. */
  get hasSuspects(): boolean {
    return [...this.waiting.keys()].some(key => this.suspects.has(key));
  }

  /**
   * Whether the lines on this device are to replace those in the back end's cart once it has been read. If another
   * device edits an order in that cart, this device must not join the edit, because it would delete the order's
   * products there.
   */
  get isKeptSeparate(): boolean {
    return !!this.known.unwanted && !this.isForOrder;
  }

  get isEmpty(): boolean {
    return !this.waiting.size && !this.underway?.changes.size;
  }

  /** Lines without a change that is waiting or being sent. Their quantities follow the back end's. */
  get unchanged(): CartLine[] {
    return Object.values(this.lines).filter(line => !this.has(keyByLine(line)));
  }

  has(key: string): boolean {
    return this.isSent(key) || this.waiting.has(key);
  }

  isSent(key: string): boolean {
    return !!this.underway?.changes.has(key);
  }

  /**
   * Marks lines to be sent. A quantity that the shopper has typed (`isTyped`) replaces that of another device, instead
   * of being merged with it. Without this argument, a waiting line that was marked as typed stays so.
   */
  markChanged(lines: CartLine[], isTyped?: boolean): void {
    for (const line of lines) {
      const key = keyByLine(line);
      if (!this.lines[key]) continue;
      this.waiting.put(key, { isTyped: isTyped ?? this.waiting.get(key)?.isTyped });
      delete line.refused;
    }
  }

  /** Marks lines to be deleted in the back end. */
  markDeleted(lines: CartLine[]): void {
    for (const line of lines) {
      const key = keyByLine(line);
      this.suspects.removeSuspects(key);
      this.waiting.put(key, { line: toDeletionLine(toServerLine(line)) });
    }
  }

  /**
   * Call this when the cart is emptied. `markDeleted` marks only the lines that the cart shows. This method adds the
   * hidden ones: lines that were still unsent when the page was reloaded, and the lines of the back end's cart, if that
   * hasn't been read yet.
   */
  markAllDeleted(): void {
    this.known.deleteAllOnceRead();
    for (const [key, { line }] of new Map([...(this.underway?.changes ?? []), ...this.waiting])) {
      if (line && 'quantity' in line) this.waiting.put(key, { line: toDeletionLine(line) });
    }
  }

  /**
   * Returns the quantity of a line that is waiting or being sent, but that the cart doesn't show yet, for example
   * because the page was reloaded before the line was sent. Returns 0 for any other line.
   */
  hiddenQuantity(line: NewLine): number {
    const key = keyByLine(line);
    if (this.lines[key]) return 0;
    return requestedQuantity((this.waiting.get(key) ?? this.underway?.changes.get(key))?.line);
  }

  /**
   * Adds these quantities to those of the cart's lines, and marks the lines to be sent. A line that the cart doesn't
   * show yet appears once the back end has it.
   */
  addQuantities(lines: RequestLines): void {
    for (const [key, line] of Object.entries(lines)) {
      const { [key]: here } = this.lines;
      const quantity = roundQuantity(requestedQuantity(this.waiting.wantedLine(key)) + requestedQuantity(line));
      if (here) here.quantity = quantity;
      else if (!this.known.has(key)) this.known.setQuantity(key, 0);
      this.waiting.put(key, { line: withQuantity(line, quantity) });
    }
  }

  /** Whether the back end's cart has to be read before the waiting changes can be sent. */
  get mustRead(): boolean {
    return this.waiting.size > 0 && !this.known.isCurrent;
  }

  /**
   * Returns the next request, and takes its changes out of `waiting`. If the cart has to be read first, the request has
   * no changes. With `isTrial`, it leaves out the changes that may have made an earlier request fail.
   */
  takeNextRequest(isTrial: boolean): Sent {
    const { all } = this.waiting;
    const isToRead = !this.known.isCurrent;
    const changes = new Map(isToRead ? [] : this.suspects.selectNext(all, isTrial));
    for (const key of changes.keys()) this.waiting.delete(key);
    return (this.underway = { changes, isToRead, hasNext: changes.size < all.length });
  }

  /** Takes the changes out of a request that is about to be sent. They go into a later one. */
  postpone(sent: Sent): void {
    this.returnToWaiting(sent);
    sent.hasNext ||= sent.changes.size > 0;
    sent.changes.clear();
  }

  /** Puts the changes of a request back into `waiting`, except refused ones. Later changes of the same lines win. */
  returnToWaiting({ changes }: Sent, refused: RefusedLine[] = []): void {
    for (const [key, change] of changes) {
      const later = this.waiting.get(key);
      const isDeleted = !this.lines[key] && later?.line && 'delete' in later.line;
      if (isDeleted || refused.some(line => line.key === key)) continue;
      this.waiting.set(key, { ...change, ...later, isTyped: change.isTyped || later?.isTyped });
    }
  }

  /** Remembers the changes of a request that the back end may have applied, or may still apply. */
  noteUnanswered({ changes }: Sent): void {
    this.known.unanswered.addRequest(requestLines(changes));
  }

  /**
   * Call this if a request got no response while the shopper had no cart. The back end may have created one, which has
   * to be read before the changes are sent again.
   */
  noteMaybeCreated({ changes }: Sent): void {
    for (const key of changes.keys()) this.known.setQuantity(key, 0);
    this.known.isRead = false;
  }

  /**
   * Call this if a request may have failed because of one of its changes. Each of them is then sent alone. Returns the
   * line that is known to be the cause, if any. That line isn't sent again until it changes.
   */
  suspectOrDropLine({ changes }: Sent, isRefused: boolean): RefusedLine | undefined {
    const key = this.suspects.noteFailure([...changes.keys()], isRefused);
    if (!key) return undefined;
    this.waiting.delete(key);
    return { key, requestLine: changes.get(key)!.line, param: '', msg: '' };
  }

  /** Replaces the key of a coupon that was sent, because the back end has given the coupon another id. */
  changeKey(old: string, key: string, from: ServerLine): void {
    const { changes } = this.underway!;
    changes.set(key, changes.get(old)!);
    const change = this.waiting.get(old);
    if (!change) return;
    this.waiting.delete(old);
    const line = change.line && toDeletionLine({ type: CART_LINE_TYPES.COUPON, ...from });
    this.waiting.set(key, { ...change, line });
  }

  /** Call this when a response has been applied. `isBegun` says whether this device now has a cart in the back end. */
  noteRead(isBegun: boolean): void {
    const { changes, isToRead } = this.underway!;
    this.suspects.removeSuspects(...changes.keys());
    this.known.noteRead(isToRead);
    if (isBegun) this.additions.markDone();
    else this.known.replaceQuantities(new Map());
  }

  /**
   * When the back end's cart is next read, replaces its lines with those on this device. If the quantities of an order
   * are given as `ordered`, products that the order doesn't contain stay in the back end's cart.
   */
  replaceServerLines(ordered?: OrderedCart['quantities']): void {
    this.known.requireReading(ordered ? Object.keys(ordered) : 'all');
    this.markChanged(Object.values(this.lines));
  }

  /** Drops the changes that were meant for a placed order, because the back end's cart no longer edits that order. */
  dropOrderChanges(sent: Sent): void {
    this.noteUnanswered(sent);
    sent.changes.clear();
    this.waiting.clear();
    this.known.clearUnwanted();
    this.isForOrder = false;
  }

  reset(): void {
    if (this.underway) this.underway.isForgotten = true;
    this.underway?.changes.clear();
    this.waiting.clear();
    this.known = new Known();
    this.additions = new Additions();
    this.suspects = new Suspects();
    this.isForOrder = false;
  }
}
