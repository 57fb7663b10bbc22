import { Ng2StateDeclaration } from '@uirouter/angular';
import { PAGE_ACCESS } from '../frame/routing/page-access';
import { screen } from '../frame/routing/screen';

const { ALLOW, LOGGED_IN } = PAGE_ACCESS;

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
    data: { stateAccess: ALLOW, bodyClass: 'shipmentTracking', metaTags: { title: 'Shipment tracking' } },
    load: () => import('./shipment-tracking/shipment-tracking').then(m => m.ShipmentTrackingCtrl),
  }),
];
