import { EnvironmentProviders, Injector, Provider, inject, provideAppInitializer } from '@angular/core';
import { TransitionService, UIRouterGlobals } from '@uirouter/angular';
import { Config } from '../frame/config/config';
import { Events } from '../frame/events';
import { fetchPart } from '../frame/fetch-part';
import { fill } from '../frame/hook';
import { type Kept, inTab, onDevice } from '../frame/kept';
import { quietly } from '../frame/quietly';
import { PENDING_ORDER, PENDING_PAYMENT, UNTOLD_ORDER } from '../frame/reload';
import { SHOW_FOUND } from '../payments/show-found';
import { dropDetails } from './address/given-details';
import { OrderDraft } from './order-draft';
import { CHECKOUT, PROCESS } from './step-order';
import { LatestOrder } from './submission/latest-order';
import { confirmation, edit } from './update/states';

/** Of an order, and of the change of one. */
const CHECKOUTS = [CHECKOUT, edit.stateBase, confirmation.stateBase];

/** What this subsystem fills and starts: hooks, dialogs by address, work at start. */
export const setup: (Provider | EnvironmentProviders)[] = [
  provideAppInitializer(() => {
    const [draft, latest] = [inject(OrderDraft), inject(LatestOrder)];
    inject(Events).on('logout', () => {
      draft.begin();
      latest.forget();
    });
  }),
  takeUp(onDevice, PENDING_PAYMENT, async injector =>
    injector.get((await fetchPart(() => import('./external-checkout/external-checkout'))).ExternalCheckout).init(),
  ),
  takeUp(inTab, UNTOLD_ORDER, async injector => (await orderEnd(injector)).showUntold()),
  fill(SHOW_FOUND, async order => {
    const injector = inject(Injector);
    // The device doesn't look for it any more. Who loads the page anew before it shows still hears of it.
    inTab.setItem(UNTOLD_ORDER, JSON.stringify({ ...order, approved: [] }));
    await (await orderEnd(injector)).showFound(order);
  }),
  provideAppInitializer(lookForOrders),
];

const orderEnd = async (injector: Injector) =>
  injector.get((await fetchPart(() => import('./submission/order-end'))).OrderEnd);

/** Goes on with what the page before this one has noted as unfinished. */
function takeUp<Key extends string>(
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

/** An order, or its change, whose answer was lost is looked for at the start, with the network, and on the way to the cart. */
function lookForOrders(): void {
  const [config, events, injector] = [inject(Config), inject(Events), inject(Injector)];
  const globals = inject(UIRouterGlobals);
  const attempt = async () => injector.get((await fetchPart(() => import('../payments/order-attempt'))).OrderAttempt);
  const look = async (isAsked = false) => {
    if (!onDevice.getItem(PENDING_ORDER)) return;
    await config.waitForInit();
    const { AttemptOutcome } = await fetchPart(() => import('../payments/attempt-outcome'));
    await injector.get(AttemptOutcome).look(isAsked);
  };
  const lookNow = () => void quietly(look());
  lookNow();
  addEventListener('online', lookNow);
  events.on('login', lookNow);
  const showOrdered = async (orderId: number, cartId: number) => {
    // What was given for it isn't for the next one.
    dropDetails();
    await quietly(look());
    // What is remembered may have been another order.
    if (globals.current.name?.startsWith(PROCESS)) await (await attempt()).showOrdered(orderId, cartId);
  };
  events.on('cart.ordered', ({ orderId, cartId }) => void quietly(showOrdered(orderId, cartId)));
  inject(TransitionService).onSuccess({}, transition => {
    // From one step to another the checkout isn't entered anew.
    const entered = transition.entering().map(({ name }) => name);
    const isEntered = CHECKOUTS.some(name => entered.includes(name)) || transition.to().name === 'app.cart';
    if (isEntered && !transition.dynamic()) quietly(look(true));
  });
}
