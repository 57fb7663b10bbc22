import { Component, DestroyRef, inject } from '@angular/core';
import { User } from '../../../account/user';
import { Config } from '../../../frame/config/config';
import { Events } from '../../../frame/events';
import { currency } from '../../../frame/filters/currency';
import { FILTERS } from '../../../frame/filters/filters';
import { translate } from '../../../frame/filters/translate';
import { PAYMENT_METHODS } from '../../../payments/methods';
import { type Row, costRows, paymentMethodText, paymentRows, savingRows } from '../../summary/rows';
import { SummaryRows, SummaryTotal } from '../../summary/summary-rows';
import { submitButtonText } from '../../submit-button';
import { UpdateDraft } from '../update-draft';
import { UpdateSteps } from '../update-steps';
import { ChangeSums } from './change-sums';
import { UpdateSubmission } from './update-submission';

/**
 * The step that shows what the updated order costs and how much of that has been paid, and lets the shopper pay the
 * rest.
 */
@Component({
  selector: 'qv-update-summary',
  imports: [FILTERS, SummaryRows, SummaryTotal],
  templateUrl: './summary.html',
  styleUrls: ['../../summary/rows.scss', '../../summary/summary.scss'],
  host: { class: 'stack' },
  providers: [ChangeSums, UpdateSubmission],
})
export class UpdateOrderSummaryCtrl {
  protected readonly config = inject(Config);
  protected readonly draft = inject(UpdateDraft);
  protected readonly sums = inject(ChangeSums);
  protected readonly user = inject(User);

  protected readonly costRows = costRows;
  protected readonly savingRows = savingRows;

  constructor() {
    const [steps, submission] = [inject(UpdateSteps), inject(UpdateSubmission)];
    const { draft, sums } = this;
    const openPaymentStep = () => steps.goTo('payment');
    if (!draft.paymentDetails) {
      void openPaymentStep();
      return;
    }
    if (!steps.checkOrderOrLeave()) return;
    sums.limitEbtAmounts();
    inject(Events).on('cart.update.complete', () => sums.limitEbtAmounts(), inject(DestroyRef));
    const isChosen = draft.paymentDetails.paymentMethod !== PAYMENT_METHODS.NAMES.CUSTOMER_CREDIT;
    steps.setStep({
      name: 'Summary',
      back: isChosen ? openPaymentStep : steps.exit,
      forward: () => submission.submit(),
      button: submitButtonText(draft.paymentDetails.paymentMethod, draft.isRememberCreditCardsMode),
      due: () => sums.amountDue,
    });
  }

  protected get chargeRows(): Row[] {
    const { previousCharge, charged, amountDue } = this.sums;
    return [
      { label: translate('Payment method'), amount: paymentMethodText(charged.payment?.paymentMethod) },
      ...(charged.ebt ? paymentRows(charged) : []),
      { label: translate('Previously charged'), amount: currency(previousCharge) },
      { label: translate('Remaining balance'), amount: currency(amountDue) },
    ];
  }
}
