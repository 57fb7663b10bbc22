import { EnvironmentProviders, Injector, Provider, inject, provideAppInitializer } from '@angular/core';
import { TransitionService } from '@uirouter/angular';
import { Config } from '../frame/config/config';
import { Events } from '../frame/events';
import { PENDING_ORDER, PENDING_PAYMENT } from '../frame/reload';
import { dropOldDetails } from './address/given-details';
import { OrderDraft } from './order-draft';
import { CHECKOUT } from './step-order';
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

/** An order whose answer was lost is looked for at the start, with the network, and on the way to the cart. */
function lookForOrders(): void {
  const [config, events, injector] = [inject(Config), inject(Events), inject(Injector)];
  const look = async (isAsked = false) => {
    if (!localStorage.getItem(PENDING_ORDER)) return;
    await config.waitForInit();
    const { OrderLookup } = await import('./submission/order-lookup');
    await injector.get(OrderLookup).look(isAsked);
  };
  const quietly = () => void look().catch(() => undefined);
  quietly();
  addEventListener('online', quietly);
  events.on('login', quietly);
  inject(TransitionService).onSuccess({}, transition => {
    const [from = '', to = ''] = [transition.from().name, transition.to().name];
    const isEntered = to === 'app.cart' || (to.startsWith(CHECKOUT) && !from.startsWith(CHECKOUT));
    if (isEntered && !transition.dynamic()) void look(true).catch(() => undefined);
  });
}
