import { product } from '../../testing/cart';
import { CART_LINE_TYPES } from './enums';
import { priceLine } from './price';
import type { ProductBranch } from '../product/product';
import { updateLinesAndCalculateTotals } from './totals';
import type { CartLine, CartLocals, CartTotals, NewLine } from './types';

const { DELIVERY, COUPON, MARKETING, SERVICE_FEE } = CART_LINE_TYPES;
const noPass = { multiPassDiscount: 0, multiPassObligo: 0, multiPassNoDiscountDepartments: [] };

function total(lines: [ProductBranch, Partial<NewLine>?][], locals: Partial<CartLocals> = {}, multiPass = {}) {
  const all = lines.map(([branch, rest], id) => {
    const line = { product: product(id, branch), quantity: 1, type: 1, gifts: [], ...rest } as unknown as CartLine;
    priceLine(line, locals);
    return line;
  });
  const sum = () => updateLinesAndCalculateTotals(all, locals as CartLocals, { ...noPass, ...multiPass });
  const first = structuredClone(sum());
  expect(sum()).toEqual(first);
  return { total: first, lines: all };
}

/** `total()` calculates the totals twice, and checks that the results are equal. */
describe('the totals of a cart', () => {
  const gift = (more: object = {}) => ({ promotion: { id: 1 }, discount: 2, ...more });
  const cases: [string, Parameters<typeof total>, Partial<CartTotals>][] = [
    ['tax is included', [[[{ taxAmount: 0.17 }, { quantity: 2 }]]], { finalPriceWithTax: 23.4, tax: 3.4, lines: 1 }],
    [
      'a discount doesn’t reduce the tax if it is marked as untaxed',
      [[[{ taxAmount: 0.1 }, { totalGifts: 2, gifts: [gift({ isTaxable: false })] }]]],
      { finalPriceWithTax: 9, tax: 1, giftsWithoutTax: 2 },
    ],
    [
      'removed lines and coupons are counted separately',
      [[[{}], [{}, { quantity: 0, removed: true }], [{}, { type: COUPON }]]],
      { lines: 1, actualLines: 2, coupons: 1 },
    ],
    [
      'products that are out of stock are charged, but not in the price shown',
      [[[{}], [{}, { isProductOutOfStock: true }]]],
      { priceForView: 20, finalPriceForView: 10, finalPriceWithTax: 20, finalPriceWithoutTax: 20 },
    ],
    [
      'employee savings stop at their maximum',
      [[[{ regularPrice: 50 }]], {}, { multiPassDiscount: 10, multiPassObligo: 3 }],
      { multiPassGift: 3, finalPriceForView: 47, finalPriceWithTax: 47 },
    ],
    [
      'if some products have no employee savings, the total shows only the part of the maximum that is deducted',
      [
        [[{ regularPrice: 50 }], [{ regularPrice: 50 }, { type: COUPON }]],
        {},
        { multiPassDiscount: 10, multiPassObligo: 3 },
      ],
      { multiPassGift: 1.5, finalPriceForView: 98.5, finalPriceWithTax: 98.5 },
    ],
    [
      'employee savings reduce the price of products and their tax, but not that of the delivery',
      [
        [[{ taxAmount: 0.2 }], [{ taxAmount: 0.2 }, { type: DELIVERY }]],
        {},
        { multiPassDiscount: 10, multiPassObligo: 3 },
      ],
      { multiPassGift: 1, finalPriceForView: 9, finalPriceWithoutTax: 9, tax: 1.8, finalPriceWithTax: 10.8 },
    ],
    [
      'employee savings are rounded',
      [[[{ regularPrice: 14.25 }]], {}, { multiPassDiscount: 10, multiPassObligo: 3 }],
      { multiPassGift: 1.42, finalPriceForView: 12.83, finalPriceWithoutTax: 12.83, finalPriceWithTax: 12.83 },
    ],
    [
      'there are no employee savings if all products are out of stock',
      [[[{}, { isProductOutOfStock: true }]], {}, { multiPassDiscount: 50, multiPassObligo: 3 }],
      { multiPassGift: 0, finalPriceWithTax: 10 },
    ],
    [
      'products that are out of stock neither have employee savings nor count towards the maximum',
      [
        [[{}], [{ regularPrice: 90 }, { isProductOutOfStock: true }]],
        {},
        { multiPassDiscount: 10, multiPassObligo: 3 },
      ],
      { multiPassGift: 1, finalPriceForView: 9, finalPriceWithTax: 99 },
    ],
    [
      'employee savings never exceed the price of the products, even if the delivery costs much more',
      [
        [[{ regularPrice: 2 }], [{ regularPrice: 30 }, { type: DELIVERY }]],
        {},
        { multiPassDiscount: 10, multiPassObligo: 3 },
      ],
      { multiPassGift: 2, finalPriceForView: 0, finalPriceWithTax: 0 },
    ],
    [
      'employee savings stop at their maximum also if the retailer adds a markup',
      [[[{ regularPrice: 50, markupPercentage: 0.1 }]], {}, { multiPassDiscount: 10, multiPassObligo: 3 }],
      { multiPassGift: 3, finalPriceForView: 52, finalPriceWithTax: 52 },
    ],
    [
      'a deposit isn’t taxed',
      [[[{ taxAmount: 0.5, linkedProductPrice: 1 }, { quantity: 2 }]]],
      { finalPriceWithTax: 29, tax: 9 },
    ],
    [
      'a deposit isn’t taxed, but the retailer’s markup is',
      [[[{ taxAmount: 0.5, linkedProductPrice: 1, markupPercentage: 0.1 }, { quantity: 2 }]]],
      { finalPriceWithTax: 32, tax: 10 },
    ],
    [
      'the retailer’s markup isn’t tax, and a discount reduces it',
      [[[{ markupPercentage: 0.1 }, { totalGifts: 5 }]], { isRegularPriceWithTax: true }],
      { finalPriceWithTax: 5.5, finalPriceWithoutTax: 5.5, tax: 0 },
    ],
    [
      'the deposits of all pieces in a case aren’t taxed',
      [
        [[{ taxAmount: 0.5, linkedProductPrice: 1, case: { price: 50, items: 6 } }, { isCase: true }]],
        { includeTaxInPrice: true },
      ],
      { finalPriceWithTax: 72, finalPriceForView: 72, tax: 22 },
    ],
    [
      'a deposit isn’t taxed, even if the catalogue’s prices include tax',
      [[[{ taxAmount: 0.25, linkedProductPrice: 2 }]], { isRegularPriceWithTax: true, includeTaxInPrice: false }],
      { finalPriceWithTax: 10, tax: 1.6 },
    ],
    [
      'a deposit isn’t taxed, and an untaxed discount doesn’t reduce the tax',
      [
        [
          [
            { taxAmount: 0.1, linkedProductPrice: 1 },
            { totalGifts: 2, gifts: [gift({ isTaxable: false })] },
          ],
        ],
      ],
      { finalPriceWithTax: 8.9, tax: 0.9 },
    ],
    ['a marketing line costs nothing', [[[{}, { type: MARKETING }]]], { finalPriceWithTax: 0, tax: 0 }],
    [
      'products without promotions have a separate sum',
      [
        [
          [{}, { gifts: [gift()] }],
          [{}, { gifts: [gift({ isGlobal: true })] }],
        ],
      ],
      { priceWithoutPromotionProductsForView: 10 },
    ],
  ];
  it.each(cases)('%s', (_name, args, expected) => {
    const sums = total(...args).total;
    for (const [field, value] of Object.entries(expected)) {
      expect(sums[field as 'tax'], field).toBeCloseTo(value as number, 8);
    }
  });

  it('have separate sums for the delivery fee and the service fee', () => {
    const { total: sums, lines } = total([
      [{}],
      [{ regularPrice: 5 }, { type: DELIVERY }],
      [{ regularPrice: 3 }, { type: SERVICE_FEE }],
    ]);
    expect(sums.finalPriceWithTax).toBe(10);
    expect(sums.deliveryCost).toMatchObject({ finalPriceWithTax: 5, tax: 0 });
    expect(sums.serviceFee.finalPriceWithTax).toBe(3);
    expect(lines[1].finalPriceWithTax).toBe(0);
  });

  it('count a discount for the retailer’s employees as the discount of a loyalty club', () => {
    const promotion = { id: 1, localId: 'Colleague-7' };
    const { total: sums, lines } = total([[{}, { totalClubsGifts: 2, gifts: [{ promotion, discount: 2 }] }]]);
    expect(sums.colleagueForView).toBe(2);
    expect(sums.loyaltyClubs?.['Colleague-7'].clubGiftsWithTax).toBe(2);
    expect(lines[0].gifts[0].promotion.loyalty).toEqual(['Colleague-7']);
  });

  it('list the discount of a loyalty club, even if the product has another discount', () => {
    const ofClub = (id: number) => gift({ promotion: { id, loyalty: [id] } });
    const { loyaltyClubs } = total([
      [{}, { totalGifts: 2, totalClubsGifts: 2, gifts: [gift(), ofClub(7)] }],
      [{}, { totalGifts: 2, gifts: [ofClub(8)] }],
    ]).total;
    expect(loyaltyClubs).toEqual({ 7: expect.objectContaining({ clubGiftsWithTax: 2 }) });
  });

  it('say which types of product tags all products in the cart share', () => {
    const tags = (...types: number[]) => ({
      product: { ...product(1), productTagsData: types.map(typeId => ({ id: 1, typeId, isActive: true })) },
    });
    const of = (...lines: Partial<NewLine>[]) => total(lines.map(line => [{}, line])).total.crossProductTagTypes;
    expect(of()).toEqual({});
    expect(of(tags(5))).toEqual({ 5: 5, none: true });
    expect(of(tags(5, 4), tags(4), { removed: true })).toEqual({ 4: 4, none: true });
    expect(of(tags(5), {})).toEqual({ none: true });
  });
});
