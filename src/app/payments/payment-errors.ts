import { Injectable, inject } from '@angular/core';
import { MDesign } from '../frame/dialogs/m-design';
import type { PaymentError } from './payment-error-dialog/payment-error-dialog';

/** Tells shoppers of payments that failed. */
@Injectable({ providedIn: 'root' })
export class PaymentErrors {
  private readonly design = inject(MDesign);

  /** Says why a card wasn't charged. */
  async showPaymentErrorDialog(error?: PaymentError): Promise<void> {
    const load = () => import('./payment-error-dialog/payment-error-dialog').then(m => m.PaymentErrorDialog);
    await this.design.dialog({ load, inputs: { error } }).catch(() => undefined);
  }
}
