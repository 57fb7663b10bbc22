import { PROMOTION_TYPES } from '../../../product/enums';
import type { Special } from '../../../product/special';
import { chooseSpecial, reminderTextKey, saleIconKind } from './kind';

const { BUY_X_GET_Y_IN_PROMOTION, BUY_X_IN_Y_PROMOTION, DISCOUNT_TOTAL_PROMOTION } = PROMOTION_TYPES;
const special = (id: number, type: number, more: Partial<Special> = {}): Special => ({
  id,
  firstLevel: { type },
  ...more,
});
const kilo = { id: 1, isWeighable: true, weight: 0.2, unitOfMeasure: { names: { 2: 'Kg' } } };

it.each<[string, Special[], boolean, number | undefined]>([
  ['a special for club members first', [special(1, 6), special(2, 8, { loyaltyClubsIds: [3] })], false, 2],
  ['the special with the lowest type', [special(1, 4), special(2, 2), special(3, 2)], false, 2],
  ['no coupon', [special(1, 1, { isCoupon: true })], false, undefined],
  ['a coupon if the retailer shows coupons among specials', [special(1, 1, { isCoupon: true })], true, 1],
])('chooses the special that a product’s badge shows: %s', (_title, specials, withCoupons, id) => {
  expect(chooseSpecial(specials, withCoupons)?.id).toBe(id);
});

it.each<[string, object, object | undefined, string, string?]>([
  ['3 pieces for a price', { type: BUY_X_IN_Y_PROMOTION, firstPurchaseTotal: 3 }, undefined, 'buy-x-sale', '3'],
  ['3 kg for a price', { type: BUY_X_IN_Y_PROMOTION, firstPurchaseTotal: 3 }, kilo, 'buy-x-sale', '3Kg'],
  ['1 kg for a price', { type: BUY_X_IN_Y_PROMOTION, firstPurchaseTotal: 1 }, kilo, 'fixed-sale'],
  [
    'a free gift for 2 pieces',
    { type: BUY_X_GET_Y_IN_PROMOTION, firstPurchaseTotal: 2, firstGift: { total: 0 } },
    undefined,
    'over-amount-sale',
    '2',
  ],
  ['a gift for a price', { type: BUY_X_GET_Y_IN_PROMOTION, firstGift: { total: 5 } }, undefined, 'fixed-sale'],
  ['a discount on the total', { type: DISCOUNT_TOTAL_PROMOTION }, undefined, 'discount-sale'],
  ['an unknown type', {}, undefined, 'fixed-sale'],
])('a badge shows the icon and quantity of a special: %s', (_title, firstLevel, product, kind, purchaseTotal) => {
  const icon = saleIconKind({ id: 1, firstLevel }, false, product as never);
  expect([icon.class, icon.purchaseTotal]).toEqual([kind, purchaseTotal]);
});

it.each([
  ['no reminder if the cart contains none of the special’s products', undefined, undefined],
  ['a reminder if the cart contains some of the special’s products', {}, 'special_reminder_bubble_title'],
  ['no reminder if the cart contains all that the special requires', { awarded: true }, undefined],
  ['a reminder to choose a gift', { awarded: true, showProductsFrom: 'gifts' }, 'special_reminder_button_title'],
])('whether a special’s badge shows a reminder depends on the cart: %s', (_title, reminder, text) => {
  expect(reminderTextKey({ id: 1, hasOneProduct: true }, reminder)).toBe(text);
});
