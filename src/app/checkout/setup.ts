import { EnvironmentProviders, Injector, Provider, inject, provideAppInitializer } from '@angular/core';
import { Config } from '../frame/config/config';
import { Events } from '../frame/events';
import { PENDING_PAYMENT } from '../frame/reload';
import { dropOldDetails } from './address/given-details';
import { OrderDraft } from './order-draft';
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
];
