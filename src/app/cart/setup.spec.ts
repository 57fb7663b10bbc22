import { TestBed } from '@angular/core/testing';
import { product } from '../../testing/cart';
import { Session } from '../account/session';
import { Orders } from '../orders/orders';
import { Cart } from './cart';
import { findOrderOfCart } from './setup';

it.each([
  ['the order that was placed with the cart', null, { orderId: 5, quantities: { '20': 3 } }],
  [
    'the order that is being edited in the cart, even if there is a newer order',
    4,
    { orderId: 4, quantities: { '10': 5 } },
  ],
])('findOrderOfCart returns %s', async (_name, editOrderId, expected) => {
  const order = (id: number, cartId: number, productId: number, quantity: number) => {
    return { id, cartId, lines: [{ product: product(productId), quantity }] };
  };
  const latest = [order(5, 7, 2, 3), order(4, 6, 1, 5)];
  for (const [provide, useValue] of [
    [Cart, { editOrderId }],
    [Orders, { getRecentOrders: async () => latest }],
    [Session, { getUserLoginData: () => ({ uid: 501 }) }],
  ] as const) {
    TestBed.overrideProvider(provide, { useValue });
  }
  expect(await TestBed.runInInjectionContext(() => findOrderOfCart(7))).toEqual(expected);
});
