import { CART_LINE_TYPES } from '../enums';
import { cleanQuantity, keyByLine } from '../line';
import type { OrderedCart } from '../ordered-cart';
import type { CartLine, NewLine, RequestLines, ServerLine } from '../types';
import { Additions } from './additions';
import { Known } from './known';
import type { RefusedLine } from './refusal';
import { amountIn, deletionOf, serverLine, withAmount } from './server-line';
import { Suspects } from './suspects';
import { type SentChange, Waiting, linesOf } from './waiting';

/** What one request carries. */
export interface Sent {
  /** By line key. */
  changes: Map<string, SentChange>;
  /** Another request follows as soon as this is answered: more waits, or what the answer says isn't the last word. */
  hasNext: boolean;
  /** It asks what the cart holds by now, before anything is changed. */
  isToRead: boolean;
  /** The cart was given up meanwhile: a late answer doesn't bring it back. */
  isForgotten?: boolean;
}

/**
 * Where the lines here and the server's cart differ: what is `waiting` to be sent, what is `underway`, and how much the
 * server has of each line as far as that is `known`. `join()` puts them together when the server says what it has, and
 * `keepUnsent()` keeps them for the next start of the app. What is promised of them, and what leads a line from one state
 * into the next, stands in `docs/cart-sync.md`.
 */
export class Changes {
  readonly waiting: Waiting;
  /** Whose they are. A guest's are of whoever logs in next. */
  owner?: number;
  /** What this page has kept of them for the next one, or has taken over. */
  stored: string | null = null;
  /** The request on its way. Its changes wait again should it fail. */
  underway?: Sent;
  /** The cart edits a placed order. */
  isForOrder = false;
  known = new Known();
  additions = new Additions();
  private suspects = new Suspects();

  constructor(readonly lines: Record<string, CartLine>) {
    this.waiting = new Waiting(lines);
  }

  /** What the server's cart holds is known. */
  get isRead(): boolean {
    return this.known.isRead;
  }

  /** Changes that a request may have failed for: they travel singly. */
  get hasSuspects(): boolean {
    return [...this.waiting.keys()].some(key => this.suspects.has(key));
  }

  /** The cart here replaces the server's, and doesn't join an order that another device edits there. */
  get isApart(): boolean {
    return !!this.known.unwanted && !this.isForOrder;
  }

  /** Nothing waits or is on its way. */
  get isEmpty(): boolean {
    return !this.waiting.size && !this.underway?.changes.size;
  }

  /** The lines for which the server's word holds. */
  get unchanged(): CartLine[] {
    return Object.values(this.lines).filter(line => !this.has(keyByLine(line)));
  }

  has(key: string): boolean {
    return this.isSent(key) || this.waiting.has(key);
  }

  isSent(key: string): boolean {
    return !!this.underway?.changes.has(key);
  }

  /** The server is to be told of these lines. One step more or less changes nothing about what was typed. */
  note(lines: CartLine[], isTyped?: boolean): void {
    for (const line of lines) {
      const key = keyByLine(line);
      if (!this.lines[key]) continue;
      this.waiting.put(key, { isTyped: isTyped ?? this.waiting.get(key)?.isTyped });
      delete line.refused;
    }
  }

  /** These lines have left the cart for good. */
  noteDeleted(lines: CartLine[]): void {
    for (const line of lines) {
      const key = keyByLine(line);
      this.suspects.acquit(key);
      this.waiting.put(key, { line: deletionOf(serverLine(line)) });
    }
  }

  /** All lines have left the cart: what the server has or gets of others goes as well. */
  noteEmptied(): void {
    this.known.noteEmptied();
    for (const [key, { line }] of new Map([...(this.underway?.changes ?? []), ...this.waiting])) {
      if (line && 'quantity' in line) this.waiting.put(key, { line: deletionOf(line) });
    }
  }

  /** How much of a line that is about to enter the cart the server was or is to be told without it. */
  toldOf(line: NewLine): number {
    const key = keyByLine(line);
    if (this.lines[key]) return 0;
    return amountIn((this.waiting.get(key) ?? this.underway?.changes.get(key))?.line);
  }

  /** What an earlier page has left to be put in comes on top of what is here. */
  add(lines: RequestLines): void {
    for (const [key, line] of Object.entries(lines)) {
      const { [key]: here } = this.lines;
      const quantity = cleanQuantity(amountIn(this.waiting.wanted(key)) + amountIn(line));
      if (here) here.quantity = quantity;
      else if (!this.known.has(key)) this.known.set(key, 0);
      this.waiting.put(key, { line: withAmount(line, quantity) });
    }
  }

  /** Something waits, and first it has to be known what the server's cart holds by now. */
  get mustRead(): boolean {
    return this.waiting.size > 0 && !this.known.isCurrent;
  }

  /**
   * What the next request carries: nothing before it is known what the server's cart holds by now, then all together, but for
   * suspects.
   */
  next(isTrial: boolean): Sent {
    const { all } = this.waiting;
    const isToRead = !this.known.isCurrent;
    const changes = new Map(isToRead ? [] : this.suspects.next(all, isTrial));
    for (const key of changes.keys()) this.waiting.delete(key);
    return (this.underway = { changes, isToRead, hasNext: changes.size < all.length });
  }

  /** The request leaves without its changes, which wait for the next one. */
  putOff(sent: Sent): void {
    this.giveBack(sent);
    sent.hasNext ||= sent.changes.size > 0;
    sent.changes.clear();
  }

  /** What wasn't taken waits again, unless it was refused. */
  giveBack({ changes }: Sent, refused: RefusedLine[] = []): void {
    for (const [key, change] of changes) {
      const later = this.waiting.get(key);
      const isDeleted = !this.lines[key] && later?.line && 'delete' in later.line;
      if (isDeleted || refused.some(line => line.key === key)) continue;
      this.waiting.set(key, { ...change, ...later, isTyped: change.isTyped || later?.isTyped });
    }
  }

  /** No answer came: the server may take it all the same, now or later. */
  mayCome({ changes }: Sent): void {
    this.known.unanswered.add(linesOf(changes));
  }

  /** No answer came to a shopper without a cart: the server may have begun one with that, so it is asked for it first. */
  mayHaveBegun({ changes }: Sent): void {
    for (const key of changes.keys()) this.known.set(key, 0);
    this.known.isRead = false;
  }

  /**
   * The request failed, perhaps for one of its changes: they travel singly from now on. Answers the one that is known
   * to be at fault, which isn't sent again until it changes.
   */
  suspect({ changes }: Sent, isRefused: boolean): RefusedLine | undefined {
    const key = this.suspects.failed([...changes.keys()], isRefused);
    if (!key) return undefined;
    this.waiting.delete(key);
    return { key, requestLine: changes.get(key)!.line, param: '', msg: '' };
  }

  /** The server gives a line that it was sent another key. */
  rename(old: string, key: string, from: ServerLine): void {
    const { changes } = this.underway!;
    changes.set(key, changes.get(old)!);
    const change = this.waiting.get(old);
    if (!change) return;
    this.waiting.delete(old);
    const line = change.line && deletionOf({ type: CART_LINE_TYPES.COUPON, ...from });
    this.waiting.set(key, { ...change, line });
  }

  /** The cart is known now, if there is one, and nothing comes on top of it any more. */
  noteRead(isBegun: boolean): void {
    const { changes, isToRead } = this.underway!;
    this.suspects.acquit(...changes.keys());
    this.known.noteRead(isToRead);
    if (isBegun) this.additions.finish();
    else this.known.take(new Map());
  }

  /** The cart here replaces the server's. With `ordered` only those lines leave that, and what others have put in stays. */
  prevail(ordered?: OrderedCart['quantities']): void {
    this.known.begin(ordered ? Object.keys(ordered) : 'all');
    this.note(Object.values(this.lines));
  }

  /** The edit has ended elsewhere. What was meant for the order isn't sent, or is undone if it arrives all the same. */
  withdraw(sent: Sent): void {
    this.mayCome(sent);
    sent.changes.clear();
    this.waiting.clear();
    this.known.wantAll();
    this.isForOrder = false;
  }

  forget(): void {
    if (this.underway) this.underway.isForgotten = true;
    this.underway?.changes.clear();
    this.waiting.clear();
    this.known = new Known();
    this.additions = new Additions();
    this.suspects = new Suspects();
    this.isForOrder = false;
  }
}
