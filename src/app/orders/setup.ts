import { EnvironmentProviders, Provider, inject, provideAppInitializer } from '@angular/core';
import { Config } from '../frame/config/config';
import { urlDialog } from '../frame/dialogs/url-dialogs';
import { unbuiltDialog } from '../frame/unbuilt/unbuilt';
import { Orders } from './orders';

/** What this subsystem fills and starts: hooks, dialogs by address, work at start. */
export const setup: (Provider | EnvironmentProviders)[] = [
  provideAppInitializer(() => {
    const orders = inject(Orders);
    void inject(Config)
      .waitForInit()
      .then(() => orders.watchEditOrderId());
  }),
  urlDialog({
    queryParams: ['updateOrderV2'],
    dataQueryParams: ['step', 'orderId', 'isCancelOnClose'],
    show: unbuiltDialog('Edit order'),
  }),
];
