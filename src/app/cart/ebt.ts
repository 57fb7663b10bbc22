import { PRODUCT_TAG_TYPES } from '../product/enums';
import { isProductTagRelationActive } from '../product/product-tag';
import { roundCurrency } from '../frame/filters/currency';
import { display } from '../frame/filters/display';
import type { EbtPayment, Order, OrderLine } from '../orders/types';
import type { Product } from '../product/product';
import { orderTotal } from './order-total';
import type { CartLine, CartTotals } from './types';

type Sums = Record<'WithTax' | 'WithoutTax', number>;

/**
 * The amounts that an EBT card may pay. A deposit is added for weighed products, because their weight may still change.
 */
export type EbtAmounts = Record<
  | `${'eligible' | 'deposit' | 'total' | 'immutable' | 'immutableDeposit'}${keyof Sums}`
  | `immutable${keyof Sums}WithoutDeposit`,
  number
>;

export type EbtEligible = Record<'entireCart' | 'snap' | 'cash', EbtAmounts>;

/**
 * How much remains to be paid for the order being edited. `ebt` says how much more the EBT card may pay than before the
 * edit. These amounts are negative if it may pay less.
 */
export interface RemainingPayment {
  total: number;
  ebt: { snap: number; cash: number };
}

type Line = CartLine | OrderLine;

const hasTag = (product: Product | undefined, types: number[]): boolean =>
  !!product?.productTagsData?.some(tag => isProductTagRelationActive(tag) && types.includes(tag.typeId!));

const { EBT_ELIGIBLE, EBT_CASH_ELIGIBLE } = PRODUCT_TAG_TYPES;
const isSnapEligible = (product?: Product) => hasTag(product, [EBT_ELIGIBLE]) || !!product?.branch?.isEbtEligible;
const isCashEligible = (product?: Product) =>
  hasTag(product, [EBT_ELIGIBLE, EBT_CASH_ELIGIBLE]) || !!product?.branch?.isEbtCashEligible;

export const isEbtEligible = ({ product }: CartLine): boolean => isSnapEligible(product) || isCashEligible(product);

/** Returns the order's lines without duplicates, because the back end may send a line twice. */
export const uniqueOrderLines = ({ lines = [] }: Order): OrderLine[] => [
  ...new Map(lines.map(line => [line.id, line])).values(),
];

export const ebtEligibleAmounts = (lines: Line[]): EbtEligible => ({
  entireCart: amounts(lines),
  snap: amounts(lines.filter(line => isSnapEligible(line.product))),
  cash: amounts(lines.filter(line => isCashEligible(line.product))),
});

/** Returns the price of a line of a placed order. Like the retailer's own prices, `totalPrice` may include tax. */
function orderedPrice({ totalPrice = 0, taxAmount = 0 }: OrderLine, form: keyof Sums): number {
  const isTaxed = !!display.retailer?.isRegularPriceWithTax;
  if (isTaxed === (form === 'WithTax')) return totalPrice;
  return isTaxed ? totalPrice / (1 + taxAmount) : totalPrice * (1 + taxAmount);
}

function amounts(lines: Line[]): EbtAmounts {
  const amountsFor = (name: keyof Sums, value: (line: Line) => number | undefined) => {
    const sum = (some: Line[]) =>
      some.reduce((all, line) => all + roundCurrency(value(line) || orderedPrice(line as OrderLine, name)), 0);
    const eligible = roundCurrency(sum(lines));
    const deposit = roundCurrency(sum(lines.filter(line => line.product?.isWeighable)) / 10);
    const total = roundCurrency(eligible + deposit);
    return {
      [`eligible${name}`]: eligible,
      [`deposit${name}`]: deposit,
      [`total${name}`]: total,
      [`immutable${name}`]: total,
      [`immutable${name}WithoutDeposit`]: eligible,
      [`immutableDeposit${name}`]: deposit,
    };
  };
  return {
    ...amountsFor('WithTax', line => line.finalPriceWithTaxForEbtEligibility),
    ...amountsFor('WithoutTax', line => line.finalPriceWithoutTax),
  } as EbtAmounts;
}

export function extraPaymentAfterEdit(
  order: Order | null | undefined,
  lines: CartLine[],
  total: CartTotals,
): RemainingPayment {
  const none = { total: 0, ebt: { snap: 0, cash: 0 } };
  if (!order?.paymentData) return none;
  const remaining = orderTotal(total) - order.initialCheckoutCharge!;
  if (!(remaining > 0)) return none;

  const now = ebtEligibleAmounts(lines);
  const before = ebtEligibleAmounts(uniqueOrderLines(order));
  const { ebtSNAPPayment, ebtCashPayment } = order.paymentData;
  const change = (part: 'snap' | 'cash', payment?: EbtPayment) =>
    now[part].totalWithTax > 0
      ? now[part].eligibleWithTax - before[part].eligibleWithTax
      : 0 - (payment?.preAuthAmount || payment?.initialAmount || 0);
  return { total: remaining, ebt: { snap: change('snap', ebtSNAPPayment), cash: change('cash', ebtCashPayment) } };
}
