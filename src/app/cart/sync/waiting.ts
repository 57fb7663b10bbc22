import type { CartLine, RequestLine, RequestLines } from '../types';
import { toServerLine } from './server-line';

/**
 * After this time, a change counts as old. It is then dropped if another device has changed the line since. Products
 * that were new in the cart aren't dropped.
 */
const HOLDS_FOR = 60 * 60_000;

export const isOld = (at = Date.now()): boolean => Date.now() - at > HOLDS_FOR;

/** A change of one line that has to be sent. */
export interface Change {
  /**
   * What to send for a line that the cart doesn't show, for example because it was deleted. Lines that the cart shows
   * are sent as they are there.
   */
  line?: RequestLine;
  /** When the change was made. */
  at: number;
  /** Whether the shopper typed the quantity. It then replaces another device's quantity, instead of being merged. */
  isTyped?: boolean;
}

export type SentChange = Change & Required<Pick<Change, 'line'>>;

export const requestLines = (changes: Iterable<[string, SentChange]>): RequestLines =>
  Object.fromEntries([...changes].map(([key, { line }]) => [key, line]));

/** The changes that wait to be sent, by line key. */
export class Waiting extends Map<string, Change> {
  constructor(private readonly lines: Readonly<Record<string, CartLine>>) {
    super();
  }

  put(key: string, { at = Date.now(), ...change }: Partial<Change> = {}): void {
    this.set(key, { ...change, at });
  }

  /** Returns the line as it has to be sent: from the cart or, if the cart doesn't show it, from the waiting change. */
  wantedLine(key: string): RequestLine | undefined {
    const { [key]: line } = this.lines;
    return line ? toServerLine(line) : this.get(key)?.line;
  }

  /** All changes, with the lines to send. Those that the cart shows come first, in the cart's order. */
  get all(): [string, SentChange][] {
    const here = Object.keys(this.lines).filter(key => this.has(key));
    return [...new Set([...here, ...this.keys()])].map(key => [
      key,
      { ...this.get(key)!, line: this.wantedLine(key)! },
    ]);
  }
}
