import type { RequestLines } from '../types';
import { requestedQuantity } from './server-line';

/** How long a request without a response may still reach the back end. */
const MAY_COME = 60_000;

/** A request that the back end hasn't confirmed. It may have changed the back end's cart, or may still do so. */
export interface Late {
  lines: RequestLines;
  /** After this time, the request won't reach the back end any more. */
  until: number;
}

export const toLateRequest = (lines: RequestLines): Late => ({ lines: { ...lines }, until: Date.now() + MAY_COME });

/**
 * Requests that got no response, or failed in the back end. Only reading the cart shows whether the back end has
 * applied their changes.
 */
export class Unanswered {
  constructor(private requests: Late[] = []) {}

  get all(): readonly Late[] {
    return this.requests;
  }

  /** Call this when the cart has been read. Keeps only requests that may still reach the back end. */
  dropExpired(): void {
    this.requests = this.requests.filter(({ until }) => Date.now() < until);
  }

  /** Whether one of the requests contained the line, with this quantity if one is given. */
  has(key: string, quantity?: number): boolean {
    const lines = this.requests.flatMap(({ lines: { [key]: line } }) => line ?? []);
    return lines.some(line => quantity === undefined || requestedQuantity(line) === quantity);
  }

  /** Takes over another tab's unanswered requests, but only the lines that this tab has changes for. */
  adoptFromTab(requests: Late[], isOurs: (key: string) => boolean): void {
    for (const { lines, until } of requests) {
      const ours = Object.entries(lines).filter(([key]) => isOurs(key));
      if (ours.length) this.requests.push({ lines: Object.fromEntries(ours), until });
    }
  }

  /** Forgets that any of these requests contained the line. Call this when another tab is responsible for the line. */
  removeLine(key: string): void {
    for (const { lines } of this.requests) delete lines[key];
  }

  addRequest(lines: RequestLines): void {
    this.requests.push(toLateRequest(lines));
  }
}
