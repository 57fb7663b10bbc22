import type { EbtAmounts, EbtEligible } from '../cart/ebt';
import { roundCurrency } from '../frame/filters/currency';
import { roundNumber } from '../frame/round-number';
import type { Order } from '../orders/types';
import type { EbtCalculatedAmounts, EbtEntered, EbtPart } from './types';

/**
 * Returns how much an EBT card may pay of `order`. Without an order, or if the order is being edited in the cart,
 * returns how much it may pay of the cart.
 */
export function ebtEligibleOf(
  cart: { getEBTEligible(order?: Order): EbtEligible },
  { orderInEdit }: { orderInEdit?: Order | null },
  order?: Order,
): EbtEligible {
  const eligible = cart.getEBTEligible(order?.id === orderInEdit?.id ? undefined : order);
  if (order?.ebtWeightDeposit)
    for (const part of Object.values(eligible)) subtractPaidDeposit(part, order.ebtWeightDeposit);
  return eligible;
}

/** Subtracts the deposit that an order has already `paid`, so that a change of the order doesn't charge it again. */
function subtractPaidDeposit(part: EbtAmounts, paid: number): void {
  for (const form of ['WithTax', 'WithoutTax'] as const) {
    const less = Math.min(paid, part[`deposit${form}`]);
    for (const field of ['deposit', 'immutableDeposit', 'total', 'immutable'] as const) {
      part[`${field}${form}`] = roundCurrency(part[`${field}${form}`] - less);
    }
  }
}

/**
 * Returns the factor by which tax raises the price of the products that food stamps may pay. Food stamps pay no tax, so
 * an amount in food stamps times this factor is the price with tax of the products that it pays for.
 */
function taxRatio({ snap }: EbtEligible): number {
  return snap.immutableWithTaxWithoutDeposit / snap.immutableWithoutTaxWithoutDeposit || 1;
}

/** Returns the amount in food stamps that pays for products that cost `costs` with tax. Rounded down to whole cents. */
export const stampsForPrice = (costs: number, eligible: EbtEligible): number =>
  Math.floor(roundNumber((costs / taxRatio(eligible)) * 100)) / 100;

/** Returns the deposit for weighed products that `amount` includes: a tenth of their price, but `most` at most. */
const includedDeposit = (amount: number, most: number) => roundCurrency(Math.min((amount / 1.1) * 0.1, most));

/**
 * Returns what the entered amounts pay of the cart, and by how much they exceed it. Replaces negative amounts in
 * `entered` by 0.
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
 * Changes `eligible` in place: lowers the limit for cash benefits by what the entered food stamps pay, and the limit
 * for food stamps by what the entered cash pays. Cash pays first for products that only cash can pay, which doesn't
 * lower the limit for food stamps.
 */
export function recalculate<T extends EbtEligible | undefined>(entered: EbtEntered | null | undefined, eligible: T): T {
  if (!eligible) return eligible;
  const [stamps, cash] = [entered?.fsAmount || 0, entered?.cbAmount || 0];
  const { snap, cash: forCash } = eligible;
  // At most the entered cash. The difference would be higher if food stamps can pay for products that cash can't pay.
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

/** Adds up the two parts. Rounds each sum to cents, because floating-point sums drift. */
function addParts(fs: EbtPart, cb: EbtPart): EbtPart {
  const total = emptyPart();
  for (const field of Object.keys(total) as (keyof EbtPart)[]) total[field] = roundNumber(fs[field] + cb[field]);
  return total;
}
