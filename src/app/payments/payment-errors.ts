import { Injectable, inject } from '@angular/core';
import { MDesign } from '../frame/dialogs/m-design';
import { translate } from '../frame/filters/translate';

export interface PaymentError {
  errorCode?: string | number;
  error?: string;
  message?: string;
}

/** Tells shoppers of payments that failed. */
@Injectable({ providedIn: 'root' })
export class PaymentErrors {
  private readonly design = inject(MDesign);

  /** Says why a card wasn't charged. */
  async showPaymentErrorDialog({ errorCode, error, message }: PaymentError): Promise<void> {
    const reason = errorCode ? undefined : error || message;
    const advice = 'Please check your credit card details or contact your credit card provider';
    const content = reason ? [`${translate('Error received', ':')} ${reason}`, advice] : advice;
    await this.design.alert({ title: 'Payment error', content });
  }
}
