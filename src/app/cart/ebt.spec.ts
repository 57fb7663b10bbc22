import { product } from '../../testing/cart';
import type { Order } from '../orders/types';
import { ebtEligibleAmounts, extraPaymentAfterEdit } from './ebt';
import type { Product } from '../product/product';
import { emptyTotals } from './totals';
import type { CartLine } from './types';

const line = (price: number, tags: number[] = [], more: Partial<Product> = {}) => {
  const productTagsData = tags.map(typeId => ({ id: 1, typeId, isActive: true }));
  const prices = { finalPriceWithTaxForEbtEligibility: price, finalPriceWithoutTax: price };
  return { ...prices, product: product(1, {}, { productTagsData, ...more }) } as CartLine;
};

it('an EBT card (food benefits) may pay 10% more for weighed products, because their weight may change', () => {
  const split = ebtEligibleAmounts([line(10, [5]), line(5, [6]), line(20, [5], { isWeighable: true }), line(3)]);
  expect(split.entireCart.eligibleWithTax).toBe(38);
  expect(split.snap).toMatchObject({ eligibleWithTax: 30, depositWithTax: 2, totalWithTax: 32 });
  expect(split.snap.immutableWithTaxWithoutDeposit).toBe(30);
  expect(split.cash.eligibleWithoutTax).toBe(35);
});

describe('the extra payment after the shopper has changed an order that cost 100', () => {
  const paid = { ebtCashPayment: { preAuthAmount: 12, initialAmount: 9 }, ebtSNAPPayment: { initialAmount: 4 } };
  const order = {
    id: 1,
    initialCheckoutCharge: 100,
    paymentData: paid,
    // Costs 25 with tax.
    lines: [{ id: 1, product: line(25, [5]).product, totalPrice: 20, taxAmount: 0.25 }],
  } as unknown as Order;
  it.each([
    [120, [line(30, [5])], { total: 20, ebt: { snap: 5, cash: 5 } }],
    [110, [line(110)], { total: 10, ebt: { snap: -4, cash: -12 } }],
    [90, [], { total: 0, ebt: { snap: 0, cash: 0 } }],
  ])('is only the part of the new price (%d) above the old one', (finalPriceWithTax, lines, expected) => {
    expect(extraPaymentAfterEdit(order, lines, { ...emptyTotals(), finalPriceWithTax })).toEqual(expected);
    expect(extraPaymentAfterEdit(null, lines, emptyTotals()).total).toBe(0);
  });
});
