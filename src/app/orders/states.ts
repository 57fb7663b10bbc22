import { Ng2StateDeclaration } from '@uirouter/angular';
import { PAGE_ACCESS } from '../frame/routing/page-access';
import { Screen, screen } from '../frame/routing/screen';
import { unbuilt } from '../frame/unbuilt/unbuilt';
import { UPDATE_ORDER_PAYMENT_TYPE } from './enums';

const { ALLOW, LOGGED_IN, USER_VERIFIED } = PAGE_ACCESS;
const checkout = { bodyClass: 'checkout', metaTags: { title: 'Checkout' } };

const step = (name: string, url: string, title?: string, load: Screen['load'] = unbuilt) =>
  screen({ name, url, view: 'updateOrder', data: title ? { metaTags: { title } } : {}, load });

const finish = () => import('./update-finish/update-finish').then(m => m.UpdateOrderFinishCtrl);
const { EDIT_ORDER_UPDATE, USER_CONFIRMATION_UPDATE } = UPDATE_ORDER_PAYMENT_TYPE;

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
    resolve: { updateType: () => ({ type: EDIT_ORDER_UPDATE }) },
    load: unbuilt,
  }),
  step('app.cart.order-update.payment', '/payment'),
  step('app.cart.order-update.summary', '/summary'),
  step('app.cart.order-update.finish', '/finish/{order:int}?{totalAmount}&{isPickAndGo}', undefined, finish),
  step('app.cart.order-update.ebt-payment', '/ebt-payment'),
  step('app.cart.order-update.ebt-summary', '/ebt-summary', 'Summary Details'),
  step('app.cart.order-update.ebt-finish', '/ebt-finish', 'Payment Finish Details'),
  screen({ name: 'app.user-confirmation', abstract: true, url: '/user-confirmation', data: checkout, load: unbuilt }),
  screen({
    name: 'app.user-confirmation.update',
    url: '/update/:order?{userConfirmationToken}',
    view: 'checkout',
    resolve: { updateType: () => ({ type: USER_CONFIRMATION_UPDATE }) },
    load: unbuilt,
  }),
  step('app.user-confirmation.update.payment', '/payment'),
  step('app.user-confirmation.update.summary', '/summary'),
  step('app.user-confirmation.update.finish', '/finish?{totalAmount}&{isPickAndGo:bool}', undefined, finish),
];
