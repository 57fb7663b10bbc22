import { Component, inject } from '@angular/core';
import { MDesign } from '../frame/dialogs/m-design';
import { QvDialog } from '../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../frame/filters/translate';

/** Explains the deposit that an EBT card pays for weighed products. */
@Component({
  selector: 'qv-ebt-weight-debit-disclaimer-dialog',
  imports: [QvDialog, TranslatePipe],
  template: `
    <qv-dialog [heading]="'Weight debit' | translate" [close]="null">
      <p>{{ 'Products purchased by weight.' | translate }}</p>
      <p>
        {{
          'When purchasing weighted products with SNAP, a 10% surcharge will be added to your order total. This amount will cover any possible overage from the ordered weight versus the final weight based on what was available to be collected.'
            | translate
        }}
      </p>
      <p>
        {{
          'Any refund due because of this added amount will be refunded to your EBT card once the order is finalized.'
            | translate
        }}
      </p>
      <button type="button" class="button" actions (click)="design.hide()">{{ 'Close' | translate }}</button>
    </qv-dialog>
  `,
  styles: 'p + p { margin-block-start: var(--s3); }',
})
export class EbtWeightDebitDisclaimerDialog {
  protected readonly design = inject(MDesign);
}
