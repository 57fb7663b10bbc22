import { EnvironmentProviders, Injector, Provider, inject, provideAppInitializer } from '@angular/core';
import { TransitionService, UIRouterGlobals } from '@uirouter/angular';
import { Session } from '../account/session';
import { Config } from '../frame/config/config';
import { Events } from '../frame/events';
import { fetchPart } from '../frame/fetch-part';
import { provideHook } from '../frame/hook';
import { type Kept, inTab, onDevice } from '../frame/kept';
import { quietly } from '../frame/quietly';
import { PENDING_ORDER, PENDING_PAYMENT, UNTOLD_ORDER } from '../frame/reload';
import { SHOW_FOUND } from '../payments/show-found';
import { getStoredDetails, removeStoredDetails, storeDetails } from './address/given-details';
import { OrderDraft } from './order-draft';
import { CHECKOUT, PROCESS } from './step-order';
import { LatestOrder } from './submission/latest-order';
import { confirmation, edit } from './update/states';

/** The parent screens of the steps in which an order, or the update of an order, is paid. */
const CHECKOUTS = [CHECKOUT, edit.stateBase, confirmation.stateBase];

/**
 * Runs at the start of the app: registers event listeners, and continues what a reload has interrupted. Also provides
 * `SHOW_FOUND`, which shows the confirmation of an order that the app has found later, for example because the response
 * got lost.
 */
export const setup: (Provider | EnvironmentProviders)[] = [
  provideAppInitializer(() => {
    const [draft, latest] = [inject(OrderDraft), inject(LatestOrder)];
    inject(Events).on('logout', () => {
      draft.reset();
      latest.forget();
    });
  }),
  resumeIfNoted(onDevice, PENDING_PAYMENT, async injector =>
    injector.get((await fetchPart(() => import('./external-checkout/external-checkout'))).ExternalCheckout).init(),
  ),
  resumeIfNoted(inTab, UNTOLD_ORDER, async injector => (await loadOrderEnd(injector)).showMissedConfirmation()),
  provideHook(SHOW_FOUND, async order => {
    const injector = inject(Injector);
    // Stores the order, so that the shopper is told about it even if the page reloads first.
    inTab.setItem(UNTOLD_ORDER, JSON.stringify({ ...order, approved: [] }));
    await (await loadOrderEnd(injector)).showFoundOrder(order);
  }),
  provideAppInitializer(watchPendingOrders),
];

const loadOrderEnd = async (injector: Injector) =>
  injector.get((await fetchPart(() => import('./submission/order-end'))).OrderEnd);

/**
 * If `storage` has an entry for `note`, something was interrupted when the page closed. Calls `goOn` to continue it.
 */
function resumeIfNoted<Key extends string>(
  storage: Kept<Key>,
  note: Key,
  goOn: (injector: Injector) => Promise<unknown>,
): EnvironmentProviders {
  return provideAppInitializer(() => {
    if (!storage.getItem(note)) return;
    const injector = inject(Injector);
    void inject(Config)
      .waitForInit()
      .then(() => goOn(injector));
  });
}

/**
 * Finds out whether an order or update that got no response has succeeded. Looks for it at the start, and later
 * whenever there may be news, for example after a login.
 */
function watchPendingOrders(): void {
  const [config, events, injector] = [inject(Config), inject(Events), inject(Injector)];
  const globals = inject(UIRouterGlobals);
  const loadOrderAttempt = async () =>
    injector.get((await fetchPart(() => import('../payments/order-attempt'))).OrderAttempt);
  const settlePendingOrder = async (isAsked = false) => {
    if (!onDevice.getItem(PENDING_ORDER)) return;
    await config.waitForInit();
    const { AttemptOutcome } = await fetchPart(() => import('../payments/attempt-outcome'));
    await injector.get(AttemptOutcome).startSearching(isAsked);
  };
  const settleQuietly = () => void quietly(settlePendingOrder());
  settleQuietly();
  // The tab that finds the order shows its confirmation, so a hidden tab doesn't look for it until it becomes visible.
  const settleWhenVisible = () => {
    if (document.hidden) document.addEventListener('visibilitychange', settleWhenVisible, { once: true });
    else settleQuietly();
  };
  addEventListener('online', settleWhenVisible);
  events.on('login', settleQuietly);
  // Details without an owner expire soon. The shopper who logs in becomes their owner, and keeps them for a day.
  events.on('login', () => {
    const uid = injector.get(Session).getUserLoginData()?.uid;
    const given = getStoredDetails(uid);
    if (Object.keys(given).length) storeDetails(given, uid);
  });
  const showOrdered = async (orderId: number, cartId: number) => {
    // What the shopper has entered for this order must not go into the next one.
    removeStoredDetails();
    await quietly(settlePendingOrder());
    // `settlePendingOrder` may have opened the confirmation of an order already. If the checkout is still open, show
    // the order that its cart has become.
    if (globals.current.name?.startsWith(PROCESS)) await (await loadOrderAttempt()).showOrdered(orderId, cartId);
  };
  events.on('cart.ordered', ({ orderId, cartId }) => void quietly(showOrdered(orderId, cartId)));
  inject(TransitionService).onSuccess({}, transition => {
    // Look for a pending order when the shopper opens the cart or a checkout, but not between two steps of a checkout.
    const entered = transition.entering().map(({ name }) => name);
    const isEntered = CHECKOUTS.some(name => entered.includes(name)) || transition.to().name === 'app.cart';
    if (isEntered && !transition.dynamic()) quietly(settlePendingOrder(true));
  });
}
