import { TestBed } from '@angular/core/testing';
import { product } from '../../testing/cart';
import { Session } from '../account/session';
import { Orders } from '../orders/orders';
import { Cart } from './cart';
import { findOrder } from './setup';

it.each([
  ['this cart', null, { '20': 3 }],
  ['what another device had put in place of the order in edit here', 4, { '10': 5 }],
])('an order was made of %s', async (_of, editOrderId, quantities) => {
  const order = (id: number, cartId: number, productId: number, quantity: number) => {
    return { id, cartId, lines: [{ product: product(productId), quantity }] };
  };
  const latest = [order(5, 7, 2, 3), order(4, 6, 1, 5)];
  for (const [provide, useValue] of [
    [Cart, { editOrderId }],
    [Orders, { getLatest: async () => latest }],
    [Session, { getUserLoginData: () => ({ uid: 501 }) }],
  ] as const) {
    TestBed.overrideProvider(provide, { useValue });
  }
  const found = await TestBed.runInInjectionContext(() => findOrder(7));
  expect(found).toEqual({ orderId: 5, quantities });
});
