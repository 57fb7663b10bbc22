import { Component, inject } from '@angular/core';
import { type Entry, type Row, toRows } from '../../summary/rows';
import { SummaryRows, SummaryTotal } from '../../summary/summary-rows';
import type { Resplit } from '../ebt-payment/resplit';
import { ResplitSubmission } from '../ebt-payment/resplit-submission';
import { UpdateDraft } from '../update-draft';
import { UpdateSteps } from '../update-steps';

/** The step that shows how much each card pays of an updated order, before the update is sent. */
@Component({
  selector: 'qv-update-ebt-summary',
  imports: [SummaryRows, SummaryTotal],
  template: `
    @if (resplit; as resplit) {
      <section class="card">
        <dl [summaryRows]="costRows(resplit)"></dl>
        <summary-total [amount]="resplit.summary.finalTotal" />
        <dl [summaryRows]="payments(resplit)"></dl>
      </section>
    }
  `,
  styleUrl: '../../summary/summary.scss',
  host: { class: 'stack' },
  providers: [ResplitSubmission],
})
export class EBTSummaryCtrl {
  protected readonly resplit = inject(UpdateDraft).resplit;

  constructor() {
    const [steps, submission] = [inject(UpdateSteps), inject(ResplitSubmission)];
    const { resplit } = this;
    const back = () => steps.goTo('ebt-payment');
    steps.setStep({ back });
    if (!resplit) void back();
    else if (steps.checkOrderOrLeave()) {
      steps.setStep({ back, forward: () => submission.submit(resplit), button: 'CONFIRM UPDATE' });
    }
  }

  protected costRows({ summary, parts, amounts }: Resplit): Row[] {
    const { subTotal, deliveryFee, serviceFee, finalTax } = summary;
    return toRows([
      [true, 'Subtotal', subTotal],
      [deliveryFee, 'Delivery fee', deliveryFee],
      [serviceFee, 'Service fee', serviceFee],
      ...parts.map(({ title, shortValName }): Entry => {
        const { amount, deposit } = amounts[shortValName];
        return [amount && deposit, `${title} Weight debit`, deposit];
      }),
      [true, 'Tax', finalTax - amounts.total.taxSaved],
    ]);
  }

  protected payments({ summary, parts, entered, eligible }: Resplit): Row[] {
    return toRows([
      ...parts.map(({ key, isEnabled, title, valName }): Entry => {
        return [isEnabled && eligible[key].immutableWithTax, title, entered[valName] || 0];
      }),
      [true, 'Credit card', summary.creditCardReminder],
    ]);
  }
}
