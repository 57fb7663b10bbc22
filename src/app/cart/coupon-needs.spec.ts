import { missingForCoupon } from './coupon-needs';

it.each([
  [1, 1, 'Add 1 more product', 'Add 1 more to use the coupon'],
  [1, 2, 'Add 2 more products', 'Add 2 more to use the coupon'],
  [1, 0.01, '', ''],
  [3, 0.01, 'Add 0.01  more', 'Add 0.01  more to use the coupon'],
  [undefined, 2, '', ''],
  [1, 0, '', ''],
])('says what to add for a coupon, if anything (type %s, %s missing)', (purchaseType, remaining, cart, details) => {
  const reminder = { purchaseType, remaining };
  expect([missingForCoupon(reminder, 'cart'), missingForCoupon(reminder, 'details')]).toEqual([cart, details]);
});
