import { DestroyRef, inject } from '@angular/core';

/** Waits for work whose outcome counts only while the shopper is still there. */
export type Staying = <T>(work: Promise<T>) => Promise<T>;

/**
 * For work of a screen, dialog or widget, which may be gone before it is done: what comes too late goes no further, and
 * tells nobody, as a dialog that is closed without an answer. `hasLeft` serves who has no life of its own.
 *
 *     private readonly staying = staying();
 *     ...
 *     this.order = await this.staying(this.orders.getOrderDetails(id));
 */
export function staying(hasLeft?: () => boolean): Staying {
  const left = hasLeft ?? leaving(inject(DestroyRef));
  return work =>
    work.finally(() => {
      if (left()) throw undefined;
    });
}

const leaving = (destroyRef: DestroyRef) => () => destroyRef.destroyed;
