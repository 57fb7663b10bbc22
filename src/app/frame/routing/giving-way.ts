import { DestroyRef, inject } from '@angular/core';
import { RawParams, StateService } from '@uirouter/angular';
import { isNotFound } from '../api/outage';
import { MDesign } from '../dialogs/m-design';
import { quietly } from '../quietly';
import { Address } from './address';

export interface Move {
  /** Whether the new screen replaces the current one in the history, so that "back" doesn't return to it. */
  isCorrection?: boolean;
  /** Whether to go back to the screen's earlier entry in the history, if there is one. */
  isReturn?: boolean;
  params?: RawParams;
}

/**
 * Returns a function that opens another screen, for when the app does so by itself. It waits until all dialogs are
 * closed.
 */
export function createNavigator(): (screen: string, move?: Move) => Promise<void> {
  const [address, design, destroyRef] = [inject(Address), inject(MDesign), inject(DestroyRef)];
  const state = inject(StateService);
  return async (screen, { isCorrection, isReturn, params } = {}) => {
    await design.waitUntilNoneBlocks();
    // The shopper may have left the screen meanwhile, even if another screen of the same kind is open now.
    if (destroyRef.destroyed) return;
    if (isReturn && (await address.goBackTo(state.href(screen, params)))) return;
    await quietly(state.go(screen, params, { location: isCorrection || isReturn ? 'replace' : true }));
  };
}

/**
 * For a screen that has nothing to show. Returns a function that replaces it by another screen, to which "back" doesn't
 * return. If that function is called with a failure, it throws the failure again, unless the data don't exist any more:
 *
 *     const order = await this.orders.getOrderDetails(id).catch(this.giveWay);
 */
export function createReplacer(screen: string, params?: RawParams): (failure?: unknown) => Promise<void> {
  const go = createNavigator();
  return async failure => {
    if (failure && !isNotFound(failure)) throw failure;
    await go(screen, { isCorrection: true, params });
  };
}
