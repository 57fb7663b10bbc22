import { Component, inject } from '@angular/core';
import { AnchorUISref, UISref } from '@uirouter/angular';
import { Config } from '../../../frame/config/config';
import { DELIVERY_TYPES } from '../../../areas/enums';
import { currency } from '../../../frame/filters/currency';
import { written } from '../../../frame/filters/dates';
import { FILTERS } from '../../../frame/filters/filters';
import { translate } from '../../../frame/filters/translate';
import { creditCardName } from '../../../frame/filters/words';
import type { Row } from '../../summary/rows';
import { SummaryRows } from '../../summary/summary-rows';
import { type EbtPartInfo, Resplit, toCents } from '../ebt-payment/resplit';
import { UpdateDraft } from '../update-draft';
import { UpdateSteps } from '../update-steps';

/** An order that an EBT card pays a part of has been updated. */
@Component({
  selector: 'qv-update-ebt-finish',
  imports: [AnchorUISref, FILTERS, SummaryRows, UISref],
  templateUrl: './ebt-finish.html',
  styleUrls: ['../../summary/summary.scss', './ebt-finish.scss'],
})
export class EBTFinishPaymentCtrl {
  protected readonly config = inject(Config);
  private readonly draft = inject(UpdateDraft);
  protected readonly resplit = this.draft.resplit;

  constructor() {
    const steps = inject(UpdateSteps);
    steps.begin({ isAlone: true });
    // Nothing was updated here.
    if (!this.resplit || this.draft.order) void steps.leave({ isCorrection: true });
  }

  protected deliveryText({ order }: Resplit): string {
    const { DELIVERY, PICKUP } = DELIVERY_TYPES;
    return { [DELIVERY]: 'Delivery', [PICKUP]: 'Pickup' }[order.branchDeliveryTypeId as 1] ?? '';
  }

  protected slotText({ slot: { shippingTimeFrom: from, shippingTimeTo: to } }: Resplit): string {
    if (!from || !to) return '';
    const day = translate(`day${new Date(from).getUTCDay()}`);
    return `${day} ${written(from, 'day')} ${written(from, 'time')} - ${written(to, 'time')}`;
  }

  protected costs({ items, summary, amounts }: Resplit): Row[] {
    const { subTotal, ebtWeightDeposit, deliveryFee, serviceFee, finalTax, finalTotal } = summary;
    return [
      row('Items', String(items)),
      row('Subtotal', subTotal + ebtWeightDeposit),
      ...(deliveryFee ? [row('Delivery fee', deliveryFee)] : []),
      ...(serviceFee ? [row('Service fee', serviceFee)] : []),
      row('Tax', toCents(finalTax - amounts.total.taxSaved)),
      { ...row('Total', finalTotal), kind: 'sum' },
    ];
  }

  protected ebtRows(resplit: Resplit): Row[] {
    const { parts, ebtCard } = resplit;
    return [
      ...(ebtCard ? [row('EBT card', masked(ebtCard.lastFourDigits))] : []),
      ...parts.filter(({ isEnabled }) => isEnabled).flatMap(part => changeRows(part, resplit)),
      ...balanceRows(resplit),
    ];
  }

  protected cardRows({ order, summary }: Resplit): Row[] {
    const digits = order.paymentData?.mainPayment?.lastFourDigits;
    return [
      ...(digits ? [row('Credit card', masked(digits))] : []),
      { ...row('Credit card charge', summary.creditCardReminder), kind: 'sum' },
    ];
  }
}

const row = (label: string, value: number | string): Row => ({
  label: creditCardName(translate(label)),
  amount: typeof value === 'string' ? value : currency(value),
});

/** A card's number, whose parts keep their order beside Hebrew. */
const masked = (digits: string) => `\u2066**** ${digits}\u2069`;

function changeRows({ id, title, previousPayment }: EbtPartInfo, { changes }: Resplit): Row[] {
  const change = changes.find(({ typeId }) => typeId === id);
  const before = previousPayment?.initialAmount;
  return [
    { ...row(`${title} Payment`, ''), kind: 'heading' },
    ...(before ? [row('Previous charge', before)] : []),
    change
      ? row(change.chargeType === 'charge' ? 'Current charge' : 'Refund', Math.abs(change.amount))
      : row('No charged/refund', ''),
  ];
}

/** What is on the card now. */
function balanceRows({ ebtBalance }: Resplit): Row[] {
  const { fsBalanceUpdated: snap, cbBalanceUpdated: cash } = ebtBalance ?? {};
  return [
    ...(snap === undefined ? [] : [row('cancel_order_updated_snap_balance', snap)]),
    ...(cash === undefined ? [] : [row('cancel_order_updated_cash_balance', cash)]),
  ];
}
