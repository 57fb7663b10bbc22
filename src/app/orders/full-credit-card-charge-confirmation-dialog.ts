import { Component, Injectable, inject } from '@angular/core';
import { MDesign } from '../frame/dialogs/m-design';
import { QvDialog } from '../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../frame/filters/translate';

/** Asks whether a credit card pays all, as no amount was entered for the EBT card. */
@Component({
  selector: 'qv-full-credit-card-charge-confirmation',
  imports: [QvDialog, TranslatePipe],
  template: `
    <qv-dialog [heading]="'confirm_full_credit_card_charge_title' | translate" [close]="decline">
      <p>{{ 'confirm_full_credit_card_charge_content' | translate }}</p>
      <button type="button" class="button" actions (click)="design.hide(true)">
        {{ 'confirm_full_credit_card_charge_content_btn_confirm' | translate }}
      </button>
      <button type="button" class="button second" actions (click)="decline()">
        {{ 'confirm_full_credit_card_charge_content_btn_back' | translate }}
      </button>
    </qv-dialog>
  `,
})
export class FullCreditCardChargeConfirmation {
  protected readonly design = inject(MDesign);
  protected readonly decline = () => this.design.hide(false);
}

@Injectable({ providedIn: 'root' })
export class FullCreditCardChargeConfirmationDialog {
  private readonly design = inject(MDesign);

  /** Whether the shopper agrees. */
  show(): Promise<boolean> {
    return this.design.dialog({ load: async () => FullCreditCardChargeConfirmation });
  }
}
