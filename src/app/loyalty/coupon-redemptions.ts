import type { UserCoupon } from './types';
import type { Root } from '../frame/root';

/** Notes how often each of the shopper's coupons may still be used, for the cart; no coupons leave it as it was. */
export function setGlobalCouponRedemptions(root: Root, coupons: UserCoupon[]): void {
  if (!coupons.length) return;
  const several = coupons.filter(({ special, remainingredemptions = 0 }) => special && remainingredemptions > 1);
  root.couponRedemptions = Object.fromEntries(several.map(each => [each.id, each.remainingredemptions!]));
}
