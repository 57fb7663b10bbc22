import { DestroyRef, inject } from '@angular/core';

/** Returns the result of the work, but rejects if the shopper has left the screen before the work is done. */
export type Staying = <T>(work: Promise<T>) => Promise<T>;

/**
 * Returns a function for awaiting work in a component. If the component is destroyed before the work is done, the
 * promise rejects with undefined. The code after `await` then doesn't run, and the app's error handler reports nothing.
 * A service isn't destroyed when the shopper leaves a screen, so it passes `hasLeft`.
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
