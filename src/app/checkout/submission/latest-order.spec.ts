import { TestBed } from '@angular/core/testing';
import { Cart } from '../../cart/cart';
import { LatestOrder } from './latest-order';
import type { OrderRequest } from './types';

/** Opens the app, or reloads it. */
function openShop(): LatestOrder {
  TestBed.resetTestingModule().configureTestingModule({ providers: [{ provide: Cart, useValue: {} }] });
  return TestBed.inject(LatestOrder);
}

beforeEach(() => localStorage.clear());

it('keeps the details of the latest order after a reload, but never stores its payment token', () => {
  const request = { cartId: 9, friendlyName: 'Rosa', payments: [{ methodId: 2, token: 'secret' }] };
  openShop().storeRequest(request as unknown as OrderRequest, 100);
  expect(JSON.stringify(localStorage)).not.toContain('secret');
  const latest = openShop();
  latest.addOrderId(6, 8);
  expect(latest.find(6)).toBeUndefined();
  latest.addOrderId(7, 9);
  expect(openShop().find(7)).toMatchObject({ friendlyName: 'Rosa' });
});
