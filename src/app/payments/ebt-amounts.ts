import type { EbtAmounts, EbtEligible } from '../cart/ebt';
import { roundCurrency } from '../frame/filters/currency';
import { roundNumber } from '../frame/round-number';
import type { Order } from '../orders/types';
import type { EbtCalculatedAmounts, EbtEntered, EbtPart } from './types';

/**
 * Returns how much more an EBT card may pay of `order`, which the store has changed. Without an order, or if the order
 * is being edited in the cart, returns how much the card may pay of the cart.
 */
export function ebtEligibleOf(
  cart: { getEBTEligible(order?: Order): EbtEligible },
  { orderInEdit }: { orderInEdit?: Order | null },
  order?: Order,
): EbtEligible {
  const isInCart = order?.id === orderInEdit?.id;
  const eligible = cart.getEBTEligible(isInCart ? undefined : order);
  if (order && !isInCart) subtractPaid(eligible, order);
  if (order?.ebtWeightDeposit)
    for (const part of Object.values(eligible)) subtractPaidDeposit(part, order.ebtWeightDeposit, isInCart);
  return eligible;
}

/**
 * Subtracts what the EBT card has already paid, deposits included. Otherwise, it could pay for the same products again,
 * and so for products that it may not pay for.
 */
function subtractPaid(eligible: EbtEligible, { paymentData }: Order): void {
  const stamps = paymentData?.ebtSNAPPayment?.preAuthAmount ?? 0;
  const cash = paymentData?.ebtCashPayment?.preAuthAmount ?? 0;
  recalculate({ fsAmount: stamps, cbAmount: cash }, eligible);
  const subtract = (part: EbtAmounts, withTax: number, withoutTax: number) => {
    part.totalWithTax = part.immutableWithTax = Math.max(0, roundCurrency(part.totalWithTax - withTax));
    part.totalWithoutTax = part.immutableWithoutTax = Math.max(0, roundCurrency(part.totalWithoutTax - withoutTax));
  };
  subtract(eligible.snap, stamps * taxRatio(eligible), stamps);
  subtract(eligible.cash, cash, cash);
}

/**
 * Subtracts the deposit that an order has already `paid`, so that a change of the order doesn't charge it again. The
 * totals are only lowered if they still include this deposit.
 */
function subtractPaidDeposit(part: EbtAmounts, paid: number, isInTotal: boolean): void {
  const fields = isInTotal
    ? (['deposit', 'immutableDeposit', 'total', 'immutable'] as const)
    : (['deposit', 'immutableDeposit'] as const);
  for (const form of ['WithTax', 'WithoutTax'] as const) {
    const less = Math.min(paid, part[`deposit${form}`]);
    for (const field of fields) part[`${field}${form}`] = roundCurrency(part[`${field}${form}`] - less);
  }
}

/**
 * Returns the factor by which tax raises the price of the products that food stamps may pay for, such as 1.08. No tax
 * is due on what food stamps pay, so 10 in food stamps pay for products that cost 10.80 with tax.
 */
function taxRatio({ snap }: EbtEligible): number {
  return snap.immutableWithTaxWithoutDeposit / snap.immutableWithoutTaxWithoutDeposit || 1;
}

/**
 * Converts a price with tax to the amount in food stamps that pays it, which is the price without tax. Rounds down to
 * whole cents.
 */
export const stampsForPrice = (costs: number, eligible: EbtEligible): number =>
  Math.floor(roundNumber((costs / taxRatio(eligible)) * 100)) / 100;

/**
 * Returns the part of `amount` that pays the deposit for weighed products. The deposit is a tenth of their price, and
 * at most `most`.
 */
const includedDeposit = (amount: number, most: number) => roundCurrency(Math.min((amount / 1.1) * 0.1, most));

/**
 * Divides the entered food stamps and cash benefits into what they pay for products and what for the deposit. Also
 * returns the saved tax, and by how much each amount is too high. Replaces negative amounts in `entered` by 0.
 */
export function calculateEBTAmounts(
  entered: EbtEntered | null | undefined,
  eligible: EbtEligible,
): EbtCalculatedAmounts {
  const [fs, cb] = [emptyPart(), emptyPart()];
  if (!entered) return { fs, cb, total: emptyPart() };
  if (entered.fsAmount! < 0) entered.fsAmount = 0;
  if (entered.cbAmount! < 0) entered.cbAmount = 0;
  const [stamps, cash] = [entered.fsAmount || 0, entered.cbAmount || 0];
  const { snap, entireCart } = eligible;

  fs.taxSaved = roundCurrency(stamps * taxRatio(eligible) - stamps);
  // Includes the tax on the whole amount, even if the next lines lower `taxSaved`.
  const stampsWithTax = stamps + fs.taxSaved;
  if (stamps > snap.immutableWithoutTaxWithoutDeposit) {
    fs.taxSaved = roundCurrency(snap.immutableWithTaxWithoutDeposit - snap.immutableWithoutTaxWithoutDeposit);
  }
  fs.amount = stamps;
  if (snap.depositWithoutTax) {
    fs.deposit = includedDeposit(stamps, snap.depositWithoutTax);
    fs.depositWithTax = includedDeposit(stampsWithTax, snap.depositWithTax);
    fs.amount = roundCurrency(stamps - fs.deposit);
  }
  fs.amountWithTax = fs.amount;

  cb.amount = cash;
  const depositLeft = entireCart.depositWithTax - fs.depositWithTax;
  if (depositLeft > 0) {
    cb.deposit = cb.depositWithTax = includedDeposit(cash, depositLeft);
    cb.amount = roundCurrency(cash - cb.deposit);
  }
  cb.amountWithTax = cb.amount;

  let room = entireCart.totalWithTax - stampsWithTax;
  if (stamps > snap.totalWithoutTax) {
    fs.exceeding = roundCurrency(stamps - snap.totalWithoutTax);
    room += roundCurrency(stampsWithTax - snap.totalWithTax);
  }
  if (room < cash) cb.exceeding = roundCurrency(cash - room);
  return { fs, cb, total: addParts(fs, cb) };
}

/**
 * Updates the limits in `eligible` itself, because food stamps and cash benefits can't both pay for the same product.
 *
 * The entered food stamps lower the limit for cash benefits. The entered cash benefits first pay for the products that
 * food stamps can't pay for. Only the rest of them lowers the limit for food stamps.
 */
export function recalculate<T extends EbtEligible | undefined>(entered: EbtEntered | null | undefined, eligible: T): T {
  if (!eligible) return eligible;
  const [stamps, cash] = [entered?.fsAmount || 0, entered?.cbAmount || 0];
  const { snap, cash: forCash } = eligible;
  // The cash benefits that are left after paying for the products that food stamps can't pay for. If food stamps may
  // pay more than cash benefits, there are no such products. `Math.min` then returns all of `cash`.
  const overflow = Math.min(cash, roundCurrency(cash - (forCash.immutableWithTax - snap.immutableWithoutTax)));
  forCash.totalWithTax = Math.max(0, roundCurrency(forCash.immutableWithTax - stamps * taxRatio(eligible)));
  forCash.totalWithoutTax = roundCurrency(forCash.immutableWithoutTax - stamps);

  const taken = Math.max(0, overflow);
  const isAllTaken = roundCurrency(snap.immutableWithoutTax - overflow) < 0;
  snap.totalWithoutTax = isAllTaken ? 0 : roundCurrency(snap.immutableWithoutTax - taken);
  snap.totalWithTax = isAllTaken ? 0 : roundCurrency(snap.immutableWithTax - taken);
  return eligible;
}

/**
 * Lowers the entered amounts, in place, if they exceed what the card may pay or what is `due`. The cart may have
 * changed since they were entered.
 */
export function lowerToLimits(entered: EbtEntered, eligible: EbtEligible, due = Infinity): void {
  const lower = (field: keyof EbtEntered, ...limits: number[]) => {
    entered[field] = Math.max(0, Math.min(entered[field] || 0, ...limits));
  };
  lower('fsAmount', recalculate(undefined, eligible).snap.totalWithoutTax, stampsForPrice(due, eligible));
  const stamps = entered.fsAmount!;
  const left = roundCurrency(due - stamps * taxRatio(eligible));
  lower('cbAmount', recalculate({ fsAmount: stamps }, eligible).cash.totalWithTax, left);
}

const emptyPart = (): EbtPart => ({
  amount: 0,
  amountWithTax: 0,
  deposit: 0,
  depositWithTax: 0,
  exceeding: 0,
  taxSaved: 0,
});

/**
 * Adds up what food stamps (`fs`) and cash benefits (`cb`) pay. Rounds each sum to cents, because floating-point sums
 * drift.
 */
function addParts(fs: EbtPart, cb: EbtPart): EbtPart {
  const total = emptyPart();
  for (const field of Object.keys(total) as (keyof EbtPart)[]) total[field] = roundNumber(fs[field] + cb[field]);
  return total;
}
