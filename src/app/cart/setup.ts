import { EnvironmentProviders, Provider, inject, provideAppInitializer } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { Session } from '../account/session';
import { User } from '../account/user';
import { ChosenArea } from '../areas/chosen-area';
import { Config } from '../frame/config/config';
import { Retailer } from '../frame/config/retailer';
import { fill } from '../frame/hook';
import { later } from '../frame/later';
import { Orders } from '../orders/orders';
import { GET_LOCALS } from './cart-lines';
import { CartReactions } from './reactions';
import type { CartLocals } from './types';

/** What this subsystem fills and starts: hooks, dialogs by address, work at start. */
export const setup: (Provider | EnvironmentProviders)[] = [
  fill(GET_LOCALS, getLocals),
  provideAppInitializer(() => void inject(CartReactions)),
  // Its code is compiled before the shopper opens it.
  provideAppInitializer(() => later(() => import('./cart/cart'))),
];

async function getLocals(): Promise<CartLocals> {
  const [config, state, orders, user] = [inject(Config), inject(StateService), inject(Orders), inject(User)];
  const chosen = inject(ChosenArea);
  const login = inject(Session).getUserLoginData();
  const [retailer, settings] = await Promise.all([
    inject(Retailer).getRetailerSettings(),
    login ? user.getUserSettings().catch(() => undefined) : undefined,
  ]);
  const clubs = settings?.loyaltyClubs?.map(({ loyaltyClubId }) => loyaltyClubId) ?? [];
  const isInCheckout = !!state.includes('app.cart.checkout.process');
  const loadingElement = document.querySelector<HTMLElement>('.btn-cart .loading-wrapper');
  return {
    includeTaxInPrice: retailer.includeTaxInPrice,
    isRegularPriceWithTax: retailer.isRegularPriceWithTax,
    loyaltyClubIds: clubs.length ? clubs : null,
    // Whose record can't be read still has a cart.
    userId: settings?.id ?? login?.uid ?? null,
    apiOptions: { hideError: true, loadingElement: isInCheckout ? null : loadingElement },
    languageId: config.language.id,
    withDeliveryProduct: isInCheckout || !!orders.orderInEdit,
    deliveryItemsLimit: chosen.branch && chosen.getBranchArea()?.deliveryItemsLimit,
  };
}
