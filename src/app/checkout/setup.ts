import { EnvironmentProviders, Injector, Provider, inject, provideAppInitializer } from '@angular/core';
import { StateDeclaration, TransitionService, UIRouterGlobals } from '@uirouter/angular';
import { Config } from '../frame/config/config';
import { Events } from '../frame/events';
import { PENDING_ORDER, PENDING_PAYMENT } from '../frame/reload';
import { dropOldDetails } from './address/given-details';
import { OrderDraft } from './order-draft';
import { PROCESS } from './step-order';
import { LatestOrder } from './submission/latest-order';

/** What this subsystem fills and starts: hooks, dialogs by address, work at start. */
export const setup: (Provider | EnvironmentProviders)[] = [
  provideAppInitializer(dropOldDetails),
  provideAppInitializer(() => {
    const [draft, latest] = [inject(OrderDraft), inject(LatestOrder)];
    inject(Events).on('logout', () => {
      draft.begin();
      latest.forget();
    });
  }),
  provideAppInitializer(() => {
    if (!localStorage.getItem(PENDING_PAYMENT)) return;
    const injector = inject(Injector);
    void inject(Config)
      .waitForInit()
      .then(() => import('./external-checkout/external-checkout'))
      .then(({ ExternalCheckout }) => injector.get(ExternalCheckout).init());
  }),
  provideAppInitializer(lookForOrders),
];

/** An order, or its change, whose answer was lost is looked for at the start, with the network, and on the way to the cart. */
function lookForOrders(): void {
  const [config, events, injector] = [inject(Config), inject(Events), inject(Injector)];
  const globals = inject(UIRouterGlobals);
  const lookup = async () => injector.get((await import('./submission/order-lookup')).OrderLookup);
  const look = async (isAsked = false) => {
    if (!localStorage.getItem(PENDING_ORDER)) return;
    await config.waitForInit();
    await (await lookup()).look(isAsked);
  };
  const quietly = () => void look().catch(() => undefined);
  quietly();
  addEventListener('online', quietly);
  events.on('login', quietly);
  const showOrdered = async (orderId: number, cartId: number) => {
    await look().catch(() => undefined);
    // What is remembered may have been another order.
    if (globals.current.name?.startsWith(PROCESS)) await (await lookup()).show(orderId, cartId);
  };
  events.on('cart.ordered', ({ orderId, cartId }) => void showOrdered(orderId, cartId).catch(() => undefined));
  inject(TransitionService).onSuccess({}, transition => {
    // Also the one of an order that has changed.
    const isCheckout = ({ data }: StateDeclaration) => data?.bodyClass === 'checkout';
    const [from, to] = [transition.from(), transition.to()];
    const isEntered = to.name === 'app.cart' || (isCheckout(to) && !isCheckout(from));
    if (isEntered && !transition.dynamic()) void look(true).catch(() => undefined);
  });
}
