import type { EbtAmounts, EbtEligible } from '../cart/ebt';
import { roundCurrency } from '../frame/filters/currency';
import { roundNumber } from '../frame/round-number';
import type { Order } from '../orders/types';
import type { EbtCalculatedAmounts, EbtEntered, EbtPart } from './types';

/** What an EBT card may pay: of the cart, which may hold the order in edit, or of another order. */
export function ebtEligibleOf(
  cart: { getEBTEligible(order?: Order): EbtEligible },
  { orderInEdit }: { orderInEdit?: Order | null },
  order?: Order,
): EbtEligible {
  const eligible = cart.getEBTEligible(order?.id === orderInEdit?.id ? undefined : order);
  if (order?.ebtWeightDeposit) for (const part of Object.values(eligible)) lowerDeposit(part, order.ebtWeightDeposit);
  return eligible;
}

/** The deposit that was paid with an order isn't taken again with its change. */
function lowerDeposit(part: EbtAmounts, paid: number): void {
  for (const form of ['WithTax', 'WithoutTax'] as const) {
    const less = Math.min(paid, part[`deposit${form}`]);
    for (const sum of ['deposit', 'immutableDeposit', 'total', 'immutable'] as const) {
      part[`${sum}${form}`] = roundCurrency(part[`${sum}${form}`] - less);
    }
  }
}

/**
 * How the goods that food stamps may pay grow with tax. Food stamps pay them without it, so this turns what they pay
 * into the worth of those goods in the cart.
 */
function taxRatio({ snap }: EbtEligible): number {
  return snap.immutableWithTaxWithoutDeposit / snap.immutableWithoutTaxWithoutDeposit || 1;
}

/** What food stamps pay of goods that cost so much with tax: they save that tax. In whole cents, and none too many. */
export const stampsFor = (costs: number, eligible: EbtEligible): number =>
  Math.floor(roundNumber((costs / taxRatio(eligible)) * 100)) / 100;

/** The deposit of a tenth for weighed products that an amount holds. */
const depositIn = (amount: number, most: number) => roundCurrency(Math.min((amount / 1.1) * 0.1, most));

/** What the entered amounts pay of the cart, and how far they go beyond it. An entry below 0 becomes 0. */
export function calculateEBTAmounts(
  entered: EbtEntered | null | undefined,
  eligible: EbtEligible,
): EbtCalculatedAmounts {
  const [fs, cb] = [nothing(), nothing()];
  if (!entered) return { fs, cb, total: nothing() };
  if (entered.fsAmount! < 0) entered.fsAmount = 0;
  if (entered.cbAmount! < 0) entered.cbAmount = 0;
  const [stamps, cash] = [entered.fsAmount || 0, entered.cbAmount || 0];
  const { snap, entireCart } = eligible;

  fs.taxSaved = roundCurrency(stamps * taxRatio(eligible) - stamps);
  // Stays as it is when the tax saved is limited to that of the goods.
  const stampsWithTax = stamps + fs.taxSaved;
  if (stamps > snap.immutableWithoutTaxWithoutDeposit) {
    fs.taxSaved = roundCurrency(snap.immutableWithTaxWithoutDeposit - snap.immutableWithoutTaxWithoutDeposit);
  }
  fs.amount = stamps;
  if (snap.depositWithoutTax) {
    fs.deposit = depositIn(stamps, snap.depositWithoutTax);
    fs.depositWithTax = depositIn(stampsWithTax, snap.depositWithTax);
    fs.amount = roundCurrency(stamps - fs.deposit);
  }
  fs.amountWithTax = fs.amount;

  cb.amount = cash;
  const depositLeft = entireCart.depositWithTax - fs.depositWithTax;
  if (depositLeft > 0) {
    cb.deposit = cb.depositWithTax = depositIn(cash, depositLeft);
    cb.amount = roundCurrency(cash - cb.deposit);
  }
  cb.amountWithTax = cb.amount;

  let room = entireCart.totalWithTax - stampsWithTax;
  if (stamps > snap.totalWithoutTax) {
    fs.exceeding = roundCurrency(stamps - snap.totalWithoutTax);
    room += roundCurrency(stampsWithTax - snap.totalWithTax);
  }
  if (room < cash) cb.exceeding = roundCurrency(cash - room);
  return { fs, cb, total: sum(fs, cb) };
}

/**
 * Sets how much food stamps and cash benefits may still pay beside each other, in place: cash that goes beyond what only
 * cash can pay takes from the stamps' goods, and what stamps pay is no longer there for cash.
 */
export function recalculate<T extends EbtEligible | undefined>(entered: EbtEntered | null | undefined, eligible: T): T {
  if (!eligible) return eligible;
  const [stamps, cash] = [entered?.fsAmount || 0, entered?.cbAmount || 0];
  const { snap, cash: forCash } = eligible;
  // Never more than the cash itself, also where stamps pay goods that cash doesn't.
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
 * Lowers the amounts, in place, to what the card may pay of a cart that has changed since they were entered, and to no
 * more than is to be paid.
 */
export function fitEntered(entered: EbtEntered, eligible: EbtEligible, due = Infinity): void {
  const lower = (field: keyof EbtEntered, ...limits: number[]) => {
    entered[field] = Math.max(0, Math.min(entered[field] || 0, ...limits));
  };
  lower('fsAmount', recalculate(undefined, eligible).snap.totalWithoutTax, stampsFor(due, eligible));
  const stamps = entered.fsAmount!;
  const left = roundCurrency(due - stamps * taxRatio(eligible));
  lower('cbAmount', recalculate({ fsAmount: stamps }, eligible).cash.totalWithTax, left);
}

const nothing = (): EbtPart => ({
  amount: 0,
  amountWithTax: 0,
  deposit: 0,
  depositWithTax: 0,
  exceeding: 0,
  taxSaved: 0,
});

/** Sums of whole cents that stay whole cents. */
function sum(fs: EbtPart, cb: EbtPart): EbtPart {
  const total = nothing();
  for (const field of Object.keys(total) as (keyof EbtPart)[]) total[field] = roundNumber(fs[field] + cb[field]);
  return total;
}
