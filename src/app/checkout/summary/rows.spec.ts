import { emptyTotals } from '../../cart/totals';
import type { CartLine, CartTotals } from '../../cart/types';
import { billOfCart } from '../../payments/bill';
import { calculateEBTAmounts } from '../../payments/ebt-amounts';
import type { PaymentDetails } from '../../payments/types';
import { type Sums, taxAndPaymentRows, leftToPay, paymentRows, totalAfterPoints } from './rows';

/** What an EBT card may pay for weighed products: their price of 20, and a deposit of 2. */
const part = {
  ...{ immutableWithTaxWithoutDeposit: 20, immutableWithoutTaxWithoutDeposit: 20 },
  ...{ immutableWithTax: 22, immutableWithoutTax: 22, totalWithTax: 22, totalWithoutTax: 22 },
  ...{ depositWithTax: 2, depositWithoutTax: 2 },
};

function sums(goods: number, delivery: number, payment: PaymentDetails): Sums {
  const total = { ...emptyTotals(), finalPriceWithTax: goods } as CartTotals;
  total.deliveryCost = { ...total.deliveryCost, finalPriceWithTax: delivery };
  const eligible = { entireCart: part, snap: part, cash: part } as never;
  const ebt = payment.ebt && calculateEBTAmounts(payment.ebt, eligible);
  const bill = billOfCart({ total, getLines: () => [] }, { retailer: {} } as never, ebt);
  return { total, bill, payment, ebt, isEbtCashAllowed: true, isRememberCardsMode: true } as Sums;
}

const byCard: PaymentDetails = { paymentMethod: 'CreditCard' };
const points: PaymentDetails = {
  ...byCard,
  isUsedCashbackPoints: true,
  userCashbackLoyalty: { id: 1, loyaltyClubId: 1 },
};
const gift = (amount: number) => ({ giftCards: { 34: { methodId: 34, amount } as const } });

it.each<[string, Sums, total: number, shares: string[]]>([
  ['a credit card pays the whole price if nothing else is used to pay', sums(50, 10, byCard), 60, ['60.00']],
  // The cart contained more when the shopper redeemed the points.
  [
    'points pay for products, but not for the delivery',
    sums(20, 10, { ...points, userPointsToCashback: 84.6 }),
    10,
    ['10.00'],
  ],
  [
    'the credit card pays nothing if points and a gift card cover the price',
    sums(50, 0, { ...points, userPointsToCashback: 30, ...gift(20) }),
    20,
    ['0.00', '20.00'],
  ],
  ['a gift card pays for products and delivery', sums(149, 10, { ...byCard, ...gift(150) }), 159, ['9.00', '150.00']],
  [
    'food stamps pay the deposit for weighed products, but not the delivery',
    sums(20, 19.9, { paymentMethod: 'EBT', ebt: { fsAmount: 22 } }),
    41.9,
    ['22.00', '0.00', '19.90'],
  ],
])('in the summary of an order, %s', (_, all, total, shares) => {
  expect(totalAfterPoints(all)).toBe(total);
  expect(paymentRows(all).map(({ amount }) => amount.replace(/[^\d.]/g, ''))).toEqual(shares);
});

it.each<[string, shown: number, PaymentDetails, rows: string[], savings?: number]>([
  ['prices that include tax', 53, byCard, []],
  ['prices without tax', 50, byCard, ['3.00']],
  ['a deposit', 50, { paymentMethod: 'EBT', ebt: { fsAmount: 22 } }, ['3.00', '2.00', '-22.00']],
  ['points', 53, { ...points, userPointsToCashback: 30 }, ['-30.00']],
  ['a gift card', 53, { ...byCard, ...gift(20) }, ['-20.00']],
  ['employee savings', 56, byCard, ['-3.00'], 3],
])(
  'in the summary of an order, all rows add up to the amount to pay, with %s',
  (_, goods, payment, rows, savings = 0) => {
    const all = sums(53, 10.6, payment);
    all.total.multiPassGift = savings;
    const fee = { type: 2, priced: { finalPriceWithTax: 10.6 } };
    const lines = [{ finalPriceForView: goods }, fee] as unknown as CartLine[];
    const amounts = taxAndPaymentRows(all, lines).map(({ amount }) => amount.replace(/[^-\d.]/g, ''));
    expect(amounts).toEqual(rows);
    expect(amounts.reduce((sum, amount) => sum + Number(amount), goods + 10.6)).toBeCloseTo(leftToPay(all));
  },
);

it('fractions of a cent in the prices don’t appear as tax in the summary', () => {
  const lines = Array<object>(3).fill({ finalPriceForView: 17.666 }) as CartLine[];
  expect(taxAndPaymentRows(sums(53.01, 0, byCard), lines)).toEqual([]);
});
