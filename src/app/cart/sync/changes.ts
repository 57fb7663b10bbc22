import type { RequestError } from '../../frame/api/types';
import { Additions } from './additions';
import { CART_LINE_TYPES } from '../enums';
import { cleanQuantity, isProduct, keyByLine } from '../line';
import { deletionOf, serverKey, serverLine, serverQuantity } from './server-line';
import { type Unwanted, isAddition, keepUnsent, readUnsent } from './stored-cart';
import { Suspects } from './suspects';
import type { CartLine, LineError, NewLine, RequestLines, SendOptions, ServerCartLine, ServerLine } from '../types';
import type { OrderedCart } from '../ordered-cart';
import type { Product } from '../../product/product';
import { Unanswered, late } from './unanswered';

/** What the server has yet to take of one line. */
interface Change {
  /** Only for a line that isn't here: its deletion, or how it was before a reload. */
  line?: RequestLines[string];
  /** A product was put in. Should the server's cart turn out to have it already, this comes on top. */
  isAdded?: boolean;
  /** A request that carried it got no answer: the server may have it. */
  isInDoubt?: boolean;
}

type SentChange = Change & Required<Pick<Change, 'line'>>;

/** What one request carries. */
export interface Sent {
  /** By line key. */
  changes: Map<string, SentChange>;
  /** Other changes wait until this is answered. */
  hasMore: boolean;
  /** The cart was given up meanwhile: a late answer doesn't bring it back. */
  isForgotten?: boolean;
}

/** A change that was made before the server's word on the line was known. */
export interface Unseen {
  line: ServerCartLine;
  /** Its quantity is what comes on top. */
  isOnTop: boolean;
}

const linesOf = (changes: Iterable<[string, SentChange]>): RequestLines =>
  Object.fromEntries([...changes].map(([key, { line }]) => [key, line]));

/** The changes of the lines that the server has yet to take, and which of them it is sent next. */
export class Changes {
  /** The request on its way. Its changes wait again should it fail. */
  underway?: Sent;
  /** The cart edits a placed order. */
  isForOrder = false;
  /** By line key. */
  private readonly waiting = new Map<string, Change>();
  private additions = new Additions();
  /**
   * There until the server's cart has been read. What is put in before that comes on top of what the server has. Only with
   * `unwanted` the cart here replaces the server's, and those lines of the server go: the shopper has emptied the cart, or
   * keeps it apart from an order that another device edits there.
   */
  private unread?: { unwanted?: Unwanted } = {};
  private unanswered = new Unanswered();
  private suspects = new Suspects();

  constructor(private readonly lines: Record<string, CartLine>) {}

  /** What the server's cart holds is known. */
  get isRead(): boolean {
    return !this.unread;
  }

  /** Changes that a request may have failed for: they travel singly. */
  get hasSuspects(): boolean {
    return [...this.waiting.keys()].some(key => this.suspects.has(key));
  }

  /** Another tab may be about to add the same to the server's cart. */
  get areShared(): boolean {
    return !this.isRead && this.additions.areShared;
  }

  /** The cart here replaces the server's, and doesn't join an order that another device edits there. */
  get isApart(): boolean {
    return !!this.unread?.unwanted && !this.isForOrder;
  }

  /** Nothing waits or is on its way. */
  get isEmpty(): boolean {
    return !this.waiting.size && !this.underway?.changes.size;
  }

  /** The lines for which the server's word holds. */
  get unchanged(): CartLine[] {
    return Object.values(this.lines).filter(line => !this.isChanged(keyByLine(line)));
  }

  private isChanged(key: string): boolean {
    return this.isSent(key) || this.isWaiting(key);
  }

  isSent(key: string): boolean {
    return !!this.underway?.changes.has(key);
  }

  isWaiting(key: string): boolean {
    return this.waiting.has(key);
  }

  /** The line was put in before the server's cart was known. */
  private isOnTop(key: string): boolean {
    return !!this.unread && !this.unread.unwanted && !!this.waiting.get(key)?.isAdded;
  }

  /** The line was put in, and no cart can have it yet. */
  private isFresh(key: string): boolean {
    const { isAdded, isInDoubt } = this.waiting.get(key) ?? {};
    return !!isAdded && !isInDoubt && !this.isSent(key) && !this.isForOrder;
  }

  /** The server is to be told of these lines. */
  note(lines: CartLine[]): void {
    for (const line of lines) {
      const key = keyByLine(line);
      if (!this.lines[key]) continue;
      this.waiting.set(key, { ...this.waiting.get(key), line: undefined });
      delete line.refused;
    }
  }

  /** These lines have left the cart for good. */
  noteDeleted(lines: CartLine[]): void {
    for (const line of lines) {
      const key = keyByLine(line);
      this.suspects.acquit(key);
      // What the server's cart had of the product before stays there.
      if (this.isOnTop(key)) this.waiting.delete(key);
      else this.waiting.set(key, { line: deletionOf(serverLine(line)) });
    }
  }

  /** All lines have left the cart: what the server has or gets of others goes as well. */
  noteEmptied(): void {
    if (this.unread) this.unread.unwanted = 'all';
    for (const [key, { line }] of new Map([...(this.underway?.changes ?? []), ...this.waiting])) {
      if (line && 'quantity' in line) this.waiting.set(key, { line: deletionOf(line) });
    }
  }

  /** A line is about to enter the cart. Answers how much of it the server was or is to be told without it. */
  noteEntering(line: NewLine): number {
    const key = keyByLine(line);
    if (this.lines[key]) return 0;
    const { line: told } = this.waiting.get(key) ?? this.underway?.changes.get(key) ?? {};
    if (!this.waiting.has(key)) this.waiting.set(key, { isAdded: isProduct(line) });
    return told && 'quantity' in told ? told.quantity : 0;
  }

  /** What the next request carries: nothing before the server's cart is known, then all together, but for suspects. */
  next(isTrial: boolean): Sent {
    const all = this.toSend();
    const changes = new Map(this.isRead ? this.suspects.next(all, isTrial) : []);
    for (const key of changes.keys()) this.waiting.delete(key);
    return (this.underway = { changes, hasMore: changes.size < all.length });
  }

  /** In the order of the lines, which decides what a limit of the server hits; then what isn't here. */
  private toSend(): [string, SentChange][] {
    const here = Object.keys(this.lines).filter(key => this.waiting.has(key));
    return [...new Set([...here, ...this.waiting.keys()])].map(key => {
      const { [key]: line } = this.lines;
      const change = this.waiting.get(key)!;
      return [key, { ...change, line: line ? serverLine(line) : change.line! }];
    });
  }

  /** What wasn't taken waits again, unless it was refused. */
  giveBack({ changes }: Sent, refused: RefusedLine[] = []): void {
    for (const [key, change] of changes) {
      const isRefused = refused.some(line => line.key === key);
      if (!isRefused && !this.isDeleted(key)) this.waiting.set(key, { ...change, ...this.waiting.get(key) });
    }
  }

  /** The request leaves without its changes, which wait for the next one. */
  putOff(sent: Sent): void {
    this.giveBack(sent);
    sent.hasMore ||= sent.changes.size > 0;
    sent.changes.clear();
  }

  /** No answer came: the server may take it all the same, now or later. */
  mayCome({ changes }: Sent): void {
    this.unanswered.add(linesOf(changes));
    for (const change of changes.values()) change.isInDoubt = true;
  }

  /** No answer came to a shopper without a cart: the server may have begun one with that, so it is asked for it first. */
  mayHaveBegun({ changes }: Sent): void {
    this.unread ??= {};
    for (const change of changes.values()) change.isAdded = false;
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

  /** What another tab has added meanwhile doesn't come on top again. It may still be on its way. */
  leaveDone(): void {
    for (const [key, change] of this.waiting) {
      const line = this.lines[key] ?? change.line;
      const quantity = this.isOnTop(key) && this.additions.doneElsewhere(key);
      if (!quantity || !line || !('quantity' in line)) continue;
      this.underway!.hasMore = true;
      line.quantity = cleanQuantity(line.quantity - quantity);
      if (line.quantity <= 0) this.waiting.delete(key);
    }
  }

  isDeleted(key: string): boolean {
    const { line } = this.waiting.get(key) ?? {};
    return !!line && 'delete' in line;
  }

  /** Hands over what waits of a line, to be applied once the server's word on the line is taken in. */
  take(key: string): Unseen | undefined {
    const { [key]: line } = this.lines;
    const isOnTop = this.isOnTop(key);
    const unseen = line ? isOnTop && serverLine(line) : this.waiting.get(key)?.line;
    if (!unseen || 'delete' in unseen) return undefined;
    this.waiting.delete(key);
    return { line: unseen, isOnTop };
  }

  /**
   * Sends anew what the server has otherwise than the shopper wants it: an old request has arrived late and undone newer
   * ones, or the cart was emptied before it was read.
   */
  restoreUndone(server: ServerLine[]): void {
    const there = new Map(server.map(from => [serverKey(from), from]));
    const unwanted = [...there.keys()].filter(key => this.isUnwanted(there.get(key)!));
    for (const key of this.isRead ? Object.keys(this.unanswered.lines) : unwanted) {
      const { [key]: line } = this.lines;
      if (this.isChanged(key)) continue;
      const isAgreed = this.isRead ? !this.isUndone(key, there.get(key)) : !!line;
      if (isAgreed) continue;
      this.waiting.set(key, line ? {} : { line: deletionOf(there.get(key)!) });
      this.underway!.hasMore = true;
    }
  }

  private isUnwanted(from: ServerLine): boolean {
    const { unwanted } = this.unread ?? {};
    return unwanted === 'all' || (!!unwanted && (!isProduct(from) || unwanted.includes(serverKey(from))));
  }

  private isUndone(key: string, from?: ServerLine): boolean {
    const { [key]: line } = this.lines;
    const product = { ...line?.product, ...from?.product } as Product;
    return this.unanswered.hasUndone(key, line, from && { ...from, quantity: serverQuantity(from, product) });
  }

  /** The server gives a line that it was sent another key. */
  rename(old: string, key: string, from: ServerLine): void {
    const { changes } = this.underway!;
    changes.set(key, changes.get(old)!);
    const change = this.waiting.get(old);
    if (!change) return;
    this.waiting.delete(old);
    this.waiting.set(key, change.line ? { line: deletionOf({ type: CART_LINE_TYPES.COUPON, ...from }) } : change);
  }

  /** The cart here replaces the server's. With `ordered` only those lines leave that, and what others have put in stays. */
  prevail(ordered?: OrderedCart['quantities']): void {
    this.unread = { unwanted: ordered ? Object.keys(ordered) : 'all' };
    this.note(Object.values(this.lines));
  }

  /** The edit has ended elsewhere. What was meant for the order isn't sent, or is undone if it arrives all the same. */
  withdraw(sent: Sent): void {
    this.mayCome(sent);
    sent.changes.clear();
    this.waiting.clear();
    this.unread = undefined;
    this.isForOrder = false;
  }

  /** What was ordered, without the products that no request from here has carried: those came from other devices. */
  orderedFromHere(ordered: OrderedCart['quantities']): OrderedCart['quantities'] {
    return Object.fromEntries(Object.entries(ordered).filter(([key]) => !this.isFresh(key)));
  }

  /** What an earlier page left to be sent, beyond what was ordered. */
  leftUnordered(ordered: OrderedCart['quantities']): RequestLines {
    const left = [...this.waiting].flatMap(([key, { line }]) => {
      if (!line || this.lines[key] || !isAddition(line) || this.isForOrder) return [];
      const quantity = cleanQuantity(line.quantity - (ordered[key] ?? 0));
      return quantity > 0 ? [[key, { ...line, quantity }]] : [];
    });
    return Object.fromEntries(left);
  }

  /** Products without a line here, as an earlier page has left them, go into the cart. */
  add(lines: RequestLines): void {
    for (const [key, line] of Object.entries(lines)) this.waiting.set(key, { line, isAdded: true });
  }

  /** The server's cart is another, or may be: what was put in here joins it. */
  join(): void {
    this.unread = {};
    for (const key in this.additions.byKey) {
      const change = this.waiting.get(key);
      if (change?.line && isAddition(change.line)) change.isAdded = true;
    }
  }

  /** The cart is known now, if there is one, and nothing comes on top of it any more. */
  noteRead(isBegun: boolean): void {
    this.suspects.acquit(...this.underway!.changes.keys());
    this.unread = undefined;
    if (isBegun) this.additions.finish();
  }

  forget(): void {
    if (this.underway) this.underway.isForgotten = true;
    this.underway?.changes.clear();
    this.waiting.clear();
    this.unanswered = new Unanswered();
    this.additions = new Additions();
    this.suspects = new Suspects();
    this.isForOrder = false;
    this.unread = {};
  }

  /**
   * Begins with what an earlier page left to be sent to that cart, and what the server had taken but a late request may
   * have undone since.
   */
  restore(cartId?: number): void {
    this.forget();
    const { lines, agreed = {}, onTop = [], additions, sent = [], unwanted, isForOrder } = readUnsent(cartId);
    this.unanswered = new Unanswered(sent);
    this.additions = new Additions(additions);
    const inDoubt = Object.entries(agreed).filter(([key, line]) => this.unanswered.mayUndo(key, line));
    for (const [key, line] of [...inDoubt, ...Object.entries(lines)]) {
      this.waiting.set(key, { line, isAdded: onTop.includes(key) });
    }
    this.unread = { unwanted };
    this.isForOrder = !!isForOrder;
  }

  /** Stores what the server hasn't confirmed, for the next start of the app. */
  keep(cartId?: number): void {
    const sent = linesOf(this.underway?.changes ?? []);
    const lines = { ...sent, ...linesOf(this.toSend()) };
    const onTop = Object.keys(lines).filter(key => this.isOnTop(key));
    const fresh = [...this.waiting.keys()].filter(key => this.isFresh(key));
    for (const [key, line] of Object.entries(lines)) {
      const isShared = !cartId || [...onTop, ...fresh].includes(key);
      if (isAddition(line) && isShared) this.additions.name(key, line.quantity);
    }
    const { byKey: additions } = this.additions;
    const unanswered = [...this.unanswered.all, late(sent)];
    keepUnsent({
      cartId,
      lines,
      agreed: this.agreed(),
      onTop,
      fresh,
      additions,
      sent: unanswered,
      unwanted: this.unread?.unwanted,
      isForOrder: this.isForOrder,
    });
  }

  /** How the lines stand that a late request may undo. */
  private agreed(): RequestLines {
    if (!this.isRead) return {};
    const all = Object.entries(this.unanswered.lines);
    return Object.fromEntries(
      all.map(([key, line]) => [key, this.lines[key] ? serverLine(this.lines[key]) : deletionOf(line)]),
    );
  }
}

export type RefusedLine = LineError & { key: string };

/** The sent lines that the server names in its refusal: without them, the same isn't refused again. */
export function refusedLines({ response }: RequestError, { changes }: Sent): RefusedLine[] {
  return (Object.values(response?.errors ?? {}) as LineError[]).flatMap(error => {
    const [, index] = /^lines\[(\d+)\]/.exec(error?.param) ?? [];
    const [key, { line: requestLine } = {}] = [...changes][Number(index)] ?? [];
    return key ? { ...error, key, requestLine } : [];
  });
}

/** What concerns the lines, which a later request carries. */
export const ofLines = ({
  source,
  originatedId,
  skipActiveProductsValidation,
  cartLinesAddAlreadyFired,
}: SendOptions) => ({
  source,
  originatedId,
  skipActiveProductsValidation,
  cartLinesAddAlreadyFired,
});
