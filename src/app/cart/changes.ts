import type { RequestError } from '../frame/api/types';
import { isProduct } from './line';
import { MergedLines } from './merged-lines';
import { serverLine } from './server-line';
import { keepUnsent, readUnsent } from './stored-cart';
import type { LineError, RequestLines, SendOptions } from './types';
import { Unanswered } from './unanswered';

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
}

/** So often may the server fail on a change alone while it takes everything else. */
const TRIES_ALONE = 3;

/** The changes that the server has yet to take, and which of them it is sent next. */
export abstract class Changes extends MergedLines {
  /** The request on its way. */
  protected underway?: Sent;
  /** Changes that a request may have failed for, with how often each failed alone. They travel singly. */
  private readonly suspects = new Map<string, number>();

  protected override unconfirmedChange(key: string): RequestLines[string] | undefined {
    return this.absent[key] ?? this.underway?.absent[key];
  }

  protected get hasSuspects(): boolean {
    return this.suspects.size > 0;
  }

  /** Some of the cart is known only here. */
  get hasChanges(): boolean {
    return this.changed.size > 0 || Object.keys(this.absent).length > 0;
  }

  /**
   * Nothing before the server's cart is known, then all together. Suspects wait until a request without them was
   * answered: a server that fails anyway says nothing about them.
   */
  protected takeChanges(isTrial: boolean): Sent {
    for (const key of this.changed) if (!this.lines[key]) this.changed.delete(key);
    const all: Change[] = [...this.changedLines(), ...Object.entries(this.absent)];
    for (const key of this.suspects.keys()) if (!all.some(([each]) => each === key)) this.suspects.delete(key);
    const others = all.filter(([key]) => !this.suspects.has(key));
    const suspects = all.filter(([key]) => this.suspects.has(key));
    const tries = ([key]: Change) => this.suspects.get(key)!;
    const [next] = suspects.sort((a, b) => tries(a) - tries(b));
    const changes = !this.isRead ? [] : next && !others.length && !isTrial ? [next] : others;

    const sent: Sent = { changes, keys: new Set(), absent: {}, hasMore: changes.length < all.length };
    for (const [key, line] of changes) {
      if (this.changed.delete(key)) sent.keys.add(key);
      else sent.absent[key] = line;
      delete this.absent[key];
    }
    return sent;
  }

  /** In the order of the lines, which decides what a limit of the server hits. */
  private changedLines(): Change[] {
    const changed = Object.entries(this.lines).filter(([key]) => this.changed.has(key));
    return changed.map(([key, line]) => [key, serverLine(line)]);
  }

  /** What wasn't taken waits again, unless it was refused or has changed since. */
  protected giveBack({ keys, absent }: Sent, refused = new Set<string | undefined>()): void {
    for (const [key, line] of Object.entries(absent)) {
      if (!refused.has(key) && !this.lines[key]) this.absent[key] ??= line;
    }
    for (const key of keys) if (!refused.has(key) && this.lines[key]) this.changed.add(key);
  }

  /** The server took it. */
  protected clearSuspicion({ changes }: Sent): void {
    for (const [key] of changes) this.suspects.delete(key);
  }

  /**
   * The request failed, perhaps for one of its changes: they travel singly from now on. Answers the one that is known
   * to be at fault, which isn't sent again until it changes.
   */
  protected suspect({ changes }: Sent, isRefused: boolean): Change | undefined {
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

  protected forgetChanges(): void {
    if (this.underway) this.underway.isForgotten = true;
    this.absent = {};
    this.changed.clear();
    this.onTop.clear();
    this.suspects.clear();
    this.unanswered = new Unanswered();
    this.isRead = false;
    this.keepUnsent();
  }

  /** The cart is another that the server has: what was put in here joins it. */
  protected join(cartId: number): void {
    this.serverCartId = cartId;
    this.isRead = false;
    for (const key of this.changed) if (this.lines[key] && isProduct(this.lines[key])) this.onTop.add(key);
  }

  /** Brings back what an earlier start of the app left to be sent. */
  protected readUnsent(): void {
    const { lines, onTop = [], sent = [] } = readUnsent(this.serverCartId);
    this.unanswered.add(...sent);
    this.absent = lines;
    for (const key of onTop) this.onTop.add(key);
  }

  /** Notes what the server hasn't confirmed, for a start after which nothing else knows of it. */
  protected keepUnsent(): void {
    const { underway, absent, serverCartId: cartId } = this;
    const sent = Object.fromEntries(underway && !underway.isForgotten ? underway.changes : []);
    const lines = { ...sent, ...absent, ...Object.fromEntries(this.changedLines()) };
    keepUnsent({ cartId, lines, onTop: [...this.onTop], sent: [...this.unanswered.all, sent] });
  }
}

export type RefusedLine = LineError & { key?: string };

/** The lines that the server names in its refusal. */
export function refusedLines({ response }: RequestError, { changes }: Sent): RefusedLine[] {
  return (Object.values(response?.errors ?? {}) as LineError[]).flatMap(error => {
    const [, index] = /^lines\[(\d+)\]/.exec(error?.param) ?? [];
    const [key, requestLine] = changes[Number(index)] ?? [];
    return index ? { ...error, key, requestLine } : [];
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
