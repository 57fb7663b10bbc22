import { isOutage } from '../../frame/api/outage';
import type { Events } from '../../frame/events';
import { quietly } from '../../frame/quietly';
import { wait } from '../../frame/wait';
import type { Cart } from '../cart';
import type { SendOptions } from '../types';

const PATIENCE = 10_000;

/** Waits until the back end knows the cart as it is here, and its total is reckoned. */
export async function cartSettled(cart: Cart, events: Events): Promise<void> {
  while (cart.total.calculating || !cart.isInStep) {
    if (cart.total.calculating) {
      await events.next('cart.totalCalculated');
      continue;
    }
    // What has changed needn't wait for more, and what was refused is asked for again.
    if (cart.isAtRest) quietly(cart.init());
    // What is refused is known as well.
    await Promise.race([events.next('cart.update.complete'), events.next('cart.lines.error')]);
    // Whoever has waited for the answer may change the cart once more.
    await wait(0);
  }
}

/** The same, but not for ever: the connection may be lost. */
export const cartSettledWithin = (cart: Cart, events: Events, ms = PATIENCE): Promise<void> =>
  Promise.race([cartSettled(cart, events), wait(ms)]);

/** Waits for a save, and after an outage for the cart's own next tries. Fails as the save did when none succeeds in time. */
export async function savedInTheEnd(cart: Cart, events: Events, saving: Promise<unknown>): Promise<void> {
  try {
    await saving;
  } catch (failure) {
    if (!isOutage(failure)) throw failure;
    await cartSettledWithin(cart, events);
    if (!cart.isInStep) throw failure;
  }
}

/** Asks the back end what is in the cart, which another device may have changed; answers whether it said so in time. */
export async function readAnew(cart: Cart, events: Events, options?: SendOptions): Promise<boolean> {
  quietly(cart.init(options));
  await cartSettledWithin(cart, events);
  return cart.isInStep;
}
