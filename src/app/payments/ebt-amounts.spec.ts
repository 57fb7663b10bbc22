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
  {
    what: 'no tax on what food stamps pay for',
    cart: taxed,
    entered: { fsAmount: 30, cbAmount: 100 },
    expected: {
      fs: { amount: 30, taxSaved: 2.4, exceeding: 0 },
      cb: { amount: 100, taxSaved: 0, exceeding: 12.4 },
      total: { amount: 130, taxSaved: 2.4, exceeding: 12.4 },
    },
  },
  {
    what: 'excess food stamps save no more tax',
    cart: taxed,
    entered: { fsAmount: 60 },
    expected: { fs: { amount: 60, taxSaved: 4, exceeding: 10 }, cb: { exceeding: 0 } },
  },
  {
    what: 'food stamps pay the whole deposit',
    cart: weighed,
    entered: { fsAmount: 22 },
    expected: { fs: { amount: 20, deposit: 2, depositWithTax: 2 }, total: { deposit: 2 } },
  },
  {
    what: 'stamps and cash share the deposit',
    cart: weighed,
    entered: { fsAmount: 11, cbAmount: 11 },
    expected: { fs: { amount: 10, deposit: 1 }, cb: { amount: 10, deposit: 1 }, total: { amount: 20, deposit: 2 } },
  },
  {
    what: 'excess stamps don’t raise the deposit',
    cart: weighed,
    entered: { fsAmount: 25 },
    expected: { fs: { amount: 23, deposit: 2, exceeding: 3 } },
  },
  {
    what: 'the total is rounded to cents',
    cart: taxed,
    entered: { fsAmount: 0.1, cbAmount: 0.2 },
    expected: { total: { amount: 0.3 } },
  },
  {
    what: 'cash benefits pay what stamps can’t',
    cart: untouched,
    entered: { cbAmount: 30 },
    expected: { fs: { taxSaved: 0 }, cb: { amount: 30, exceeding: 0 } },
  },
  {
    what: 'all are 0 if nothing is entered',
    cart: taxed,
    entered: undefined,
    expected: { total: { amount: 0, exceeding: 0 } },
  },
])('EBT amounts: $what', ({ cart, entered, expected }) => {
  expect(calculateEBTAmounts(entered, cart())).toMatchObject(expected);
});

it('replaces a negative amount that the shopper has entered by 0', () => {
  const entered = { fsAmount: -5, cbAmount: 7 };
  expect(calculateEBTAmounts(entered, taxed()).fs.amount).toBe(0);
  expect(entered).toEqual({ fsAmount: 0, cbAmount: 7 });
});

it.each([
  { name: 'nothing entered: full limits', entered: {}, stamps: 50, stampsWithTax: 54, cash: 86 },
  { name: 'food stamps entered', entered: { fsAmount: 25 }, stamps: 50, stampsWithTax: 54, cash: 59 },
  // 36 is the price of the products that only cash benefits can pay for.
  { name: 'cash-only products: full limits', entered: { cbAmount: 36 }, stamps: 50, stampsWithTax: 54, cash: 86 },
  { name: 'more cash benefits entered', entered: { cbAmount: 46 }, stamps: 40, stampsWithTax: 44, cash: 86 },
  { name: 'both too high: limits of 0', entered: { fsAmount: 90, cbAmount: 87 }, stamps: 0, stampsWithTax: 0, cash: 0 },
])('food stamps and cash benefits lower each other’s limits ($name)', ({ entered, stamps, stampsWithTax, cash }) => {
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
  {
    name: 'food stamps pay everything',
    cart: taxed,
    due: 10.8,
    entered: { fsAmount: 10.8, cbAmount: 10 },
    expected: [10, 0],
    rest: 0,
  },
  {
    name: 'cash benefits pay the rest',
    cart: taxed,
    due: 31.8 - 21,
    entered: { fsAmount: 5, cbAmount: 10 },
    expected: [5, 5.4],
    rest: 0,
  },
  // One cent more in food stamps would exceed the amount due.
  { name: 'one cent is left', cart: taxed, due: 10.6, entered: { fsAmount: 50 }, expected: [9.81, 0], rest: 0.01 },
  {
    name: 'limits below the amount due',
    cart: taxed,
    due: 200,
    entered: { fsAmount: 60, cbAmount: 90 },
    expected: [50, 32],
    rest: 114,
  },
  { name: 'products with a deposit', cart: weighed, due: 10, entered: { fsAmount: 22 }, expected: [10, 0], rest: 0.91 },
])('lowers EBT amounts that exceed the limits or the amount due ($name)', ({ cart, due, entered, expected, rest }) => {
  const fitted: EbtEntered = { ...entered };
  lowerToLimits(fitted, cart(), due);
  const { taxSaved, deposit } = calculateEBTAmounts(fitted, cart()).total;
  const { fsAmount, cbAmount } = fitted;
  expect([fsAmount, cbAmount]).toEqual(expected);
  expect(due - taxSaved + deposit - fsAmount! - cbAmount!).toBeCloseTo(rest, 6);
});

it('food stamps may pay the whole price of products that cash benefits can’t pay for', () => {
  const eligible = recalculate({ fsAmount: 20 }, { snap: part(50), cash: part(0), entireCart: part(50) });
  expect(eligible.snap.totalWithoutTax).toBe(50);
});

it.each([
  { name: 'nothing paid yet', paid: undefined, deposit: 1, most: 22 },
  { name: 'a part paid', paid: 1.5, deposit: 0.5, most: 20.5 },
  { name: 'all paid', paid: 2, deposit: 0, most: 20 },
  // Weighed products were removed from the order since.
  { name: 'more paid than is due now', paid: 3, deposit: 0, most: 20 },
])('changing an order doesn’t charge a paid deposit again ($name)', ({ paid, deposit, most }) => {
  const order = { id: 7, ebtWeightDeposit: paid };
  const eligible = ebtEligibleOf({ getEBTEligible: weighed }, { orderInEdit: order }, order);
  expect(calculateEBTAmounts({ fsAmount: 11 }, eligible).total).toMatchObject({ deposit, amount: 11 - deposit });
  expect(recalculate({}, eligible).snap.totalWithoutTax).toBe(most);
});
