import { TestBed } from '@angular/core/testing';
import { product } from '../../testing/cart';
import { Session } from '../account/session';
import { Orders } from '../orders/orders';
import { Cart } from './cart';
import { findOrderOfCart } from './setup';

it.each([
  ['the order that was placed with it', null, { orderId: 5, quantities: { '20': 3 } }],
  [
    'the order being edited in it, even if another device has placed a new one',
    4,
    { orderId: 4, quantities: { '10': 5 } },
  ],
])('if the server no longer has the cart, finds %s', async (_name, editOrderId, expected) => {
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
