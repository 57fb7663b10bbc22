import { missingForCoupon } from './coupon-needs';

it.each([
  ['one product', 1, 1, 'Add 1 more product', 'Add 1 more to use the coupon'],
  ['two products', 1, 2, 'Add 2 more products', 'Add 2 more to use the coupon'],
  ['0.01 of a product sold by the piece: no text', 1, 0.01, '', ''],
  ['0.01 of a product sold by weight', 3, 0.01, 'Add 0.01  more', 'Add 0.01  more to use the coupon'],
  ['something unknown: no text', undefined, 2, '', ''],
  ['nothing: no text', 1, 0, '', ''],
])('says what the shopper still has to add to use a coupon (%s)', (_, purchaseType, remaining, cart, details) => {
  const reminder = { purchaseType, remaining };
  expect([missingForCoupon(reminder, 'cart'), missingForCoupon(reminder, 'details')]).toEqual([cart, details]);
});
