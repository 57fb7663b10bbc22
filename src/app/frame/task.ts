import { tellFault } from './quietly';

/** Some work, called like a function, and how it stands. */
export type Task<A extends unknown[]> = ((...args: A) => Promise<void>) & { isRunning: boolean; hasFailed: boolean };

/**
 * For what a screen does and shows that it does. A failure ends it: the screen says so, or the shopper has been told.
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
      tellFault(failure);
    }
    self.isRunning = false;
  };
  const self = Object.assign(run, { isRunning: false, hasFailed: false });
  return self;
}
