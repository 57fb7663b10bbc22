import type { EbtAmounts, EbtEligible } from '../cart/ebt';
import { calculateEBTAmounts, ebtEligibleOf, lowerToLimits, recalculate } from './ebt-amounts';
import type { EbtEntered } from './types';

/** Returns the amounts that an EBT card may pay: the price of products without and with tax, and their deposit. */
const part = (withoutTax: number, withTax = withoutTax, deposit = 0): EbtAmounts => {
  const form = (name: string, goods: number) => ({
    [`eligible${name}`]: goods,
    [`deposit${name}`]: deposit,
    [`immutableDeposit${name}`]: deposit,
    [`total${name}`]: goods + deposit,
    [`immutable${name}`]: goods + deposit,
    [`immutable${name}WithoutDeposit`]: goods,
  });
  return { ...form('WithoutTax', withoutTax), ...form('WithTax', withTax) } as EbtAmounts;
};

const taxed = (): EbtEligible => ({ snap: part(50, 54), cash: part(80, 86), entireCart: part(110, 120) });
const weighed = (): EbtEligible => ({ snap: part(20, 20, 2), cash: part(20, 20, 2), entireCart: part(58, 58, 2) });
const untouched = (): EbtEligible => ({ snap: part(0), cash: part(30), entireCart: part(30) });

it.each([
  [
    'food stamps save the tax on the products that they pay for',
    {
      cart: taxed,
      entered: { fsAmount: 30, cbAmount: 100 },
      expected: {
        fs: { amount: 30, taxSaved: 2.4, exceeding: 0 },
        cb: { amount: 100, taxSaved: 0, exceeding: 12.4 },
        total: { amount: 130, taxSaved: 2.4, exceeding: 12.4 },
      },
    },
  ],
  [
    'food stamps that exceed the price of the products save no more tax',
    {
      cart: taxed,
      entered: { fsAmount: 60 },
      expected: { fs: { amount: 60, taxSaved: 4, exceeding: 10 }, cb: { exceeding: 0 } },
    },
  ],
  [
    'food stamps pay the whole deposit for weighed products',
    {
      cart: weighed,
      entered: { fsAmount: 22 },
      expected: { fs: { amount: 20, deposit: 2, depositWithTax: 2 }, total: { deposit: 2 } },
    },
  ],
  [
    'food stamps and cash benefits share the deposit for weighed products',
    {
      cart: weighed,
      entered: { fsAmount: 11, cbAmount: 11 },
      expected: { fs: { amount: 10, deposit: 1 }, cb: { amount: 10, deposit: 1 }, total: { amount: 20, deposit: 2 } },
    },
  ],
  [
    'food stamps that exceed the price of the products don’t raise the deposit',
    { cart: weighed, entered: { fsAmount: 25 }, expected: { fs: { amount: 23, deposit: 2, exceeding: 3 } } },
  ],
  [
    'the sum of food stamps and cash benefits is rounded to cents',
    { cart: taxed, entered: { fsAmount: 0.1, cbAmount: 0.2 }, expected: { total: { amount: 0.3 } } },
  ],
  [
    'cash benefits can pay for products that food stamps can’t pay for',
    { cart: untouched, entered: { cbAmount: 30 }, expected: { fs: { taxSaved: 0 }, cb: { amount: 30, exceeding: 0 } } },
  ],
  [
    'an EBT card pays nothing if the shopper has entered no amount',
    { cart: taxed, entered: undefined, expected: { total: { amount: 0, exceeding: 0 } } },
  ],
])('%s', (_, { cart, entered, expected }) => {
  expect(calculateEBTAmounts(entered, cart())).toMatchObject(expected);
});

it('changes a negative amount of food stamps to 0', () => {
  const entered = { fsAmount: -5, cbAmount: 7 };
  expect(calculateEBTAmounts(entered, taxed()).fs.amount).toBe(0);
  expect(entered).toEqual({ fsAmount: 0, cbAmount: 7 });
});

it.each([
  [
    'food stamps and cash benefits have their full limits if nothing is entered',
    { entered: {}, stamps: 50, stampsWithTax: 54, cash: 86 },
  ],
  [
    'an amount in food stamps lowers the limit for cash benefits',
    { entered: { fsAmount: 25 }, stamps: 50, stampsWithTax: 54, cash: 59 },
  ],
  // 36 is the price of the products that only cash benefits can pay for.
  [
    'cash benefits for products that food stamps can’t pay for lower no limit',
    { entered: { cbAmount: 36 }, stamps: 50, stampsWithTax: 54, cash: 86 },
  ],
  [
    'cash benefits for other products lower the limit for food stamps',
    { entered: { cbAmount: 46 }, stamps: 40, stampsWithTax: 44, cash: 86 },
  ],
  [
    'food stamps and cash benefits have limits of 0 if both amounts are too high',
    { entered: { fsAmount: 90, cbAmount: 87 }, stamps: 0, stampsWithTax: 0, cash: 0 },
  ],
])('%s', (_, { entered, stamps, stampsWithTax, cash }) => {
  const eligible = taxed();
  // An earlier calculation with other amounts must not change the result.
  recalculate({ fsAmount: 1, cbAmount: 80 }, eligible);
  expect(recalculate(entered, eligible)).toBe(eligible);
  expect([eligible.snap.totalWithoutTax, eligible.snap.totalWithTax, eligible.cash.totalWithTax]).toEqual([
    stamps,
    stampsWithTax,
    cash,
  ]);
});

it.each([
  // As in a change of an order that adds products for 10 plus tax.
  [
    'cash benefits to 0 if food stamps pay everything',
    { cart: taxed, due: 10.8, entered: { fsAmount: 10.8, cbAmount: 10 }, expected: [10, 0], rest: 0 },
  ],
  [
    'cash benefits to what food stamps leave to pay',
    { cart: taxed, due: 31.8 - 21, entered: { fsAmount: 5, cbAmount: 10 }, expected: [5, 5.4], rest: 0 },
  ],
  // One cent more in food stamps would exceed the amount due.
  [
    'food stamps by so much that one cent is left to pay',
    { cart: taxed, due: 10.6, entered: { fsAmount: 50 }, expected: [9.81, 0], rest: 0.01 },
  ],
  [
    'EBT amounts to what the card may pay for these products',
    { cart: taxed, due: 200, entered: { fsAmount: 60, cbAmount: 90 }, expected: [50, 32], rest: 114 },
  ],
  [
    'food stamps to the amount due for products with a deposit',
    { cart: weighed, due: 10, entered: { fsAmount: 22 }, expected: [10, 0], rest: 0.91 },
  ],
])('lowers entered %s', (_, { cart, due, entered, expected, rest }) => {
  const fitted: EbtEntered = { ...entered };
  lowerToLimits(fitted, cart(), due);
  const { taxSaved, deposit } = calculateEBTAmounts(fitted, cart()).total;
  const { fsAmount, cbAmount } = fitted;
  expect([fsAmount, cbAmount]).toEqual(expected);
  expect(due - taxSaved + deposit - fsAmount! - cbAmount!).toBeCloseTo(rest, 6);
});

it('food stamps may pay the whole price of a cart if cash benefits can pay nothing', () => {
  const eligible = recalculate({ fsAmount: 20 }, { snap: part(50), cash: part(0), entireCart: part(50) });
  expect(eligible.snap.totalWithoutTax).toBe(50);
});

it.each([
  ['the whole deposit if none of it is paid yet', { paid: undefined, deposit: 1, most: 22 }],
  ['only the rest of the deposit if a part of it is paid', { paid: 1.5, deposit: 0.5, most: 20.5 }],
  ['no deposit if all of it is paid', { paid: 2, deposit: 0, most: 20 }],
  // Weighed products were removed from the order since.
  ['no deposit if more was paid than is due now', { paid: 3, deposit: 0, most: 20 }],
])('a change of an order charges %s', (_, { paid, deposit, most }) => {
  const order = { id: 7, ebtWeightDeposit: paid };
  const eligible = ebtEligibleOf({ getEBTEligible: weighed }, { orderInEdit: order }, order);
  expect(calculateEBTAmounts({ fsAmount: 11 }, eligible).total).toMatchObject({ deposit, amount: 11 - deposit });
  expect(recalculate({}, eligible).snap.totalWithoutTax).toBe(most);
});

it.each([
  ['no more in food stamps if they have paid for all food', { snap: 50, cash: 0, left: [0, 32] }],
  ['only the rest of the food if a part of it is paid', { snap: 20, cash: 36, left: [30, 28.4] }],
  ['less in food stamps if cash benefits have paid for food', { snap: 20, cash: 46, left: [20, 18.4] }],
  ['nothing if all is paid', { snap: 50, cash: 32, left: [0, 0] }],
  // The store has replaced food by other products since.
  ['nothing if more was paid than the card may pay now', { snap: 70, cash: 80, left: [0, 0] }],
])('of an order that the store has changed, an EBT card may pay %s', (_, { snap, cash, left }) => {
  const paymentData = { ebtSNAPPayment: { preAuthAmount: snap }, ebtCashPayment: { preAuthAmount: cash } };
  const eligible = ebtEligibleOf({ getEBTEligible: taxed }, {}, { id: 7, paymentData });
  expect([eligible.snap.totalWithoutTax, eligible.cash.totalWithTax]).toEqual(left);
  expect(recalculate({}, eligible).snap.totalWithoutTax).toBe(left[0]);
});

// Food stamps have paid for weighed food, and cash benefits for other food, or the other way round.
it.each([
  { snap: 22, cash: 30 },
  { snap: 30, cash: 22 },
])('an EBT card that has paid for all food and its deposit may pay no more: $snap and $cash', ({ snap, cash }) => {
  const paymentData = { ebtSNAPPayment: { preAuthAmount: snap }, ebtCashPayment: { preAuthAmount: cash } };
  const getEBTEligible = () => ({ snap: part(50, 50, 2), cash: part(50, 50, 2), entireCart: part(90, 90, 2) });
  const eligible = ebtEligibleOf({ getEBTEligible }, {}, { id: 7, ebtWeightDeposit: 2, paymentData });
  expect([eligible.snap.totalWithoutTax, eligible.cash.totalWithTax]).toEqual([0, 0]);
});
