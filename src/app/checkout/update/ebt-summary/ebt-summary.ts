import { Component, inject } from '@angular/core';
import { currency } from '../../../frame/filters/currency';
import { translate } from '../../../frame/filters/translate';
import { creditCardName } from '../../../frame/filters/words';
import type { Row } from '../../summary/rows';
import { SummaryRows, SummaryTotal } from '../../summary/summary-rows';
import type { Resplit } from '../ebt-payment/resplit';
import { ResplitSubmission } from '../ebt-payment/resplit-submission';
import { UpdateDraft } from '../update-draft';
import { UpdateSteps } from '../update-steps';

/** Shows how the EBT card and the credit card divide a changed order, before it is updated. */
@Component({
  selector: 'qv-update-ebt-summary',
  imports: [SummaryRows, SummaryTotal],
  template: `
    @if (resplit; as resplit) {
      <section class="card">
        <dl [summaryRows]="costs(resplit)"></dl>
        <summary-total [amount]="resplit.summary.finalTotal" />
        <dl [summaryRows]="payments(resplit)"></dl>
      </section>
    }
  `,
  styleUrl: '../../summary/summary.scss',
  providers: [ResplitSubmission],
})
export class EBTSummaryCtrl {
  protected readonly resplit = inject(UpdateDraft).resplit;

  constructor() {
    const [steps, submission] = [inject(UpdateSteps), inject(ResplitSubmission)];
    const { resplit } = this;
    const back = () => steps.goTo('ebt-payment');
    steps.begin({ back });
    if (!resplit) void back();
    else if (steps.checkOrder()) {
      steps.begin({ back, forward: () => submission.submit(resplit), button: 'CONFIRM UPDATE' });
    }
  }

  protected costs({ summary, parts, amounts }: Resplit): Row[] {
    const { subTotal, deliveryFee, serviceFee, finalTax } = summary;
    const debits = parts.map(({ title, shortValName }) => {
      const { amount, deposit } = amounts[shortValName];
      return row(`${title} Weight debit`, amount && deposit);
    });
    return [
      row('Subtotal', subTotal),
      ...[row('Delivery fee', deliveryFee), row('Service fee', serviceFee), ...debits].filter(({ sum }) => sum),
      row('Tax', finalTax - amounts.total.taxSaved),
    ];
  }

  protected payments({ summary, parts, entered, eligible }: Resplit): Row[] {
    return [
      ...parts
        .filter(({ key, isEnabled }) => isEnabled && eligible[key].immutableWithTax)
        .map(({ title, valName }) => row(title, entered[valName] || 0)),
      row('Credit card', summary.creditCardReminder),
    ];
  }
}

const row = (label: string, sum: number): Row & { sum: number } => ({
  label: creditCardName(translate(label)),
  amount: currency(sum),
  sum,
});
