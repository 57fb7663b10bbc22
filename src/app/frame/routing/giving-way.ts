import { DestroyRef, inject } from '@angular/core';
import { RawParams, StateService } from '@uirouter/angular';
import { isNotFound } from '../api/outage';
import { MDesign } from '../dialogs/m-design';
import { quietly } from '../quietly';
import { Address } from './address';

export interface Move {
  /** Whether the new screen replaces the current one in the history, so that "back" doesn't return to it. */
  isCorrection?: boolean;
  /**
   * Whether to go back to the screen's earlier entry in the history. If there is no such entry, the screen replaces the
   * current one.
   */
  isReturn?: boolean;
  params?: RawParams;
}

/**
 * Returns a function with which the app opens another screen by itself. That function first waits until the shopper has
 * closed the dialogs that refuse a change of the screen.
 */
export function createNavigator(): (screen: string, move?: Move) => Promise<void> {
  const [address, design, destroyRef] = [inject(Address), inject(MDesign), inject(DestroyRef)];
  const state = inject(StateService);
  return async (screen, { isCorrection, isReturn, params } = {}) => {
    await design.waitUntilNoneBlocks();
    // The shopper may have left the screen meanwhile. Comparing the names of the screens wouldn't show this, because
    // another screen of the same name may be open now, such as that of another order.
    if (destroyRef.destroyed) return;
    if (isReturn && (await address.goBackTo(state.href(screen, params)))) return;
    await quietly(state.go(screen, params, { location: isCorrection || isReturn ? 'replace' : true }));
  };
}

/**
 * Returns a function with which a screen that has nothing to show opens another one in its place. "Back" then skips the
 * empty screen. If the function gets a failure other than "not found", it throws the failure again:
 *
 *     private readonly giveWay = createScreenReplacer('app.ordersHistory');
 *     ...
 *     const order = await this.orders.getOrderDetails(id).catch(this.giveWay);
 */
export function createScreenReplacer(screen: string, params?: RawParams): (failure?: unknown) => Promise<void> {
  const go = createNavigator();
  return async failure => {
    if (failure && !isNotFound(failure)) throw failure;
    await go(screen, { isCorrection: true, params });
  };
}
