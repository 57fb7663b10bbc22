import type { CartLine, RequestLine, RequestLines } from '../types';
import { serverLine } from './server-line';

/** What has waited longer gives way to what another device has made of the line since. What was put in never does. */
const HOLDS_FOR = 60 * 60_000;

export const isOld = (at = Date.now()): boolean => Date.now() - at > HOLDS_FOR;

/** What is to be sent of one line. */
export interface Change {
  /** Only for a line that isn't here: its deletion, or how it was before a reload. */
  line?: RequestLine;
  /** When it was made. */
  at: number;
  /** The shopper has typed how much there is to be: that holds, whatever other devices have made of the line. */
  isTyped?: boolean;
}

export type SentChange = Change & Required<Pick<Change, 'line'>>;

export const linesOf = (changes: Iterable<[string, SentChange]>): RequestLines =>
  Object.fromEntries([...changes].map(([key, { line }]) => [key, line]));

/** The changes that wait to be sent, by line key. */
export class Waiting extends Map<string, Change> {
  constructor(private readonly lines: Readonly<Record<string, CartLine>>) {
    super();
  }

  put(key: string, { at = Date.now(), ...change }: Partial<Change> = {}): void {
    this.set(key, { ...change, at });
  }

  /** The line as the shopper wants it. */
  wanted(key: string): RequestLine | undefined {
    const { [key]: line } = this.lines;
    return line ? serverLine(line) : this.get(key)?.line;
  }

  /** All as they are sent: in the order of the lines, which decides what a limit of the server hits; then what isn't here. */
  get all(): [string, SentChange][] {
    const here = Object.keys(this.lines).filter(key => this.has(key));
    return [...new Set([...here, ...this.keys()])].map(key => [key, { ...this.get(key)!, line: this.wanted(key)! }]);
  }
}
