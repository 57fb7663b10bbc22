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
  ['the special for club members if there is one', [special(1, 6), special(2, 8, { loyaltyClubsIds: [3] })], false, 2],
  ['the special whose type has the lowest number', [special(1, 4), special(2, 2), special(3, 2)], false, 2],
  ['no coupon', [special(1, 1, { isCoupon: true })], false, undefined],
  ['a coupon if the retailer shows coupons among specials', [special(1, 1, { isCoupon: true })], true, 1],
])('a product’s badge shows %s', (_title, specials, withCoupons, id) => {
  expect(chooseSpecial(specials, withCoupons)?.id).toBe(id);
});

it.each<[string, object, object | undefined, string, string?]>([
  [
    'such as “3 for $10” shows the quantity 3',
    { type: BUY_X_IN_Y_PROMOTION, firstPurchaseTotal: 3 },
    undefined,
    'buy-x-sale',
    '3',
  ],
  [
    'such as “3 kg for $10” shows the quantity 3Kg',
    { type: BUY_X_IN_Y_PROMOTION, firstPurchaseTotal: 3 },
    kilo,
    'buy-x-sale',
    '3Kg',
  ],
  [
    'such as “1 kg for $10” shows no quantity',
    { type: BUY_X_IN_Y_PROMOTION, firstPurchaseTotal: 1 },
    kilo,
    'fixed-sale',
  ],
  [
    'such as “buy 2, get a free gift” shows the quantity 2',
    { type: BUY_X_GET_Y_IN_PROMOTION, firstPurchaseTotal: 2, firstGift: { total: 0 } },
    undefined,
    'over-amount-sale',
    '2',
  ],
  [
    'such as “get a gift for $5” shows no quantity',
    { type: BUY_X_GET_Y_IN_PROMOTION, firstGift: { total: 5 } },
    undefined,
    'fixed-sale',
  ],
  [
    'with a discount on the total shows the icon for discounts',
    { type: DISCOUNT_TOTAL_PROMOTION },
    undefined,
    'discount-sale',
  ],
  ['of an unknown type shows the usual icon', {}, undefined, 'fixed-sale'],
])('the badge of a special %s', (_title, firstLevel, product, kind, purchaseTotal) => {
  const icon = saleIconKind({ id: 1, firstLevel }, false, product as never);
  expect([icon.class, icon.purchaseTotal]).toEqual([kind, purchaseTotal]);
});

it.each([
  ['no reminder if the cart contains none of the special’s products', undefined, undefined],
  ['a reminder if the cart contains some of the special’s products', {}, 'special_reminder_bubble_title'],
  ['no reminder if the cart contains all that the special requires', { awarded: true }, undefined],
  ['a reminder to choose a gift', { awarded: true, showProductsFrom: 'gifts' }, 'special_reminder_button_title'],
])('a special’s badge shows %s', (_title, reminder, text) => {
  expect(reminderTextKey({ id: 1, hasOneProduct: true }, reminder)).toBe(text);
});
