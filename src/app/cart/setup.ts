import { EnvironmentProviders, Provider, inject, provideAppInitializer } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { SAVE_LAST, Session } from '../account/session';
import { User } from '../account/user';
import { ChosenArea } from '../areas/chosen-area';
import { Config } from '../frame/config/config';
import { Retailer } from '../frame/config/retailer';
import { isOutage } from '../frame/api/outage';
import { Events } from '../frame/events';
import { provideHook } from '../frame/hook';
import { quietly } from '../frame/quietly';
import { inTab } from '../frame/kept';
import { Orders } from '../orders/orders';
import type { Order } from '../orders/types';
import { Cart } from './cart';
import { GET_LOCALS } from './cart-lines';
import { CartReactions } from './reactions';
import { HeavyLimits } from './heavy-limits';
import { FIND_ORDER, type OrderedCart, beginNextCart, orderQuantities } from './ordered-cart';
import { waitUntilSyncedOrLate } from './sync/settled';
import type { CartLocals } from './types';

/** The hooks that the cart implements, and the work that it does when the app starts. */
export const setup: (Provider | EnvironmentProviders)[] = [
  provideHook(GET_LOCALS, getLocals),
  provideHook(FIND_ORDER, findOrderOfCart),
  // Sends the last changes of the cart before a logout, so that the shopper finds them after the next login.
  provideHook(SAVE_LAST, () => {
    const cart = inject(Cart);
    return cart.isSynced ? undefined : cart.init();
  }),
  provideAppInitializer(() => void inject(CartReactions)),
  provideAppInitializer(() => void inject(HeavyLimits).loadWhenIdle()),
  provideAppInitializer(() => void addAwaitedCoupon()),
  provideAppInitializer(() => void checkItemsLimitInBranch()),
  provideAppInitializer(() => {
    const cart = inject(Cart);
    inject(Events).on('cart.ordered', ({ quantities }) => beginNextCart(cart, quantities));
  }),
];

/**
 * Adds the personal coupon for which a guest had to log in. The login may have reloaded the app, so the tab has stored
 * the coupon's code.
 */
async function addAwaitedCoupon(): Promise<void> {
  const [cart, events, session] = [inject(Cart), inject(Events), inject(Session)];
  const awaited = () => inTab.getItem('awaitedCoupon') ?? '';
  if (!awaited()) return;
  if (!session.getUserLoginData()) await events.next('login');
  await waitUntilSyncedOrLate(cart, events);
  await quietly(cart.addCoupon(awaited()));
}

/**
 * Adapts the cart if the app has reloaded because the shopper has chosen an area of another branch. Removes products
 * that this branch doesn't sell, and applies the area's limit for the number of products.
 */
async function checkItemsLimitInBranch(): Promise<void> {
  const [cart, config, events] = [inject(Cart), inject(Config), inject(Events)];
  if (!config.hasChosenBranch) return;
  await waitUntilSyncedOrLate(cart, events);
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
    // If the shopper's account can't be read, the id comes from their login.
    userId: settings?.id ?? login?.uid ?? null,
    // In the checkout, the page's loading indicator shows that a request is in progress. Elsewhere, the cart button
    // does. When the app starts, there is no such button yet, and nothing is shown (`ownLoading`).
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
 * Returns the order that was placed or changed with this cart, perhaps on another device. Searches the latest orders,
 * because the shopper may have placed others since. Rejects if there is an outage.
 */
export async function findOrderOfCart(cartId: number): Promise<OrderedCart | undefined> {
  const [cart, orders] = [inject(Cart), inject(Orders)];
  if (!inject(Session).getUserLoginData()) return undefined;
  const latest = await orders.getRecentOrders().catch(failure => {
    if (isOutage(failure)) throw failure;
  });
  // If an order is being edited in this cart, looks for that order. `cartId` could lead to another one, because another
  // device may have ended the edit and placed a new order with the same cart.
  const isOrderOfCart = (each: Order) => (cart.editOrderId ? each.id === cart.editOrderId : each.cartId === cartId);
  const order = latest?.find(isOrderOfCart);
  if (!order) return undefined;
  // Once the cart was ordered, products on this device that aren't in `quantities` go into the shopper's next cart.
  // That mustn't happen to products that another device has removed from the order, but that this device still shows.
  // So the quantities from before the edit are included.
  const before = (cart.editOrderId && orders.orderInEdit) || {};
  return { orderId: order.id, quantities: { ...orderQuantities(before), ...orderQuantities(order) } };
}
