import { Ng2StateDeclaration } from '@uirouter/angular';
import { PAGE_ACCESS } from '../../frame/routing/page-access';
import { Screen, screen } from '../../frame/routing/screen';
import { UPDATE_ORDER_PAYMENT_TYPE } from '../../orders/enums';
import type { UpdateType } from '../types';

const checkout = { bodyClass: 'checkout', metaTags: { title: 'Checkout' } };

const step = (name: string, url: string, load: Screen['load'], data: Screen['data'] = {}) =>
  screen({ name, url, view: 'updateOrder', data, load });

/**
 * The access to the screens that confirm the update of an edited order: only a login is required. The steps before them
 * also require a verified account.
 */
const thanks = { stateAccess: PAGE_ACCESS.LOGGED_IN };

const frame = () => import('./update').then(m => m.UpdateOrderCtrl);
const payment = () => import('./update-payment/update-payment').then(m => m.UpdateOrderPaymentCtrl);
const summary = () => import('./summary/summary').then(m => m.UpdateOrderSummaryCtrl);
const finish = () => import('./finish/finish').then(m => m.UpdateOrderFinishCtrl);

/** The shopper has edited the order in the cart. */
export const edit: UpdateType = {
  type: UPDATE_ORDER_PAYMENT_TYPE.EDIT_ORDER_UPDATE,
  exitState: 'app.cart',
  stateBase: 'app.cart.order-update',
};
/** The store has changed the order while packing it, and the shopper has approved that. */
export const confirmation: UpdateType = {
  type: UPDATE_ORDER_PAYMENT_TYPE.USER_CONFIRMATION_UPDATE,
  exitState: 'app.home',
  stateBase: 'app.user-confirmation.update',
};

/** The screens on which the update of an order is paid. */
export const states: Ng2StateDeclaration[] = [
  screen({
    name: 'app.cart.order-update',
    url: '/order-update',
    view: 'checkout',
    data: { ...checkout, stateAccess: PAGE_ACCESS.USER_VERIFIED },
    resolve: { updateType: () => edit },
    load: frame,
  }),
  step('app.cart.order-update.payment', '/payment', payment),
  step('app.cart.order-update.summary', '/summary', summary),
  step('app.cart.order-update.finish', '/finish/{order:int}?{totalAmount}&{isPickAndGo:bool}', finish, thanks),
  step('app.cart.order-update.ebt-payment', '/ebt-payment', () =>
    import('./ebt-payment/ebt-payment').then(m => m.EBTPaymentCtrl),
  ),
  step(
    'app.cart.order-update.ebt-summary',
    '/ebt-summary',
    () => import('./ebt-summary/ebt-summary').then(m => m.EBTSummaryCtrl),
    { metaTags: { title: 'Summary details' } },
  ),
  step(
    'app.cart.order-update.ebt-finish',
    '/ebt-finish',
    () => import('./ebt-finish/ebt-finish').then(m => m.EBTFinishPaymentCtrl),
    { ...thanks, metaTags: { title: 'Payment finish details' } },
  ),
  screen({
    name: 'app.user-confirmation',
    abstract: true,
    url: '/user-confirmation',
    data: checkout,
    load: () => import('./user-confirmation').then(m => m.UserConfirmation),
  }),
  screen({
    name: 'app.user-confirmation.update',
    url: '/update/:order?{userConfirmationToken}',
    view: 'checkout',
    resolve: { updateType: () => confirmation },
    load: frame,
  }),
  step('app.user-confirmation.update.payment', '/payment', payment),
  step('app.user-confirmation.update.summary', '/summary', summary),
  step('app.user-confirmation.update.finish', '/finish?{totalAmount}&{isPickAndGo:bool}', finish),
];
