import type { RequestLine, RequestLines } from '../types';
import { amountIn } from './server-line';

/** So long may a request that got no answer still be on its way. */
const MAY_COME = 60_000;

interface State {
  quantity?: number;
  comments?: string;
}

/** What a request carried that got no answer. */
export interface Late {
  lines: RequestLines;
  /** It isn't expected any more then. */
  until: number;
}

export const late = (lines: RequestLines): Late => ({ lines: { ...lines }, until: Date.now() + MAY_COME });

/**
 * What requests carried that got no answer: until the cart is read, nobody knows whether the server has it. They may also
 * reach it after newer ones, and undo them.
 */
export class Unanswered {
  constructor(private requests: Late[] = []) {}

  get all(): readonly Late[] {
    return this.requests;
  }

  /** What may still come. */
  private get coming(): Late[] {
    return this.requests.filter(({ until }) => Date.now() < until);
  }

  /** The cart has been read. */
  noteRead(): void {
    this.requests = this.coming;
  }

  /** One of them carried the line, and wanted so much of it if that is given. */
  has(key: string, quantity?: number): boolean {
    const lines = this.requests.flatMap(({ lines: { [key]: line } }) => line ?? []);
    return lines.some(line => quantity === undefined || amountIn(line) === quantity);
  }

  /** Those of another tab, as far as this one sees to their lines. */
  learn(requests: Late[], isOurs: (key: string) => boolean): void {
    for (const { lines, until } of requests) {
      const ours = Object.entries(lines).filter(([key]) => isOurs(key));
      if (ours.length) this.requests.push({ lines: Object.fromEntries(ours), until });
    }
  }

  /** Another tab sees to the line from now on. */
  forget(key: string): void {
    for (const { lines } of this.requests) delete lines[key];
  }

  /** The lines that may still come, by key, as one of the requests has them. */
  get lines(): RequestLines {
    return Object.assign({}, ...this.coming.map(({ lines }) => lines));
  }

  add(lines: RequestLines): void {
    this.requests.push(late(lines));
  }

  /** Whether such a request wants the line otherwise than it was agreed on since. */
  mayUndo(key: string, agreed: RequestLine): boolean {
    return this.coming.some(({ lines: { [key]: line } }) => line && !isSame(stateOf(line), stateOf(agreed)));
  }

  /** Whether the server has the line as such a request wanted it, and not as it was agreed on since. */
  hasUndone(key: string, agreed?: State, server?: State): boolean {
    if (isSame(agreed, server)) return false;
    const undoing = this.coming.find(({ lines: { [key]: line } }) => line && isSame(stateOf(line), server));
    delete undoing?.lines[key];
    return !!undoing;
  }
}

const stateOf = (line: RequestLine): State | undefined => ('delete' in line ? undefined : line);

const isSame = (a?: State, b?: State): boolean =>
  (a?.quantity || 0) === (b?.quantity || 0) && (!a?.quantity || (a.comments || '') === (b?.comments || ''));
