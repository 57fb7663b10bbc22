import { EnvironmentProviders, Injector, Provider, inject, provideAppInitializer } from '@angular/core';
import { Config } from '../frame/config/config';
import { PENDING_PAYMENT } from '../frame/reload';
import { dropOldDetails } from './address/given-details';

/** What this subsystem fills and starts: hooks, dialogs by address, work at start. */
export const setup: (Provider | EnvironmentProviders)[] = [
  provideAppInitializer(dropOldDetails),
  provideAppInitializer(() => {
    if (!localStorage.getItem(PENDING_PAYMENT)) return;
    const injector = inject(Injector);
    void inject(Config)
      .waitForInit()
      .then(() => import('./external-checkout/external-checkout'))
      .then(({ ExternalCheckout }) => injector.get(ExternalCheckout).init());
  }),
];
