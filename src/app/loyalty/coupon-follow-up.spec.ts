import { TestBed } from '@angular/core/testing';
import { Cart } from '../cart/cart';
import { CART_LINE_TYPES } from '../cart/enums';
import { CouponDetailsDialog } from '../catalog/specials/coupon-details-dialog';
import { Destination } from '../frame/routing/destination';
import { OrderEdit } from '../orders/edit/order-edit';
import { CouponFollowUp } from './coupon-follow-up';

it.each([
  ['opens the details of a new coupon whose products are missing', null, 1],
  ['opens the details of a new coupon while an order is being edited', { lines: [{ product: { id: 8 } }, {}] }, 1],
  ['doesn’t open the details of a coupon that the edited order contains', { lines: [{ product: { id: 7 } }] }, 0],
])('%s', async (_, order, opened) => {
  const product = { id: 7, branch: { specials: [{ id: 3 }] } };
  const lines = { '7': { type: CART_LINE_TYPES.COUPON, product } };
  const specialReminders = { onCoupons: { 3: { showProductsFrom: 'purchases', awarded: false } } };
  const showForProduct = vi.fn();
  TestBed.configureTestingModule({
    providers: [
      { provide: Cart, useValue: { lines, specialReminders } },
      { provide: CouponDetailsDialog, useValue: { showForProduct } },
      { provide: Destination, useValue: { isAtOrGoingTo: () => false } },
      { provide: OrderEdit, useValue: { order } },
    ],
  });
  await TestBed.inject(CouponFollowUp).showIncompleteCoupons(['7']);
  expect(showForProduct).toHaveBeenCalledTimes(opened);
});
