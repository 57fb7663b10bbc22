import { type EbtEligible, ebtEligibleAmounts } from '../../../cart/ebt';
import { emptyTotals } from '../../../cart/totals';
import type { CartLine, CartTotals } from '../../../cart/types';
import { roundNumber } from '../../../frame/round-number';
import type { Order } from '../../../orders/types';
import type { EbtEntered } from '../../../payments/types';
import { lowerEligibleAndCalculateCaps, ebtChanges, ebtParts, calculateUpdateSums } from './resplit';

const order: Order = {
  id: 7,
  totalAmount: 100,
  paymentData: { ebtSNAPPayment: { preAuthAmount: 40 }, ebtCashPayment: { preAuthAmount: 10 } },
};
const parts = ebtParts(order, {});

it.each<[string, EbtEntered, changes: [string, number][], before?: Order['paymentData']]>([
  ['is charged only the difference if it pays more than before', { fsAmount: 55.5, cbAmount: 10 }, [['charge', 15.5]]],
  // prettier-ignore
  ['gets a refund if it pays less by food stamps', { fsAmount: 30, cbAmount: 12 }, [['refund', -10], ['charge', 2]]],
  ['isn’t charged if it pays the same', { fsAmount: 40, cbAmount: 10 }, []],
  // prettier-ignore
  ['gets a full refund if it no longer pays', { fsAmount: null }, [['refund', -40], ['refund', -10]]],
  // The floating-point number 1.005 is slightly less than that, so it isn't rounded up.
  ['isn’t charged fractions of a cent', { fsAmount: 1.005 }, [['charge', 1]], {}],
])('when an order is changed, the EBT card %s', (_, entered, expected, before = order.paymentData) => {
  const parts = ebtParts({ id: 7, paymentData: before }, {});
  expect(ebtChanges(parts, entered, 61).map(({ chargeType, amount }) => [chargeType, amount])).toEqual(expected);
});

/** Returns a generator of pseudo-random integers. The same seed generates the same numbers. */
function numbers(seed: number) {
  let last = seed;
  return (most: number) => (last = (last * 48_271) % 2_147_483_647) % most;
}

/**
 * Returns random products: for food stamps and cash benefits, for cash benefits alone, or for neither. Some are weighed
 * or taxed, and some carts have a delivery fee.
 */
function randomCart(next: (most: number) => number): { eligible: EbtEligible; total: CartTotals } {
  const total = emptyTotals();
  const lines = Array.from({ length: 1 + next(6) }, () => {
    const kind = next(3);
    const finalPriceWithoutTax = (1 + next(5000)) / 100;
    const tax = roundNumber(finalPriceWithoutTax * [0, 0.07, 0.18][next(3)]);
    total.finalPriceWithoutTax = roundNumber(total.finalPriceWithoutTax + finalPriceWithoutTax);
    total.tax = roundNumber(total.tax + tax);
    const branch = { isEbtEligible: kind === 0, isEbtCashEligible: kind < 2 };
    const finalPriceWithTaxForEbtEligibility = roundNumber(finalPriceWithoutTax + tax);
    const product = { isWeighable: !next(3), branch };
    return { product, finalPriceWithoutTax, finalPriceWithTaxForEbtEligibility } as unknown as CartLine;
  });
  // Half of the carts have no fee, so that the EBT card may have to pay all of the order.
  if (next(2)) total.deliveryCost.finalPriceWithTax = next(2000) / 100;
  return { eligible: ebtEligibleAmounts(lines), total };
}

it('EBT card and credit card together pay exactly the total, for random carts and amounts', () => {
  const wrong: object[] = [];
  for (let seed = 1; seed <= 5000; seed++) {
    const next = numbers(seed * 7919);
    const { eligible, total } = randomCart(next);
    const entered: EbtEntered = {};
    const typed = next(2) ? parts : parts.toReversed();
    for (const { key, valName } of [...typed, typed[0]]) {
      const cap = lowerEligibleAndCalculateCaps(parts, order, total, entered, eligible)[key];
      // Enters the maximum for this part, or some of it.
      entered[valName] = next(3) ? cap : roundNumber((cap * next(100)) / 100);
    }
    const { summary } = calculateUpdateSums(order, total, entered, eligible);
    const paid = roundNumber(entered.fsAmount! + entered.cbAmount! + summary.creditCardReminder);
    if (Math.abs(paid - summary.finalTotal) > 0.001) wrong.push({ seed, entered, summary, paid });
  }
  expect(wrong.slice(0, 3)).toEqual([]);
  expect(wrong.length).toBe(0);
}, 30_000);
