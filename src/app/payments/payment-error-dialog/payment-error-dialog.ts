import { Component, inject, input } from '@angular/core';
import { MDesign } from '../../frame/dialogs/m-design';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../../frame/filters/translate';

export interface PaymentError {
  errorCode?: string | number;
  error?: string;
  message?: string;
}

@Component({
  selector: 'qv-payment-error-dialog',
  imports: [QvDialog, TranslatePipe],
  template: `
    <qv-dialog [heading]="'Payment error' | translate" [close]="null">
      @if (reason(); as reason) {
        <p>{{ 'Error received' | translate: ':' }} {{ reason }}</p>
      }
      <p>{{ 'Please check your credit card details or contact your credit card provider' | translate }}</p>
      <button type="button" class="button" actions (click)="design.hide()">{{ 'OK' | translate }}</button>
    </qv-dialog>
  `,
  styles: 'p + p { margin-block-start: var(--s3); }',
})
export class PaymentErrorDialog {
  protected readonly design = inject(MDesign);
  readonly error = input<PaymentError>();

  protected reason(): string | undefined {
    const { errorCode, error, message } = this.error() ?? {};
    return errorCode ? undefined : error || message;
  }
}
