import { logIfFault } from './quietly';

/** An asynchronous function that also knows whether it is running, and whether its last call has failed. */
export type Task<A extends unknown[]> = ((...args: A) => Promise<void>) & { isRunning: boolean; hasFailed: boolean };

/**
 * Wraps work whose state a template shows. The returned function never rejects, but sets `hasFailed`.
 *
 *     protected readonly load = task(async () => {
 *       this.branches = await this.retailer.getBranches();
 *     });
 *     ...
 *     @if (load.hasFailed) {
 *       <load-failed (retry)="load()" />
 *     }
 */
export function task<A extends unknown[]>(work: (...args: A) => Promise<unknown>): Task<A> {
  const run = async (...args: A) => {
    self.isRunning = true;
    self.hasFailed = false;
    try {
      await work(...args);
    } catch (failure) {
      self.hasFailed = true;
      logIfFault(failure);
    }
    self.isRunning = false;
  };
  const self = Object.assign(run, { isRunning: false, hasFailed: false });
  return self;
}
