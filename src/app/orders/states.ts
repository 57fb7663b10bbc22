import { inject } from '@angular/core';
import { Ng2StateDeclaration } from '@uirouter/angular';
import { Api } from '../frame/api/api';
import { PAGE_ACCESS } from '../frame/routing/page-access';
import { Screen, screen } from '../frame/routing/screen';
import { UPDATE_ORDER_PAYMENT_TYPE, UpdateType } from './enums';
import type { Order } from './types';

const { ALLOW, LOGGED_IN, USER_VERIFIED } = PAGE_ACCESS;
const checkout = { bodyClass: 'checkout', metaTags: { title: 'Checkout' } };

const step = (name: string, url: string, load: Screen['load'], title?: string) =>
  screen({ name, url, view: 'updateOrder', data: title ? { metaTags: { title } } : {}, load });

const frame = () => import('../checkout/update/update').then(m => m.UpdateOrderCtrl);
const payment = () => import('../checkout/update/update-payment/update-payment').then(m => m.UpdateOrderPaymentCtrl);
const summary = () => import('../checkout/update/summary/summary').then(m => m.UpdateOrderSummaryCtrl);
const finish = () => import('../checkout/update/finish/finish').then(m => m.UpdateOrderFinishCtrl);

/** The shopper has changed the order in the cart. */
const edit: UpdateType = {
  type: UPDATE_ORDER_PAYMENT_TYPE.EDIT_ORDER_UPDATE,
  exitState: 'app.cart',
  stateBase: 'app.cart.order-update',
};
/** The shopper has approved what the store changed when it collected the order. */
const confirmation: UpdateType = {
  type: UPDATE_ORDER_PAYMENT_TYPE.USER_CONFIRMATION_UPDATE,
  exitState: 'app.home',
  stateBase: 'app.user-confirmation.update',
};

export const states: Ng2StateDeclaration[] = [
  screen({
    name: 'app.ordersHistory',
    url: '/orders-history',
    data: { stateAccess: LOGGED_IN, bodyClass: 'orders-history', metaTags: { title: 'Orders history' } },
    load: () => import('./history/orders-history/orders-history').then(m => m.OrdersHistoryCtrl),
  }),
  screen({
    name: 'app.ordersHistory.order',
    url: '/{oid:int}',
    data: { stateAccess: LOGGED_IN, bodyClass: 'single-order-history', metaTags: { title: 'Order' } },
    load: () => import('./history/single-order-history/single-order-history').then(m => m.SingleOrderHistoryCtrl),
  }),
  screen({
    name: 'app.singleOrder',
    url: '/orders/{oid:int}',
    data: { stateAccess: LOGGED_IN, bodyClass: 'single-order', metaTags: { title: 'Order' } },
    load: () => import('./history/single-order/single-order').then(m => m.SingleOrderItemCtrl),
  }),
  screen({
    name: 'app.shipment-tracking',
    url: '/shipment-tracking',
    data: { stateAccess: ALLOW, bodyClass: 'shipmentTracking', metaTags: { title: 'Shipment Tracking' } },
    load: () => import('./shipment-tracking/shipment-tracking').then(m => m.ShipmentTrackingCtrl),
  }),
  screen({
    name: 'app.cart.order-update',
    url: '/order-update',
    view: 'checkout',
    data: { ...checkout, stateAccess: USER_VERIFIED },
    resolve: { updateType: () => edit },
    load: frame,
  }),
  step('app.cart.order-update.payment', '/payment', payment),
  step('app.cart.order-update.summary', '/summary', summary),
  step('app.cart.order-update.finish', '/finish/{order:int}?{totalAmount}&{isPickAndGo:bool}', finish),
  step('app.cart.order-update.ebt-payment', '/ebt-payment', () =>
    import('../checkout/update/ebt-payment/ebt-payment').then(m => m.EBTPaymentCtrl),
  ),
  step(
    'app.cart.order-update.ebt-summary',
    '/ebt-summary',
    () => import('../checkout/update/ebt-summary/ebt-summary').then(m => m.EBTSummaryCtrl),
    'Summary Details',
  ),
  step(
    'app.cart.order-update.ebt-finish',
    '/ebt-finish',
    () => import('../checkout/update/ebt-finish/ebt-finish').then(m => m.EBTFinishPaymentCtrl),
    'Payment Finish Details',
  ),
  screen({
    name: 'app.user-confirmation',
    abstract: true,
    url: '/user-confirmation',
    data: checkout,
    load: () => import('../checkout/update/user-confirmation').then(m => m.UserConfirmation),
  }),
  screen({
    name: 'app.user-confirmation.update',
    url: '/update/:order?{userConfirmationToken}',
    view: 'checkout',
    resolve: {
      updateType: () => confirmation,
      confirmedOrder: ({ order, userConfirmationToken }) =>
        inject(Api)
          .request<Order>({ url: `/v2/retailers/:rid/orders/${Number(order)}`, params: { userConfirmationToken } })
          .catch(() => undefined),
    },
    load: frame,
  }),
  step('app.user-confirmation.update.payment', '/payment', payment),
  step('app.user-confirmation.update.summary', '/summary', summary),
  step('app.user-confirmation.update.finish', '/finish?{totalAmount}&{isPickAndGo:bool}', finish),
];
