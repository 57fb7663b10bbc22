import { product } from '../../testing/cart';
import { priceLine } from './price';
import type { Product, ProductBranch } from '../product/product';
import type { CartLine, CartLocals, NewLine } from './types';

const line = (branch: ProductBranch, more: Partial<Product> = {}, rest: Partial<NewLine> = {}) =>
  ({ product: product(1, branch, more), quantity: 2, ...rest }) as CartLine;

const taxed = { isRegularPriceWithTax: true };

describe('the price of a line', () => {
  const cases: [string, CartLine, Partial<CartLocals>, Partial<CartLine>][] = [
    [
      'gets the tax added if the catalogue’s prices exclude it',
      line({ taxAmount: 0.17 }),
      {},
      { totalPriceWithTax: 23.4, totalPriceWithoutTax: 20 },
    ],
    [
      'gets no tax added if the catalogue’s prices include it',
      line({ taxAmount: 0.25 }),
      taxed,
      { totalPriceWithTax: 20, totalPriceWithoutTax: 16 },
    ],
    [
      'includes the markup, except in the potential price',
      line({ markupPercentage: 0.1, taxAmount: 0.5 }),
      {},
      { totalPriceMarkup: 2, totalPriceWithTax: 33, totalPriceWithTaxPotential: 30 },
    ],
    [
      'includes a deposit, which isn’t taxed',
      line({ taxAmount: 0.5, linkedProductPrice: 1 }),
      {},
      { finalPriceWithTax: 29, finalPriceWithoutTax: 20 },
    ],
    [
      'depends on the weight of a weighed product',
      line({ regularPrice: 8 }, { isWeighable: true }, { quantity: 0.75, soldBy: 'Weight' }),
      {},
      { totalPriceWithoutTax: 6 },
    ],
    [
      'depends on the unit weight if a weighed product is bought by unit',
      line({ regularPrice: 8 }, { isWeighable: true, weight: 0.5 }, { quantity: 3, soldBy: 'Unit' }),
      {},
      { totalPriceWithoutTax: 12 },
    ],
    [
      'depends on the weight if a product sold both ways is bought by weight',
      line({ regularPrice: 8 }, { isWeighable: true, weight: 0.5 }, { quantity: 3, soldBy: 'Weight' }),
      {},
      { totalPriceWithoutTax: 24 },
    ],
    [
      'depends on the pack price',
      line({ packPrice: 10, packQuantity: 3 }, {}, { quantity: 6 }),
      {},
      { totalPriceWithoutTax: 20 },
    ],
    [
      'depends on the case price',
      line({ case: { price: 50, items: 6 } }, {}, { isCase: true }),
      {},
      { totalPriceWithoutTax: 100 },
    ],
    ['is 0 for a free text', line({}, {}, { isPseudo: true }), {}, { totalPriceWithoutTax: 0 }],
    [
      'is 0 for a coupon if the retailer doesn’t charge for coupons',
      line({}, { isCoupon: true }, { isCouponPriceZero: 'true' }),
      {},
      { totalPriceWithoutTax: 0 },
    ],
    [
      'is reduced by promotions',
      line({ taxAmount: 0.1 }, {}, { totalGifts: 3, totalClubsGifts: 2 }),
      { includeTaxInPrice: true },
      { finalPriceWithoutTax: 15, finalPriceForView: 16.5, finalPriceForViewPotential: 22 },
    ],
  ];
  it.each(cases)('takes the product, taxes and promotions into account: it %s', (_name, priced, locals, expected) => {
    priceLine(priced, locals);
    for (const [field, value] of Object.entries(expected)) {
      expect(priced[field as keyof CartLine], field).toBeCloseTo(value as number, 8);
    }
  });
});
