import type { RequestLines } from '../types';
import { amountIn } from './server-line';

/** So long may a request that got no answer still be on its way. */
const MAY_COME = 60_000;

/** What a request carried that got no answer. */
export interface Late {
  lines: RequestLines;
  /** It isn't expected any more then. */
  until: number;
}

export const late = (lines: RequestLines): Late => ({ lines: { ...lines }, until: Date.now() + MAY_COME });

/** What requests carried that got no answer: until the cart is read, nobody knows whether the server has it. */
export class Unanswered {
  constructor(private requests: Late[] = []) {}

  get all(): readonly Late[] {
    return this.requests;
  }

  /** The cart has been read. Some may still be on their way. */
  noteRead(): void {
    this.requests = this.requests.filter(({ until }) => Date.now() < until);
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

  add(lines: RequestLines): void {
    this.requests.push(late(lines));
  }
}
