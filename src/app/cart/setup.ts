import { EnvironmentProviders, Provider, inject, provideAppInitializer } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { SAVE_LAST, Session } from '../account/session';
import { User } from '../account/user';
import { ChosenArea } from '../areas/chosen-area';
import { Config } from '../frame/config/config';
import { Retailer } from '../frame/config/retailer';
import { isOutage } from '../frame/api/outage';
import { Events } from '../frame/events';
import { fill } from '../frame/hook';
import { quietly } from '../frame/quietly';
import { inTab } from '../frame/kept';
import { Orders } from '../orders/orders';
import type { Order } from '../orders/types';
import { Cart } from './cart';
import { GET_LOCALS } from './cart-lines';
import { CartReactions } from './reactions';
import { HeavyLimits } from './heavy-limits';
import { FIND_ORDER, type OrderedCart, beginNextCart, quantitiesOf } from './ordered-cart';
import { cartSettledWithin } from './sync/settled';
import type { CartLocals } from './types';

/** What this subsystem fills and starts: hooks, dialogs by address, work at start. */
export const setup: (Provider | EnvironmentProviders)[] = [
  fill(GET_LOCALS, getLocals),
  fill(FIND_ORDER, findOrder),
  // What was put in last is there again after the next login, as is what a guest has just brought along.
  fill(SAVE_LAST, () => {
    const cart = inject(Cart);
    return cart.isInStep ? undefined : cart.init();
  }),
  provideAppInitializer(() => void inject(CartReactions)),
  provideAppInitializer(() => void inject(HeavyLimits).load()),
  provideAppInitializer(() => void addAwaitedCoupon()),
  provideAppInitializer(() => void followChoice()),
  provideAppInitializer(() => {
    const cart = inject(Cart);
    inject(Events).on('cart.ordered', ({ quantities }) => beginNextCart(cart, quantities));
  }),
];

/** Its shopper had to log in for it, and with that the app has started anew. */
async function addAwaitedCoupon(): Promise<void> {
  const [cart, events, session] = [inject(Cart), inject(Events), inject(Session)];
  const awaited = () => inTab.getItem('awaitedCoupon') ?? '';
  if (!awaited()) return;
  if (!session.getUserLoginData()) await events.next('login');
  await cartSettledWithin(cart, events);
  await quietly(cart.addCoupon(awaited()));
}

/** Another branch was chosen: what it doesn't sell leaves the cart, and what the area before didn't take comes back. */
async function followChoice(): Promise<void> {
  const [cart, config, events] = [inject(Cart), inject(Config), inject(Events)];
  if (!config.hasChosenBranch) return;
  await cartSettledWithin(cart, events);
  if (!cart.editOrderId) await cart.validateDeliveryItemsLimit();
}

async function getLocals(): Promise<CartLocals> {
  const [config, state, orders, user] = [inject(Config), inject(StateService), inject(Orders), inject(User)];
  const chosen = inject(ChosenArea);
  const login = inject(Session).getUserLoginData();
  const [retailer, settings] = await Promise.all([
    inject(Retailer).getRetailerSettings(),
    login ? quietly(user.getUserSettings()) : undefined,
  ]);
  const clubs = settings?.loyaltyClubs?.map(({ loyaltyClubId }) => loyaltyClubId) ?? [];
  const isInCheckout = !!state.includes('app.cart.checkout.process');
  const button = document.querySelector<HTMLElement>('.btn-cart .loading-wrapper');
  return {
    includeTaxInPrice: retailer.includeTaxInPrice,
    isRegularPriceWithTax: retailer.isRegularPriceWithTax,
    loyaltyClubIds: clubs.length ? clubs : null,
    // Whose record can't be read still has a cart.
    userId: settings?.id ?? login?.uid ?? null,
    // At the start there is no button yet. Nobody waits for the cart then but its screen, which says so itself.
    apiOptions: {
      hideError: true,
      loadingElement: isInCheckout ? null : button,
      ownLoading: !isInCheckout && !button,
    },
    languageId: config.language.id,
    withDeliveryProduct: isInCheckout || !!orders.orderInEdit,
    deliveryItemsLimit: chosen.branch && chosen.getBranchArea()?.deliveryItemsLimit,
  };
}

/**
 * Another device may have placed more orders since, or have changed an older one with this cart: it is looked for among
 * the latest. Fails when nobody can say.
 */
export async function findOrder(cartId: number): Promise<OrderedCart | undefined> {
  const [cart, orders] = [inject(Cart), inject(Orders)];
  if (!inject(Session).getUserLoginData()) return undefined;
  const latest = await orders.getLatest().catch(failure => {
    if (isOutage(failure)) throw failure;
  });
  // A cart that edits an order holds that one, whatever other devices have made of the cart since.
  const isIt = (each: Order) => (cart.editOrderId ? each.id === cart.editOrderId : each.cartId === cartId);
  const order = latest?.find(isIt);
  if (!order) return undefined;
  // What another device has taken out of the order isn't wanted here, either.
  const before = (cart.editOrderId && orders.orderInEdit) || {};
  return { orderId: order.id, quantities: { ...quantitiesOf(before), ...quantitiesOf(order) } };
}
