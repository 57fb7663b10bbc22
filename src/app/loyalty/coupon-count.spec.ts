import { TestBed } from '@angular/core/testing';
import { createGuestSession } from '../../testing/account';
import { Navigation } from '../frame/navigation';
import { CouponCount } from './coupon-count';
import { ShopperCoupons } from './shopper-coupons';

afterEach(() => void vi.useRealTimers());

it.each(['already loaded', 'still loading'])('a login removes the previous shopper’s coupons (%s)', async when => {
  const { config, logIn, request, session } = createGuestSession();
  config['waitForInit'] = () => Promise.resolve();
  await logIn();
  let answer!: (coupons: unknown) => void;
  request.mockReturnValueOnce(new Promise(resolve => (answer = resolve))).mockResolvedValueOnce([]);
  TestBed.inject(CouponCount);
  const [coupons, navigation] = [TestBed.inject(ShopperCoupons), TestBed.inject(Navigation)];
  const come = () => {
    answer([{ id: 1, special: {}, remainingredemptions: 3 }]);
    return vi.advanceTimersByTimeAsync(0);
  };
  if (when === 'already loaded') {
    await come();
    expect(coupons.couponRedemptions).toEqual({ 1: 3 });
  }
  session.setUserLoginData();
  session.setUserLoginData({ uid: 6, token: 't6' }, true);
  await come();
  expect(navigation.numberOfCoupons).toBe(0);
  expect(coupons.couponRedemptions).toBeUndefined();
});
