import { product } from '../../../../testing/cart';
import type { CartLine } from '../../../cart/types';
import type { SpecialPurchase } from '../../../product/special';
import { updateBuckets, cartProgress } from './buckets';

const line = (id: number, quantity: number, own = {}) =>
  ({ product: product(id, {}, own), quantity, totalPriceForView: 10 * quantity }) as CartLine;
const special = (...purchases: SpecialPurchase[]) => ({ id: 1, levels: [{ purchases, gifts: [{ type: 1 }] }] });
const of = (id: number, total: number, type = 1) => ({ type, total, esProducts: [product(id)] });

it('doesn’t add up the quantities of a special’s products if only some of them are weighed', () => {
  const lines = [line(1, 2), line(2, 0.5, { isWeighable: true })];
  expect(cartProgress(lines, [product(1), product(2)])).toMatchObject({ quantity: 0, total: 25 });
  expect(cartProgress(lines, [product(1)])).toMatchObject({ quantity: 2, total: 20 });
});

it.each([
  ['the first group of products if the cart is empty', [], 0, [undefined, undefined]],
  ['the first group of products if the cart contains too few of them', [line(1, 1)], 0, [2, undefined]],
  ['the second group of products if the cart contains enough of the first', [line(1, 3)], 1, [undefined, undefined]],
  ['no group of products if the cart contains enough of each', [line(1, 3), line(2, 3)], null, [undefined, undefined]],
])('a special’s dialog opens %s', (_name, lines, current, missing) => {
  const offer = special(of(1, 3), of(2, 3));
  expect(updateBuckets(offer, lines, 0).current).toBe(current);
  expect(offer.levels[0].purchases.map(({ remainder }) => remainder)).toEqual(missing);
});

it('if a special requires a minimum amount of money, adds up prices instead of quantities', () => {
  const offer = special(of(1, 50, 2));
  expect(updateBuckets(offer, [line(1, 3)], 0).isTotalPurchaseEnoughForGift).toBe(false);
  expect(offer.levels[0].purchases[0].remainder).toBe(20);
  expect(updateBuckets(offer, [line(1, 5)], 0)).toMatchObject({
    isGiftAbsolute: true,
    isTotalPurchaseEnoughForGift: true,
  });
});

it.each<[string, CartLine, wanted: SpecialPurchase, current: number | null, missing?: number]>([
  ['of 2 kg isn’t complete with five tomatoes', line(1, 5, { isWeighable: true, weight: 0.2 }), of(1, 2, 3), 0, 1],
  ['for 50 is complete with cheese for 50 from the counter', line(1, 5, { isWeighable: true }), of(1, 50, 2), null],
  ['of 2 kg isn’t complete with 1.5 kg of cheese', line(1, 1.5, { isWeighable: true }), of(1, 2, 3), 0, 0.5],
])('a special’s group of products %s', (_name, held, wanted, current, missing) => {
  expect(updateBuckets(special(wanted), [held], 0).current).toBe(current);
  expect(wanted.remainder).toBe(missing);
});
