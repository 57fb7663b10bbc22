import type { EbtCard } from '../../../account/types';
import type { EbtEligible } from '../../../cart/ebt';
import type { CartTotals } from '../../../cart/types';
import { expectedTotal } from '../../../orders/amounts';
import type { CancelAnswer, EbtPayment, NewTimeSlot, Order } from '../../../orders/types';
import { calculateEBTAmounts } from '../../../payments/ebt-amounts';
import type { EbtBranchSettings } from '../../../payments/ebt-branch-settings';
import { PAYMENT_METHODS, PAYMENT_TYPES } from '../../../payments/methods';
import type { EbtCalculatedAmounts, EbtEntered, OrderPayment } from '../../../payments/types';

/** One of the two benefits on an EBT card, food stamps (SNAP) or cash, each of which can pay a part of an order. */
export interface EbtPartInfo {
  key: 'snap' | 'cash';
  id: typeof PAYMENT_TYPES.EBT_SNAP | typeof PAYMENT_TYPES.EBT_CASH;
  valName: keyof EbtEntered;
  shortValName: 'fs' | 'cb';
  title: string;
  previousPayment?: EbtPayment;
  isEnabled: boolean;
}

/** A further charge to the EBT card, or a refund, if an update changes what the card pays for the order. */
export type EbtChange = OrderPayment & { chargeType: 'charge' | 'refund'; amount: number };

/** What an updated order costs, and how much of that its credit card pays (`creditCardReminder`). */
export interface UpdateSums {
  subTotal: number;
  finalTax: number;
  deliveryFee: number;
  serviceFee: number;
  previousCharged: number;
  ebtSnapTaxSaved: number;
  ebtWeightDeposit: number;
  finalTotal: number;
  creditCardReminder: number;
}

/**
 * How the price of an updated order is divided between its EBT card and its credit card. Each step passes this on to
 * the next one.
 */
export interface Resplit {
  /** The sum of the quantities of all products. */
  items: number;
  summary: UpdateSums;
  changes: EbtChange[];
  parts: EbtPartInfo[];
  amounts: EbtCalculatedAmounts;
  eligible: EbtEligible;
  entered: EbtEntered;
  order: Order;
  ebtCard?: EbtCard;
  /** The slot of the order after the update. */
  slot: NewTimeSlot;
  ebtBalance?: CancelAnswer['ebtBalance'];
}

/**
 * Rounds to whole cents. Half a cent may be rounded down, because floating-point numbers are inexact: 1.005 becomes 1.
 */
export const roundToCents = (value: number): number => Number(value.toFixed(2));

const sumEntered = (entered: EbtEntered): number => (entered.fsAmount || 0) + (entered.cbAmount || 0);

export function ebtParts({ paymentData }: Order, allowed: EbtBranchSettings): EbtPartInfo[] {
  const { ebtSNAPPayment: snap, ebtCashPayment: cash } = paymentData ?? {};
  return [
    {
      key: 'snap',
      id: PAYMENT_TYPES.EBT_SNAP,
      valName: 'fsAmount',
      shortValName: 'fs',
      title: 'EBT SNAP',
      previousPayment: snap,
      isEnabled: !!snap || !!allowed.eBTSnapAllowed,
    },
    {
      key: 'cash',
      id: PAYMENT_TYPES.EBT_CASH,
      valName: 'cbAmount',
      shortValName: 'cb',
      title: 'EBT cash',
      previousPayment: cash,
      isEnabled: !!cash || !!allowed.eBTCashAllowed,
    },
  ];
}

/**
 * Some products can be paid with food stamps or with cash benefits. If one of the two (`key`) pays `amount`, lowers the
 * limit of the other one in the given object, so that no product is paid twice.
 */
function lowerOtherCap({ snap, cash }: EbtEligible, key: EbtPartInfo['key'], amount: number): void {
  const [own, other] = key === 'snap' ? [snap, cash] : [cash, snap];
  const shared = Math.max(0, amount - Math.max(0, roundToCents(own.immutableWithTax - other.immutableWithTax)));
  if (key === 'snap') {
    const taxRatio = snap.immutableWithTaxWithoutDeposit / snap.immutableWithoutTaxWithoutDeposit || 1;
    cash.totalWithTax = Math.max(0, roundToCents(cash.immutableWithTax - shared * taxRatio));
  } else snap.totalWithoutTax = Math.max(0, roundToCents(snap.immutableWithoutTax - shared));
}

/**
 * Returns how much food stamps and cash benefits may each pay, given what is entered for the other one. Also updates
 * these limits in `eligible`. Lowers the results if the card would otherwise pay more than the order costs, which
 * rounding can cause.
 */
export function lowerEligibleAndCalculateCaps(
  parts: EbtPartInfo[],
  order: Order,
  total: CartTotals,
  entered: EbtEntered,
  eligible: EbtEligible,
): Record<EbtPartInfo['key'], number> {
  for (const { key, valName } of parts) lowerOtherCap(eligible, key, entered[valName] || 0);
  const { snap, cash } = eligible;
  const caps = { snap: Math.min(snap.totalWithoutTax, snap.totalWithTax), cash: cash.totalWithTax };
  for (const { key, valName } of parts) {
    let over: number;
    do {
      const most = { ...entered, [valName]: caps[key] };
      over = roundToCents(sumEntered(most) - calculateUpdateSums(order, total, most, eligible).summary.finalTotal);
      if (over > 0) caps[key] = Math.max(0, roundToCents(caps[key] - over));
    } while (over > 0 && caps[key] > 0);
  }
  return caps;
}

/** Returns what the updated order costs. The credit card pays what the EBT card leaves. */
export function calculateUpdateSums(
  order: Order,
  total: CartTotals,
  entered: EbtEntered,
  eligible: EbtEligible,
): { summary: UpdateSums; amounts: EbtCalculatedAmounts } {
  const amounts = calculateEBTAmounts(entered, eligible);
  const subTotal = roundToCents(total.finalPriceWithoutTax);
  const finalTax = roundToCents(total.tax);
  const deliveryFee = roundToCents(total.deliveryCost.finalPriceWithTax);
  const serviceFee = roundToCents(total.serviceFee.finalPriceWithTax);
  const { taxSaved: ebtSnapTaxSaved, deposit: ebtWeightDeposit } = amounts.total;
  const finalTotal = roundToCents(subTotal + finalTax - ebtSnapTaxSaved + deliveryFee + serviceFee + ebtWeightDeposit);
  const summary = {
    ...{ subTotal, finalTax, deliveryFee, serviceFee, ebtSnapTaxSaved, ebtWeightDeposit, finalTotal },
    previousCharged: roundToCents(expectedTotal(order)) || 0,
    creditCardReminder: Math.max(0, roundToCents(finalTotal - sumEntered(entered))),
  };
  return { summary, amounts };
}

/** Returns the charges and refunds that turn the card's earlier payments for the order into the entered amounts. */
export function ebtChanges(parts: EbtPartInfo[], entered: EbtEntered, creditCardId?: number): EbtChange[] {
  return parts.flatMap(({ id, valName, previousPayment }) => {
    const amount = roundToCents((entered[valName] || 0) - (previousPayment?.preAuthAmount || 0));
    if (!amount) return [];
    const chargeType = amount > 0 ? 'charge' : 'refund';
    return { typeId: id, methodId: PAYMENT_METHODS.IDS.EBT, chargeType, amount, preAuthAmount: amount, creditCardId };
  });
}
