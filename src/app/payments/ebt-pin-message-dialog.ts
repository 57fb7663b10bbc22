import { Component, inject, input } from '@angular/core';
import { MDesign } from '../frame/dialogs/m-design';
import { QvDialog } from '../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../frame/filters/translate';
import { QvIcon } from '../frame/icons/icon';
import { PAYMENT_TYPES, type PaymentType } from './methods';

/** Comes before each page that asks for an EBT card's PIN. Cancelled, that page isn't to open. */
@Component({
  selector: 'qv-ebt-pin-message-dialog',
  imports: [QvDialog, QvIcon, TranslatePipe],
  template: `
    <qv-dialog
      [heading]="
        ('Authorize your' | translate) + ' ' + ((paymentType() === EBT_SNAP ? 'EBT SNAP' : 'EBT cash') | translate)
      "
    >
      <p>
        <qv-icon name="qv-icons-ebt-card-asterisks" />
        {{ 'Enter your PIN on the next screen' | translate }}
      </p>
      <button type="button" class="button" actions (click)="design.hide()">
        {{ 'Proceed to PIN code' | translate }}
      </button>
    </qv-dialog>
  `,
  styles: `
    p {
      display: flex;
      gap: var(--s3);
      align-items: center;
    }
  `,
})
export class EbtPinMessageDialog {
  protected readonly design = inject(MDesign);
  protected readonly EBT_SNAP = PAYMENT_TYPES.EBT_SNAP;
  readonly paymentType = input.required<PaymentType>();
}
