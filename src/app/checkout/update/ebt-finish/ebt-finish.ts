/*
 * Shows the outcome of a finished update: delivery type, slot, costs, EBT charges and the credit
 * card charge. All of it comes from the one `Resplit` that `ResplitSubmission` leaves in the
 * draft, so nothing is recalculated from the cart here. The methods turn that object into text or
 * rows for the template, and each row entry starts with its condition.
 */
import { Component, inject } from '@angular/core';
import { DELIVERY_TYPES } from '../../../areas/enums';
import { formatMoment } from '../../../frame/filters/dates';
import { TranslatePipe, translate } from '../../../frame/filters/translate';
import { Outcome } from '../../outcome';
import { type Entry, type Row, toRows } from '../../summary/rows';
import { SummaryRows } from '../../summary/summary-rows';
import { type EbtPartInfo, Resplit, roundToCents } from '../ebt-payment/resplit';
import { UpdateDraft } from '../update-draft';
import { UpdateSteps } from '../update-steps';

/** Confirms the update of an order that is paid in part by an EBT card. */
@Component({
  selector: 'qv-update-ebt-finish',
  imports: [Outcome, SummaryRows, TranslatePipe],
  templateUrl: './ebt-finish.html',
  styles: `
    h2 {
      font-size: var(--size-m);
    }

    p > bdi {
      white-space: nowrap;
    }
  `,
})
export class EBTFinishPaymentCtrl {
  private readonly draft = inject(UpdateDraft);
  /**
   * Read once, when the screen is created. It can still be undefined while the constructor's
   * redirect runs.
   */
  protected readonly resplit = this.draft.resplit;

  constructor() {
    const steps = inject(UpdateSteps);
    steps.setStep({ isAlone: true });
    // Leaves this screen if there is no update to confirm, for example after a reload.
    if (!this.resplit || this.draft.order) void steps.leave({ isCorrection: true });
  }

  protected getDeliveryTypeName({ order }: Resplit): string {
    const { DELIVERY, PICKUP } = DELIVERY_TYPES;
    // The cast only satisfies the type checker. A missing or different delivery type gives an
    // empty string.
    return { [DELIVERY]: 'Delivery', [PICKUP]: 'Pickup' }[order.branchDeliveryTypeId as 1] ?? '';
  }

  protected slotText({ slot: { shippingTimeFrom: from, shippingTimeTo: to } }: Resplit): string {
    if (!from || !to) return '';
    // `getUTCDay` returns 0 for Sunday to 6 for Saturday, whatever the browser's time zone, so the
    // keys run from `day0` to `day6`.
    const day = translate(`day${new Date(from).getUTCDay()}`);
    return `${day} ${formatMoment(from, 'day')} ${formatMoment(from, 'time')} - ${formatMoment(to, 'time')}`;
  }

  protected costRows({ items, summary, amounts }: Resplit): Row[] {
    const { subTotal, ebtWeightDeposit, deliveryFee, serviceFee, finalTax, finalTotal } = summary;
    // The rows add up to the total: with a subtotal of 50, a deposit of 1, a delivery fee of 5 and
    // a tax of 4 of which 1.50 is saved, they show 51, 5 and 2.50, and the total is 58.50.
    return toRows([
      [true, 'Items', String(items)],
      [true, 'Subtotal', subTotal + ebtWeightDeposit],
      [deliveryFee, 'Delivery fee', deliveryFee],
      [serviceFee, 'Service fee', serviceFee],
      [true, 'Tax', roundToCents(finalTax - amounts.total.taxSaved)],
      [true, 'Total', finalTotal, { kind: 'sum' }],
    ]);
  }

  protected ebtRows(resplit: Resplit): Row[] {
    const { parts, ebtBalance, ebtCard } = resplit;
    // Without an answer about balances both values are undefined. The conditions below compare
    // with undefined, so that a balance of 0 still counts.
    const { fsBalanceUpdated: snap, cbBalanceUpdated: cash } = ebtBalance ?? {};
    return toRows([
      [ebtCard, 'EBT card', maskedNumber(ebtCard?.lastFourDigits)],
      ...parts.filter(({ isEnabled }) => isEnabled).flatMap(part => chargeEntries(part, resplit)),
      // The new balances of the card.
      [snap !== undefined, 'cancel_order_updated_snap_balance', snap ?? 0],
      [cash !== undefined, 'cancel_order_updated_cash_balance', cash ?? 0],
    ]);
  }

  protected cardRows({ order, summary }: Resplit): Row[] {
    const digits = order.paymentData?.mainPayment?.lastFourDigits;
    return toRows([
      [digits, 'Credit card', maskedNumber(digits)],
      [true, 'Credit card charge', summary.creditCardReminder, { kind: 'sum' }],
    ]);
  }
}

/**
 * Returns the last digits of a card after four asterisks. The control characters keep the asterisks before the digits
 * in Hebrew texts.
 */
const maskedNumber = (digits?: string) => `\u2066**** ${digits}\u2069`;

/**
 * `ebtChanges` leaves out parts whose amount stays the same, so finding no change means neither a
 * charge nor a refund. Refunds are negative there: going from 40 to 30 gives -10, shown as a
 * refund of 10.
 */
function chargeEntries({ id, title, previousPayment }: EbtPartInfo, { changes }: Resplit): Entry[] {
  const change = changes.find(({ typeId }) => typeId === id);
  const before = previousPayment?.initialAmount;
  return [
    [true, `${title} Payment`, '', { kind: 'heading' }],
    [before, 'Previous charge', before ?? 0],
    change
      ? [true, change.chargeType === 'charge' ? 'Current charge' : 'Refund', Math.abs(change.amount)]
      : [true, 'No charged/refund', ''],
  ];
}
