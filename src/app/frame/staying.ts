import { DestroyRef, inject } from '@angular/core';

/** Returns the result of the work, but rejects if the shopper has left the screen before the work is done. */
export type Staying = <T>(work: Promise<T>) => Promise<T>;

/**
 * Returns a function that awaits work of a screen, dialog or widget. If the shopper leaves it before the work is done,
 * the promise rejects with undefined, as for a closed dialog: the code after `await` doesn't run, and no failure is
 * reported. A service, which is never destroyed, passes `hasLeft`.
 *
 *     private readonly staying = staying();
 *     ...
 *     this.order = await this.staying(this.orders.getOrderDetails(id));
 */
export function staying(hasLeft?: () => boolean): Staying {
  const left = hasLeft ?? destroyedCheck(inject(DestroyRef));
  return work =>
    work.finally(() => {
      if (left()) throw undefined;
    });
}

const destroyedCheck = (destroyRef: DestroyRef) => () => destroyRef.destroyed;
