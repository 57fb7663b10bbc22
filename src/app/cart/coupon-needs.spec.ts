import { missingForCoupon } from './coupon-needs';

it.each([
  ['one product', 1, 1, 'Add 1 more product', 'Add 1 more to use the coupon'],
  ['two products', 1, 2, 'Add 2 more products', 'Add 2 more to use the coupon'],
  ['no text for 0.01 of a piece', 1, 0.01, '', ''],
  ['0.01 kg', 3, 0.01, 'Add 0.01  more', 'Add 0.01  more to use the coupon'],
  ['no text for an unknown unit', undefined, 2, '', ''],
  ['no text if nothing is missing', 1, 0, '', ''],
])('says how much more the shopper has to add to use a coupon (%s)', (_, purchaseType, remaining, cart, details) => {
  const reminder = { purchaseType, remaining };
  expect([missingForCoupon(reminder, 'cart'), missingForCoupon(reminder, 'details')]).toEqual([cart, details]);
});
