import { Additions } from './additions';
import { CART_LINE_TYPES } from '../enums';
import { Known } from './known';
import { cleanQuantity, isProduct, keyByLine } from '../line';
import { amountIn, deletionOf, serverKey, serverLine, serverQuantity, withAmount } from './server-line';
import { type Unsent, type Unwanted, isAddition, isOld, keepUnsent, readUnsent, unsentOfOthers } from './stored-cart';
import { Suspects } from './suspects';
import type { CartLine, NewLine, RequestLines, ServerCartLine, ServerLine } from '../types';
import type { RefusedLine } from './refusal';
import type { OrderedCart } from '../ordered-cart';
import type { Product } from '../../product/product';
import { late } from './unanswered';

/** What the server has yet to take of one line. */
interface Change {
  /** Only for a line that isn't here: its deletion, or how it was before a reload. */
  line?: RequestLines[string];
  /** When it was made. */
  at: number;
  /** The shopper has typed how much there is to be: that holds, whatever other devices have made of the line. */
  isTyped?: boolean;
}

type SentChange = Change & Required<Pick<Change, 'line'>>;

/** What one request carries. */
export interface Sent {
  /** By line key. */
  changes: Map<string, SentChange>;
  /** Other changes wait until this is answered. */
  hasMore: boolean;
  /** It asks what the cart holds by now, before anything is changed. */
  isToRead: boolean;
  /** The cart was given up meanwhile: a late answer doesn't bring it back. */
  isForgotten?: boolean;
}

const isGoods = (line: RequestLines[string]): boolean => isProduct({ type: undefined, ...line });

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
   * Until the server's cart has been read, those lines of it are to go: the shopper has emptied the cart, or keeps it apart
   * from an order that another device edits there.
   */
  private unwanted?: Unwanted;
  /** What the shopper has changed since comes on top of it. */
  private known = new Known();
  private suspects = new Suspects();

  constructor(private readonly lines: Record<string, CartLine>) {}

  /** What the server's cart holds is known. */
  get isRead(): boolean {
    return this.known.isRead;
  }

  /** Changes that a request may have failed for: they travel singly. */
  get hasSuspects(): boolean {
    return [...this.waiting.keys()].some(key => this.suspects.has(key));
  }

  /** Another tab may be about to add the same to the server's cart. */
  get areShared(): boolean {
    return this.additions.areShared;
  }

  /** The cart here replaces the server's, and doesn't join an order that another device edits there. */
  get isApart(): boolean {
    return !!this.unwanted && !this.isForOrder;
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

  /** No cart can have the change yet. */
  private isFresh(key: string): boolean {
    return this.isWaiting(key) && !this.known.mayHaveGot(key) && !this.isSent(key) && !this.isForOrder;
  }

  private wanted(key: string): RequestLines[string] | undefined {
    const { [key]: line } = this.lines;
    return line ? serverLine(line) : this.waiting.get(key)?.line;
  }

  /** The server is to be told of these lines. One step more or less changes nothing about what was typed. */
  note(lines: CartLine[], isTyped?: boolean): void {
    for (const line of lines) {
      const key = keyByLine(line);
      if (!this.lines[key]) continue;
      this.waiting.set(key, { at: Date.now(), isTyped: isTyped ?? this.waiting.get(key)?.isTyped });
      delete line.refused;
    }
  }

  /** These lines have left the cart for good. */
  noteDeleted(lines: CartLine[]): void {
    for (const line of lines) {
      const key = keyByLine(line);
      this.suspects.acquit(key);
      this.waiting.set(key, { line: deletionOf(serverLine(line)), at: Date.now() });
    }
  }

  /** All lines have left the cart: what the server has or gets of others goes as well. */
  noteEmptied(): void {
    if (!this.isRead) this.unwanted = 'all';
    for (const [key, { line }] of new Map([...(this.underway?.changes ?? []), ...this.waiting])) {
      if (line && 'quantity' in line) this.waiting.set(key, { line: deletionOf(line), at: Date.now() });
    }
  }

  /** A line is about to enter the cart. Answers how much of it the server was or is to be told without it. */
  noteEntering(line: NewLine): number {
    const key = keyByLine(line);
    if (this.lines[key]) return 0;
    const { line: told } = this.waiting.get(key) ?? this.underway?.changes.get(key) ?? {};
    if (!this.waiting.has(key)) this.waiting.set(key, { at: Date.now() });
    return amountIn(told);
  }

  /** Other devices may have changed the cart meanwhile: it is read before anything is sent. */
  doubt(): void {
    this.known.doubt();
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
    const all = this.toSend();
    const isToRead = !this.known.isCurrent;
    const changes = new Map(isToRead ? [] : this.suspects.next(all, isTrial));
    for (const key of changes.keys()) this.waiting.delete(key);
    return (this.underway = { changes, isToRead, hasMore: changes.size < all.length });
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
      if (isRefused || this.isDeleted(key)) continue;
      const later = this.waiting.get(key);
      this.waiting.set(key, { ...change, ...later, isTyped: change.isTyped || later?.isTyped });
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

  /**
   * The server says how much it has of each line. Where another device has changed a line that waits here, what the shopper
   * has put in comes on top of that, and no more leaves it than the shopper has taken out. Answers the lines whose quantity
   * is another now.
   */
  compare(there: Map<string, number>): CartLine[] {
    const keys = this.unwanted ? [] : [...this.waiting.keys()].filter(key => !this.isSent(key));
    for (const key of keys) this.leaveDone(key);
    const joined = keys.filter(key => this.isWaiting(key) && this.combine(key, there.get(key) ?? 0));
    this.known.take(there);
    return joined.flatMap(key => this.lines[key] ?? []);
  }

  /** What another tab has changed meanwhile isn't changed again. It may still be on its way. */
  private leaveDone(key: string): void {
    const done = this.additions.doneElsewhere(key);
    if (!done) return;
    this.known.set(key, this.known.amountOf(key) + done);
    this.underway!.hasMore = true;
    if (this.known.moreIn(key, this.wanted(key))) return;
    this.waiting.delete(key);
    // That tab brings it there, not a late request.
    this.known.unanswered.forget(key);
  }

  /** Joins what waits of a line with what the server has of it now. Answers whether the quantity is another with that. */
  private combine(key: string, now: number): boolean {
    const change = this.waiting.get(key)!;
    const { [key]: line } = this.lines;
    const own = this.wanted(key);
    // The server's word holds.
    if (!own || this.isOver(key)) return !this.waiting.delete(key);
    const before = amountIn(own);
    const quantity = change.isTyped && before ? before : this.known.join(key, own, now);
    if (quantity === before) return false;
    // All is there already. Of a line that is here, a comment may wait.
    if (quantity === now && (!line || !now)) return !this.waiting.delete(key);
    if (line) line.quantity = quantity;
    else change.line = withAmount(own, quantity);
    return true;
  }

  /** It has waited for too long: only a product that the cart didn't have is still put in. */
  private isOver(key: string): boolean {
    return isOld(this.waiting.get(key)!.at) && this.known.amountOf(key) > 0;
  }

  isDeleted(key: string): boolean {
    const { line } = this.waiting.get(key) ?? {};
    return !this.lines[key] && !!line && 'delete' in line;
  }

  /** Hands over what waits of a line that isn't here yet, to be applied once the server's word on it is taken in. */
  take(key: string): ServerCartLine | undefined {
    const { line, ...change } = this.waiting.get(key) ?? {};
    if (this.lines[key] || !line || 'delete' in line) return undefined;
    this.waiting.set(key, change as Change);
    return line;
  }

  /**
   * Sends anew what the server has otherwise than the shopper wants it: an old request has arrived late and undone newer
   * ones, or the cart was emptied before it was read.
   */
  restoreUndone(server: ServerLine[]): void {
    const there = new Map(server.map(from => [serverKey(from), from]));
    const isUndone = (key: string) => this.isUndone(key, there.get(key));
    const isUnwanted = (key: string) => !this.lines[key] && this.isUnwanted(there.get(key)!);
    const unchanged = (keys: Iterable<string>) => [...keys].filter(key => !this.isChanged(key));
    const wrong = this.isRead
      ? unchanged(Object.keys(this.known.unanswered.lines)).filter(isUndone)
      : unchanged(there.keys()).filter(isUnwanted);
    for (const key of wrong) {
      this.waiting.set(key, { line: this.lines[key] ? undefined : deletionOf(there.get(key)!), at: Date.now() });
      this.underway!.hasMore = true;
    }
  }

  private isUnwanted(from: ServerLine): boolean {
    const { unwanted } = this;
    return unwanted === 'all' || (!!unwanted && (!isProduct(from) || unwanted.includes(serverKey(from))));
  }

  private isUndone(key: string, from?: ServerLine): boolean {
    const { [key]: line } = this.lines;
    const product = { ...line?.product, ...from?.product } as Product;
    return this.known.unanswered.hasUndone(key, line, from && { ...from, quantity: serverQuantity(from, product) });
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

  /** The cart here replaces the server's. With `ordered` only those lines leave that, and what others have put in stays. */
  prevail(ordered?: OrderedCart['quantities']): void {
    this.known.isRead = false;
    this.unwanted = ordered ? Object.keys(ordered) : 'all';
    this.note(Object.values(this.lines));
  }

  /** The edit has ended elsewhere. What was meant for the order isn't sent, or is undone if it arrives all the same. */
  withdraw(sent: Sent): void {
    this.mayCome(sent);
    sent.changes.clear();
    this.waiting.clear();
    this.unwanted = undefined;
    this.isForOrder = false;
  }

  /**
   * The cart has been ordered, perhaps on another device: how much of each line that is wanted here went with it. The rest
   * was put in here on top of what the cart was last known to hold, whatever others had made of that.
   */
  orderedOf(ordered: OrderedCart['quantities']): OrderedCart['quantities'] {
    if (this.isForOrder) return ordered;
    const keys = new Set([...Object.keys(this.lines), ...this.waiting.keys()]);
    const quantities = [...keys].map(key => {
      const own = this.wanted(key)!;
      const there = ordered[key] ?? 0;
      return [key, cleanQuantity(amountIn(own) + there - this.known.join(key, own, there))];
    });
    return Object.fromEntries(quantities);
  }

  /** What an earlier page left to be sent, beyond what went with the order. */
  leftUnordered(ordered: OrderedCart['quantities']): RequestLines {
    const left = [...this.waiting].flatMap(([key, { line }]) => {
      if (!line || this.lines[key] || !isAddition(line) || this.isForOrder || this.isOver(key)) return [];
      const quantity = cleanQuantity(line.quantity - ordered[key]);
      return quantity > 0 ? [[key, { ...line, quantity }]] : [];
    });
    return Object.fromEntries(left);
  }

  /** Products without a line here, as an earlier page has left them, go into the cart. */
  add(lines: RequestLines): void {
    for (const [key, line] of Object.entries(lines)) {
      this.known.set(key, 0);
      this.waiting.set(key, { line, at: Date.now() });
    }
  }

  /** The server's cart is another, or may be: what was put in here joins it. */
  join(): void {
    this.known.isRead = false;
    this.unwanted = undefined;
  }

  /** The cart is known now, if there is one, and nothing comes on top of it any more. */
  noteRead(isBegun: boolean): void {
    this.suspects.acquit(...this.underway!.changes.keys());
    this.unwanted = undefined;
    this.known.noteRead(this.underway!.isToRead);
    if (isBegun) this.additions.finish();
    else this.known.take(new Map());
  }

  forget(): void {
    if (this.underway) this.underway.isForgotten = true;
    this.underway?.changes.clear();
    this.waiting.clear();
    this.known = new Known();
    this.additions = new Additions();
    this.suspects = new Suspects();
    this.isForOrder = false;
    this.unwanted = undefined;
  }

  /**
   * Begins with what an earlier page left to be sent to that cart, and what the server had taken but a late request may
   * have undone since.
   */
  restore(cartId?: number): void {
    this.forget();
    const {
      lines,
      agreed = {},
      there = {},
      at = {},
      typed,
      additions,
      sent = [],
      unwanted,
      isForOrder,
      keptAt = Date.now(),
    } = readUnsent(cartId);
    this.known = new Known(sent);
    this.additions = new Additions(additions);
    const inDoubt = Object.entries(agreed).filter(([key, line]) => this.known.unanswered.mayUndo(key, line));
    for (const [key, line] of [...inDoubt, ...Object.entries(lines)]) {
      this.waiting.set(key, { line, at: at[key] ?? Date.now(), isTyped: typed?.includes(key) });
      if (key in there) this.known.set(key, there[key]);
    }
    this.unwanted = isOld(keptAt) ? undefined : unwanted;
    this.isForOrder = !!isForOrder;
  }

  /** Stores what the server hasn't confirmed, for the next start of the app. */
  keep(cartId?: number): void {
    if (!this.isEmpty) this.adopt(unsentOfOthers(cartId));
    const sent = linesOf(this.underway?.changes ?? []);
    const lines = { ...sent, ...linesOf(this.toSend()) };
    const agreed = this.agreed();
    for (const [key, line] of Object.entries(lines)) this.additions.name(key, this.known.moreIn(key, line));
    const changes = [...(this.underway?.changes ?? []), ...this.waiting];
    const known = Object.keys({ ...lines, ...agreed }).filter(key => this.known.has(key));
    keepUnsent({
      cartId,
      keptAt: Date.now(),
      lines,
      agreed,
      there: Object.fromEntries(known.map(key => [key, this.known.amountOf(key)])),
      at: Object.fromEntries(changes.map(([key, { at }]) => [key, at])),
      typed: changes.flatMap(([key, { isTyped }]) => (isTyped ? key : [])),
      fresh: [...this.waiting.keys()].filter(key => this.isFresh(key)),
      additions: this.additions.byKey,
      sent: [...this.known.unanswered.all, late(sent)],
      unwanted: this.unwanted,
      isForOrder: this.isForOrder,
    });
  }

  /** What another tab has stored would be written over: this one sees to it as well. */
  private adopt({ lines, there = {}, at = {}, typed, additions = {}, sent = [] }: Unsent): void {
    for (const [key, line] of Object.entries(lines)) {
      const { [key]: here } = this.lines;
      const more = this.additions.learn(key, additions[key]);
      if (!more || (!isGoods(line) && this.wanted(key))) continue;
      if (!this.known.has(key) && key in there) this.known.set(key, there[key]);
      const before = this.isWaiting(key) || here ? amountIn(this.wanted(key)) : this.known.amountOf(key);
      const quantity = Math.max(cleanQuantity(before + more), 0);
      if (here) here.quantity = quantity;
      const isTyped = typed?.includes(key) || this.waiting.get(key)?.isTyped;
      this.waiting.set(key, { at: at[key] ?? Date.now(), line: withAmount(line, quantity), isTyped });
      this.doubt();
    }
    // Of other lines this tab doesn't know what was agreed on since: a late request can't be told from a new one.
    this.known.unanswered.learn(sent, key => this.isChanged(key));
  }

  /** How the lines stand that a late request may undo. */
  private agreed(): RequestLines {
    if (!this.isRead) return {};
    const all = Object.entries(this.known.unanswered.lines);
    return Object.fromEntries(
      all.map(([key, line]) => [key, this.lines[key] ? serverLine(this.lines[key]) : deletionOf(line)]),
    );
  }
}
