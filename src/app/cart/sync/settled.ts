import { isOutage } from '../../frame/api/outage';
import type { Events } from '../../frame/events';
import { quietly } from '../../frame/quietly';
import { wait } from '../../frame/wait';
import type { Cart } from '../cart';
import type { SendOptions } from '../types';

const PATIENCE = 10_000;

/** Waits until the back end has the cart as it is here, and the totals are calculated. */
export async function waitUntilSynced(cart: Cart, events: Events): Promise<void> {
  while (cart.total.calculating || !cart.isSynced) {
    if (cart.total.calculating) {
      await events.next('cart.totalCalculated');
      continue;
    }
    // Sends waiting changes at once, and repeats a request that was refused.
    if (cart.isIdle) quietly(cart.init());
    // Waits until the back end has saved all lines, or refused some of them.
    await Promise.race([events.next('cart.update.complete'), events.next('cart.lines.error')]);
    // Lets other code that waited for the response run first, because it may change the cart again.
    await wait(0);
  }
}

/** Like `waitUntilSynced`, but waits no longer than `ms`, because the connection may be lost. */
export const waitUntilSyncedOrLate = (cart: Cart, events: Events, ms = PATIENCE): Promise<void> =>
  Promise.race([waitUntilSynced(cart, events), wait(ms)]);

/**
 * Waits for a save, and after an outage also for the automatic retries. Rejects if the back end refuses the save, or if
 * no retry succeeds in time.
 */
export async function waitUntilSaved(cart: Cart, events: Events, saving: Promise<unknown>): Promise<void> {
  try {
    await saving;
  } catch (failure) {
    if (!isOutage(failure)) throw failure;
    await waitUntilSyncedOrLate(cart, events);
    if (!cart.isSynced) throw failure;
  }
}

/**
 * Reads the cart again, because another device may have changed it, and sends waiting changes. Returns whether that
 * succeeded in time.
 */
export async function readCartAgain(cart: Cart, events: Events, options?: SendOptions): Promise<boolean> {
  quietly(cart.init(options));
  await waitUntilSyncedOrLate(cart, events);
  return cart.isSynced;
}
