import { Injector, inject, runInInjectionContext } from '@angular/core';
import { Ng2StateDeclaration, UIRouterGlobals } from '@uirouter/angular';
import { User } from '../account/user';
import { loadWithRetries } from '../frame/later';
import { quietly } from '../frame/quietly';
import { PAGE_ACCESS } from '../frame/routing/page-access';
import { Screen, screen } from '../frame/routing/screen';
import { prepareCheckoutOrRedirect } from './may-start-checkout';
import { states as updateStates } from './update/states';

const { LOGGED_IN, USER_VERIFIED } = PAGE_ACCESS;

const step = (name: string, url: string, load: Screen['load'], params?: Screen['params']) =>
  screen({ name: `app.cart.checkout.process.${name}`, url, params, view: 'checkoutProcess', load });

export const states: Ng2StateDeclaration[] = [
  screen({
    name: 'app.cart.checkout',
    url: '/checkout',
    view: 'checkout',
    data: { stateAccess: USER_VERIFIED, bodyClass: 'checkout', metaTags: { title: 'Checkout' } },
    resolve: {
      validateLoyaltyExpirationDate: async () => {
        const injector = inject(Injector);
        const { MembershipExpiry } = await loadWithRetries(() => import('../loyalty/membership-expiry'));
        return injector.get(MembershipExpiry).validateLoyaltyExpirationDate();
      },
    },
    load: () => import('./checkout').then(m => m.CheckoutCtrl),
  }),
  screen({
    name: 'app.cart.checkout.before',
    url: '/before',
    view: 'checkoutView',
    data: { validation: prepareCheckoutOrRedirect },
    load: () => import('./before/before').then(m => m.CheckoutBeforeCtrl),
  }),
  screen({
    name: 'app.cart.checkout.finish',
    url: '/finish/{order:int}?isCreditCardLoyalty',
    view: 'checkoutView',
    // A login is enough here. `USER_VERIFIED` would ask shoppers to join an obligatory club, even if they have just
    // ordered the membership and have yet to get their card.
    data: { stateAccess: LOGGED_IN },
    load: () => import('./finish/finish').then(m => m.CheckoutFinishCtrl),
  }),
  screen({
    name: 'app.cart.checkout.process',
    url: '/{method:delivery|pickup|pickAndGo}',
    view: 'checkoutView',
    data: { validation: prepareCheckoutOrRedirect },
    resolve: {
      resetUserData: () => {
        const user = inject(User);
        // At the first screen after a page load, the account has just been loaded, so it isn't loaded again.
        const isFresh = !inject(UIRouterGlobals).current.name && !!user.settings.id;
        return quietly(user.getUserSettings(!isFresh));
      },
      branchArea: async ({ method }) => {
        const injector = inject(Injector);
        const { resetOldDraftAndLoadArea } = await loadWithRetries(() => import('./process/first-branch-area'));
        return runInInjectionContext(injector, () => resetOldDraftAndLoadArea(method));
      },
    },
    load: () => import('./process/process').then(m => m.CheckoutProcessCtrl),
  }),
  step('address', '/address?addressDetails', () => import('./address/address').then(m => m.CheckoutAddressCtrl), {
    addressDetails: { dynamic: true },
  }),
  step('map', '/map?from&defaultLocation', () => import('./map/map').then(m => m.CheckoutMapCtrl)),
  step('times', '/times', () => import('./times/times').then(m => m.CheckoutTimesCtrl)),
  step('payment', '/payment', () => import('./payment-step/payment-step').then(m => m.CheckoutPaymentCtrl)),
  step('summary', '/summary', () => import('./summary/summary').then(m => m.CheckoutSummaryCtrl)),
  screen({
    // Don't correct the misspelling: retailers can configure links in the bottom bar, and these use the names of
    // screens.
    name: 'app.pickAngGo',
    url: '/pick-and-go',
    data: { stateAccess: LOGGED_IN, bodyClass: 'pick-and-go', metaTags: { title: 'Pick & Go' } },
    load: () => import('./pick-and-go/pick-and-go').then(m => m.PickAndGoCtrl),
  }),
  screen({
    name: 'app.bitCompleteExternalCheckout',
    url: '/_bit-completed-checkout?{externalPaymentKey}',
    data: { bodyClass: 'external-checkout-finish' },
    load: () =>
      import('./complete-external-checkout-process/complete-external-checkout-process').then(
        m => m.BitCompleteExternalCheckoutCtrl,
      ),
  }),
  screen({
    name: 'app.externalCheckoutFinish',
    url: '/external-checkout-finish?externalPaymentKey',
    data: { bodyClass: 'external-checkout-finish' },
    load: () => import('./external-checkout-finish/external-checkout-finish').then(m => m.ExternalCheckoutFinishCtrl),
  }),
  ...updateStates,
];
