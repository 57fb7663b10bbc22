import { product } from '../../testing/cart';
import { priceLine } from './price';
import type { Product, ProductBranch } from '../product/product';
import type { CartLine, CartLocals, NewLine } from './types';

const line = (branch: ProductBranch, more: Partial<Product> = {}, rest: Partial<NewLine> = {}) =>
  ({ product: product(1, branch, more), quantity: 2, ...rest }) as CartLine;

const taxed = { isRegularPriceWithTax: true };

describe('the price of a line', () => {
  const cases: [string, CartLine, Partial<CartLocals>, Partial<CartLine>][] = [
    ['its price and the tax', line({ taxAmount: 0.17 }), {}, { totalPriceWithTax: 23.4, totalPriceWithoutTax: 20 }],
    ['its price, tax included', line({ taxAmount: 0.25 }), taxed, { totalPriceWithTax: 20, totalPriceWithoutTax: 16 }],
    [
      'the markup too, but not as potential price',
      line({ markupPercentage: 0.1, taxAmount: 0.5 }),
      {},
      { totalPriceMarkup: 2, totalPriceWithTax: 33, totalPriceWithTaxPotential: 30 },
    ],
    [
      'a deposit that isn’t taxed',
      line({ taxAmount: 0.5, linkedProductPrice: 1 }),
      {},
      { finalPriceWithTax: 29, finalPriceWithoutTax: 20 },
    ],
    [
      'its weight',
      line({ regularPrice: 8 }, { isWeighable: true }, { quantity: 0.75, soldBy: 'Weight' }),
      {},
      { totalPriceWithoutTax: 6 },
    ],
    [
      'the weight of its units',
      line({ regularPrice: 8 }, { isWeighable: true, weight: 0.5 }, { quantity: 3, soldBy: 'Unit' }),
      {},
      { totalPriceWithoutTax: 12 },
    ],
    [
      'the weight of a product sold by unit too',
      line({ regularPrice: 8 }, { isWeighable: true, weight: 0.5 }, { quantity: 3, soldBy: 'Weight' }),
      {},
      { totalPriceWithoutTax: 24 },
    ],
    ['its packs', line({ packPrice: 10, packQuantity: 3 }, {}, { quantity: 6 }), {}, { totalPriceWithoutTax: 20 }],
    ['its cases', line({ case: { price: 50, items: 6 } }, {}, { isCase: true }), {}, { totalPriceWithoutTax: 100 }],
    ['nothing as a free text', line({}, {}, { isPseudo: true }), {}, { totalPriceWithoutTax: 0 }],
    [
      'nothing as a free coupon',
      line({}, { isCoupon: true }, { isCouponPriceZero: 'true' }),
      {},
      { totalPriceWithoutTax: 0 },
    ],
    [
      'less its gifts',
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
