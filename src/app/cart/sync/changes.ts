import type { RequestError } from '../../frame/api/types';
import { Additions } from './additions';
import { CART_LINE_TYPES } from '../enums';
import { cleanQuantity, isProduct, keyByLine } from '../line';
import { deletionOf, serverKey, serverLine, serverQuantity } from './server-line';
import { isAddition, keepUnsent, readUnsent } from './stored-cart';
import type { CartLine, LineError, NewLine, RequestLines, SendOptions, ServerCartLine, ServerLine } from '../types';
import type { Product } from '../../product/product';
import { Unanswered, late } from './unanswered';

type Change = [key: string, line: RequestLines[string]];

/** What one request carries. */
export interface Sent {
  changes: Change[];
  /** Of changed lines that are in the cart. */
  keys: Set<string>;
  absent: RequestLines;
  /** Other changes wait until this is answered. */
  hasMore: boolean;
  /** The cart was given up meanwhile: a late answer doesn't bring it back. */
  isForgotten?: boolean;
  /** The cart edited a placed order, which all this was meant for. */
  isForOrder: boolean;
}

/** A request without changes. */
const nothing = (): Pick<Sent, 'changes' | 'keys' | 'absent'> => ({ changes: [], keys: new Set(), absent: {} });

/** So often may the server fail on a change alone while it takes everything else. */
const TRIES_ALONE = 3;

/** The changes of the lines that the server has yet to take, and which of them it is sent next. */
export class Changes {
  /** The request on its way. */
  underway?: Sent;
  /** What the server's cart holds is known. */
  isRead = false;
  /** The cart edits a placed order. */
  isForOrder = false;
  /** Keys of the lines to send. */
  private readonly changed = new Set<string>();
  /** What to send of lines that aren't here, by key: deletions, and changes from before a reload. */
  private absent: RequestLines = {};
  /** Products that were added before the server's cart was known: their quantity comes on top of what it has. */
  private readonly onTop = new Set<string>();
  /** Products that were put in and that the server has yet to take: should its cart turn out to be another, they join that. */
  private readonly entered = new Set<string>();
  private additions = new Additions();
  /** The cart was emptied before it was known: nothing that the server has in it stays. */
  private isEmptied = false;
  private unanswered = new Unanswered();
  /** Changes that a request may have failed for, with how often each failed alone. They travel singly. */
  private readonly suspects = new Map<string, number>();

  constructor(private readonly lines: Record<string, CartLine>) {}

  get hasSuspects(): boolean {
    return this.suspects.size > 0;
  }

  /** Another tab may be about to add the same to the server's cart. */
  get areShared(): boolean {
    return !this.isRead && this.additions.areShared;
  }

  /** What is here holds, whatever order the server's cart edits. */
  get isApart(): boolean {
    return this.isEmptied && !this.isForOrder;
  }

  get isEmpty(): boolean {
    return !this.changed.size && !Object.keys(this.absent).length;
  }

  /** The server is to be told of these lines. */
  note(lines: CartLine[]): void {
    for (const line of lines) {
      const key = keyByLine(line);
      if (!this.lines[key]) continue;
      this.changed.add(key);
      delete this.absent[key];
      delete line.refused;
    }
  }

  /** These lines have left the cart for good. */
  noteDeleted(lines: CartLine[]): void {
    for (const line of lines) {
      const key = keyByLine(line);
      // What was only to come on top takes nothing away with it.
      if (!this.onTop.delete(key)) this.absent[key] = deletionOf(serverLine(line));
      this.changed.delete(key);
    }
  }

  /** All lines have left the cart: what the server has or gets of others goes as well. */
  noteEmptied(): void {
    this.isEmptied = !this.isRead;
    for (const [key, line] of Object.entries({ ...this.underway?.absent, ...this.absent })) {
      if ('quantity' in line) this.absent[key] = deletionOf(line);
    }
  }

  /** A line is about to enter the cart. Answers how much of it the server was or is to be told without it. */
  noteEntering(line: NewLine): number {
    const key = keyByLine(line);
    if (this.lines[key]) return 0;
    const { [key]: waiting } = this.absent;
    if (!waiting && isProduct(line)) {
      this.entered.add(key);
      if (!this.isRead && !this.isEmptied) this.onTop.add(key);
    }
    delete this.absent[key];
    const told = waiting ?? this.underway?.absent[key];
    return told && 'quantity' in told ? told.quantity : 0;
  }

  /**
   * What the next request carries: nothing before the server's cart is known, then all together. Suspects wait until a
   * request without them was answered: a server that fails anyway says nothing about them.
   */
  next(isTrial: boolean): Sent {
    for (const key of this.changed) if (!this.lines[key]) this.changed.delete(key);
    const all: Change[] = [...this.changedLines(), ...Object.entries(this.absent)];
    for (const key of this.suspects.keys()) if (!all.some(([each]) => each === key)) this.suspects.delete(key);
    const others = all.filter(([key]) => !this.suspects.has(key));
    const suspects = all.filter(([key]) => this.suspects.has(key));
    const tries = ([key]: Change) => this.suspects.get(key)!;
    const [next] = suspects.sort((a, b) => tries(a) - tries(b));
    const changes = !this.isRead ? [] : next && !others.length && !isTrial ? [next] : others;

    const { isForOrder } = this;
    const sent: Sent = { changes, keys: new Set(), absent: {}, hasMore: changes.length < all.length, isForOrder };
    for (const [key, line] of changes) {
      if (this.changed.delete(key)) sent.keys.add(key);
      else sent.absent[key] = line;
      delete this.absent[key];
    }
    return (this.underway = sent);
  }

  /** In the order of the lines, which decides what a limit of the server hits. */
  private changedLines(): Change[] {
    const changed = Object.entries(this.lines).filter(([key]) => this.changed.has(key));
    return changed.map(([key, line]) => [key, serverLine(line)]);
  }

  /** What wasn't taken waits again, unless it was refused or has changed since. */
  giveBack({ keys, absent }: Sent, refused = new Set<string | undefined>()): void {
    for (const [key, line] of Object.entries(absent)) {
      if (!refused.has(key) && !this.lines[key]) this.absent[key] ??= line;
    }
    for (const key of keys) if (!refused.has(key) && this.lines[key]) this.changed.add(key);
  }

  /** The request leaves without its changes, which wait for the next one. */
  putOff(sent: Sent): void {
    this.giveBack(sent);
    Object.assign(sent, { hasMore: sent.hasMore || sent.changes.length > 0 }, nothing());
  }

  /** No answer came: the server may take it all the same, now or later. */
  mayCome({ changes }: Sent): void {
    this.unanswered.add(Object.fromEntries(changes));
  }

  /** The server took it. */
  noteTaken({ changes }: Sent): void {
    for (const [key] of changes) {
      this.suspects.delete(key);
      this.entered.delete(key);
    }
  }

  /**
   * The request failed, perhaps for one of its changes: they travel singly from now on. Answers the one that is known
   * to be at fault, which isn't sent again until it changes.
   */
  suspect({ changes }: Sent, isRefused: boolean): Change | undefined {
    // The cart itself fails.
    if (!changes.length) this.suspects.clear();
    const [[key] = []] = changes;
    const triesAlone = changes.length === 1 ? this.suspects.get(key!) : undefined;
    if (triesAlone === undefined) for (const [each] of changes) this.suspects.set(each, 0);
    else if (!isRefused && triesAlone + 1 < TRIES_ALONE) this.suspects.set(key!, triesAlone + 1);
    else {
      this.suspects.delete(key!);
      this.changed.delete(key!);
      delete this.absent[key!];
      return changes[0];
    }
    return undefined;
  }

  /** The keys of the lines for which the server's word holds: neither sent nor changed since. */
  unconfirmed({ keys }: Pick<Sent, 'keys'>): Set<string> {
    return new Set(Object.keys(this.lines).filter(key => !keys.has(key) && !this.changed.has(key)));
  }

  isChanged(key: string): boolean {
    return this.changed.has(key);
  }

  isOnTop(key: string): boolean {
    return this.onTop.has(key);
  }

  /** What another tab has added meanwhile doesn't come on top again. Answers whether there is any. */
  leaveDone(): boolean {
    let hasAny = false;
    for (const key of this.onTop) {
      const line = this.lines[key] ?? this.absent[key];
      const quantity = this.additions.doneElsewhere(key);
      if (!quantity || !line || !('quantity' in line)) continue;
      hasAny = true;
      line.quantity = cleanQuantity(line.quantity - quantity);
      if (line.quantity > 0) continue;
      this.onTop.delete(key);
      this.changed.delete(key);
      delete this.absent[key];
    }
    return hasAny;
  }

  /** What was added before the server's word was known, which holds first. */
  putOffAdditions(): Record<string, ServerCartLine> {
    const added = Object.entries(this.lines).filter(([key]) => this.onTop.has(key));
    for (const [key] of added) this.changed.delete(key);
    return Object.fromEntries(added.map(([key, line]) => [key, serverLine(line)]));
  }

  /** What the server is to be told of a line that isn't here. */
  waiting(key: string): RequestLines[string] | undefined {
    return this.absent[key];
  }

  /**
   * What the server has against the shopper's word is to be sent again: because a request that newer ones had overtaken
   * has undone them, or because the cart was emptied unseen. Answers whether there is any.
   */
  restoreUndone(server: ServerLine[], unconfirmed: Set<string>): boolean {
    if (!this.isRead) return this.isEmptied && this.deleteUnseen(server);
    const there = new Map(server.map(from => [serverKey(from), from]));
    const undone = Object.keys(this.unanswered.lines).filter(key => {
      const { [key]: line } = this.lines;
      const told = this.absent[key] ?? this.underway?.absent[key];
      const isChanged = line ? !unconfirmed.has(key) || this.onTop.has(key) : told;
      if (isChanged) return false;
      const from = there.get(key);
      const product = { ...line?.product, ...from?.product } as Product;
      return this.unanswered.hasUndone(key, line, from && { ...from, quantity: serverQuantity(from, product) });
    });
    for (const key of undone) {
      if (unconfirmed.delete(key)) this.changed.add(key);
      else this.absent[key] = deletionOf(there.get(key)!);
    }
    return undone.length > 0;
  }

  private deleteUnseen(server: ServerLine[]): boolean {
    const unseen = server.filter(from => !this.lines[serverKey(from)]);
    for (const from of unseen) this.absent[serverKey(from)] ??= deletionOf(from);
    return unseen.length > 0;
  }

  /** The server gives the line another key. */
  rename(old: string, key: string, from: ServerLine): void {
    if (this.changed.delete(old)) this.changed.add(key);
    if (!this.absent[old]) return;
    delete this.absent[old];
    this.absent[key] = deletionOf({ type: CART_LINE_TYPES.COUPON, ...from });
  }

  /** What is here holds: the server is told of all of it, and nothing else that it has stays. */
  prevail(): void {
    this.isRead = false;
    this.isEmptied = true;
    this.note(Object.values(this.lines));
  }

  /** The edit has ended elsewhere. What is on its way to the order leaves the cart again, should it arrive all the same. */
  withdraw(sent: Sent): void {
    this.mayCome(sent);
    Object.assign(sent, nothing());
    this.absent = {};
    this.changed.clear();
    this.onTop.clear();
    this.isRead = true;
    this.isForOrder = false;
  }

  /** The server's cart is another, or may be: what was put in here joins it. */
  join(): void {
    this.isRead = this.isEmptied = false;
    for (const key of this.changed) if (this.entered.has(key)) this.onTop.add(key);
    for (const key in this.additions.byKey) if (this.absent[key] && isAddition(this.absent[key])) this.onTop.add(key);
  }

  /** The cart is known now, if there is one, and nothing comes on top of it any more. */
  noteRead(isBegun: boolean): void {
    this.isRead = true;
    this.isEmptied = false;
    this.onTop.clear();
    if (isBegun) this.additions.finish();
  }

  forget(): void {
    if (this.underway) Object.assign(this.underway, nothing(), { isForgotten: true });
    this.absent = {};
    this.changed.clear();
    this.onTop.clear();
    this.entered.clear();
    this.suspects.clear();
    this.unanswered = new Unanswered();
    this.additions = new Additions();
    this.isRead = this.isEmptied = this.isForOrder = false;
  }

  /**
   * Begins with what an earlier page left to be sent to that cart, and what the server had taken but a late request may
   * have undone since.
   */
  restore(cartId?: number): void {
    this.forget();
    const { lines, agreed = {}, onTop = [], additions, sent = [], ...kept } = readUnsent(cartId);
    this.unanswered = new Unanswered(sent);
    this.additions = new Additions(additions);
    const inDoubt = Object.entries(agreed).filter(([key, line]) => this.unanswered.mayUndo(key, line));
    this.absent = { ...Object.fromEntries(inDoubt), ...lines };
    this.isEmptied = !!kept.isEmptied;
    this.isForOrder = !!kept.isForOrder;
    for (const key of onTop) this.onTop.add(key);
  }

  /** Notes what the server hasn't confirmed, for a start after which nothing else knows of it. */
  keep(cartId?: number): void {
    const { underway, absent, isEmptied, isForOrder } = this;
    const sent = Object.fromEntries(underway?.changes ?? []);
    const lines: RequestLines = { ...sent, ...absent, ...Object.fromEntries(this.changedLines()) };
    for (const [key, line] of Object.entries(lines)) {
      if (isAddition(line) && (!cartId || this.onTop.has(key))) this.additions.name(key, line.quantity);
    }
    const { byKey: additions } = this.additions;
    const unanswered = [...this.unanswered.all, late(sent)];
    keepUnsent({
      cartId,
      lines,
      agreed: this.agreed(),
      onTop: [...this.onTop],
      additions,
      sent: unanswered,
      isEmptied,
      isForOrder,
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
    const [key, requestLine] = changes[Number(index)] ?? [];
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
