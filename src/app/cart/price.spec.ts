import { product } from '../../testing/cart';
import { priceLine } from './price';
import type { Product, ProductBranch } from '../product/product';
import type { CartLine, CartLocals, NewLine } from './types';

const line = (branch: ProductBranch, more: Partial<Product> = {}, rest: Partial<NewLine> = {}) =>
  ({ product: product(1, branch, more), quantity: 2, ...rest }) as CartLine;

const taxed = { isRegularPriceWithTax: true };

describe('the price of a cart line', () => {
  const cases: [string, CartLine, Partial<CartLocals>, Partial<CartLine>][] = [
    [
      'tax is added if the catalogue’s prices exclude it',
      line({ taxAmount: 0.17 }),
      {},
      { totalPriceWithTax: 23.4, totalPriceWithoutTax: 20 },
    ],
    [
      'no tax is added if the catalogue’s prices include it',
      line({ taxAmount: 0.25 }),
      taxed,
      { totalPriceWithTax: 20, totalPriceWithoutTax: 16 },
    ],
    [
      'the retailer’s markup is added',
      line({ markupPercentage: 0.1, taxAmount: 0.5 }),
      {},
      { totalPriceMarkup: 2, totalPriceForView: 22, totalPriceWithTax: 33, totalPriceWithTaxPotential: 30 },
    ],
    [
      'a deposit isn’t taxed',
      line({ taxAmount: 0.5, linkedProductPrice: 1 }),
      {},
      { finalPriceWithTax: 29, finalPriceWithoutTax: 20 },
    ],
    [
      '0.75 kg cost three quarters of the price per kilogram',
      line({ regularPrice: 8 }, { isWeighable: true }, { quantity: 0.75, soldBy: 'Weight' }),
      {},
      { totalPriceWithoutTax: 6 },
    ],
    [
      'three units of 0.5 kg cost as much as 1.5 kg',
      line({ regularPrice: 8 }, { isWeighable: true, weight: 0.5 }, { quantity: 3, soldBy: 'Unit' }),
      {},
      { totalPriceWithoutTax: 12 },
    ],
    [
      '3 kg cost three times the price per kilogram, even if a unit weighs 0.5 kg',
      line({ regularPrice: 8 }, { isWeighable: true, weight: 0.5 }, { quantity: 3, soldBy: 'Weight' }),
      {},
      { totalPriceWithoutTax: 24 },
    ],
    [
      'six pieces cost as much as two packs of three',
      line({ packPrice: 10, packQuantity: 3 }, {}, { quantity: 6 }),
      {},
      { totalPriceWithoutTax: 20 },
    ],
    [
      'two cases cost twice the price of a case',
      line({ case: { price: 50, items: 6 } }, {}, { isCase: true }),
      {},
      { totalPriceWithoutTax: 100 },
    ],
    ['a product typed as free text costs nothing', line({}, {}, { isPseudo: true }), {}, { totalPriceWithoutTax: 0 }],
    [
      'a coupon costs nothing if the retailer doesn’t charge for coupons',
      line({}, { isCoupon: true }, { isCouponPriceZero: 'true' }),
      {},
      { totalPriceWithoutTax: 0 },
    ],
    [
      'promotions reduce the price',
      line({ taxAmount: 0.1 }, {}, { totalGifts: 3, totalClubsGifts: 2 }),
      { includeTaxInPrice: true },
      { finalPriceWithoutTax: 15, finalPriceForView: 16.5, finalPriceForViewPotential: 22 },
    ],
  ];
  it.each(cases)('%s', (_name, priced, locals, expected) => {
    priceLine(priced, locals);
    for (const [field, value] of Object.entries(expected)) {
      expect(priced[field as keyof CartLine], field).toBeCloseTo(value as number, 8);
    }
  });
});
