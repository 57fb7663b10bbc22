import { APP_BASE_HREF, PlatformLocation } from '@angular/common';
import { ApplicationConfig, Injector, inject, provideAppInitializer, provideZoneChangeDetection } from '@angular/core';
import { UIRouter, provideUIRouter } from '@uirouter/angular';
import * as account from './account/setup';
import { states as accountStates } from './account/states';
import * as areas from './areas/setup';
import * as cart from './cart/setup';
import { states as cartStates } from './cart/states';
import * as catalog from './catalog/setup';
import { states as catalogStates } from './catalog/states';
import * as checkout from './checkout/setup';
import { states as checkoutStates } from './checkout/states';
import * as start from './start/setup';
import { root } from './start/states';
import { Address, useHash } from './frame/routing/address';
import { configureRouter } from './frame/routing/router';
import { states as retailerStates } from './retailer/states';
import * as loyalty from './loyalty/setup';
import { states as loyaltyStates } from './loyalty/states';
import * as orders from './orders/setup';
import { states as ordersStates } from './orders/states';

const states = [
  root,
  retailerStates,
  cartStates,
  catalogStates,
  accountStates,
  checkoutStates,
  ordersStates,
  loyaltyStates,
].flat();

export const appConfig: ApplicationConfig = {
  providers: [
    provideZoneChangeDetection({ eventCoalescing: true, runCoalescing: true }),
    provideUIRouter({
      deferIntercept: true,
      useHash,
      config: (router: UIRouter, injector: Injector) => configureRouter(router, injector, states),
    }),
    { provide: PlatformLocation, useExisting: Address },
    { provide: APP_BASE_HREF, useValue: useHash ? '' : '/' },
    [areas, start, cart, catalog, account, checkout, orders, loyalty].map(each => each.setup),
    provideAppInitializer(() => {
      const { urlService } = inject(UIRouter);
      urlService.listen();
      urlService.sync();
    }),
  ],
};
