import { DestroyRef, inject } from '@angular/core';
import { RawParams, StateService } from '@uirouter/angular';
import { isGone } from '../api/outage';
import { MDesign } from '../dialogs/m-design';
import { quietly } from '../quietly';
import { Address } from './address';

export interface Move {
  /** "Back" doesn't lead to the screen that is left. */
  isCorrection?: boolean;
  /** A way back: to where the screen stands in the history already, so that "back" leads on from there. */
  isReturn?: boolean;
  params?: RawParams;
}

/** For a move that the app makes by itself: it waits until the shopper has read what there is to read. */
export function moving(): (screen: string, move?: Move) => Promise<void> {
  const [address, design, destroyRef] = [inject(Address), inject(MDesign), inject(DestroyRef)];
  const state = inject(StateService);
  return async (screen, { isCorrection, isReturn, params } = {}) => {
    await design.allClosed();
    // The shopper may have gone on meanwhile, also to another screen of its kind.
    if (destroyRef.destroyed) return;
    if (isReturn && (await address.returnTo(state.href(screen, params)))) return;
    await quietly(state.go(screen, params, { location: isCorrection || isReturn ? 'replace' : true }));
  };
}

/**
 * For a screen that has nothing to show, or no more: another takes its place, from which "back" doesn't lead there again.
 * Where that is called with a failure, only what is gone gives way:
 *
 *     const order = await this.orders.getOrderDetails(id).catch(this.giveWay);
 */
export function givingWayTo(screen: string, params?: RawParams): (failure?: unknown) => Promise<void> {
  const go = moving();
  return async failure => {
    if (failure && !isGone(failure)) throw failure;
    await go(screen, { isCorrection: true, params });
  };
}
