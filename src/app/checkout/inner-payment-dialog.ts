import { Component, inject, input } from '@angular/core';
import { MDesign } from '../frame/dialogs/m-design';
import { QvDialog } from '../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../frame/filters/translate';

/** Takes a voucher's number. Closes with its balance, with `{ error }` when that can't be had, or with nothing. */
@Component({
  selector: 'qv-inner-payment-dialog',
  imports: [QvDialog, TranslatePipe],
  template: `
    <qv-dialog [heading]="'Your voucher details' | translate" [close]="null">
      <form id="voucher" (submit)="$event.preventDefault(); getCardDetails(number.value)">
        <label class="field">
          <span>{{ 'please enter your voucher number' | translate }}</span>
          <input
            #number
            name="cardNum"
            autocomplete="off"
            inputmode="numeric"
            [placeholder]="'Voucher number' | translate"
          />
        </label>
      </form>
      <p class="hint">
        {{
          'If your voucher is a plastic card, please keep it in your possession until receiving your order' | translate
        }}
      </p>
      <button type="submit" form="voucher" class="button" actions [disabled]="inProgress" [attr.aria-busy]="inProgress">
        {{ 'Confirm' | translate }}
      </button>
      <button type="button" class="button second" actions (click)="design.hide()">
        {{ 'Cancel' | translate }}
      </button>
    </qv-dialog>
  `,
  styles: 'p { margin-block-start: var(--s3); }',
})
export class InnerPaymentDialog {
  protected readonly design = inject(MDesign);
  private readonly own = this.design.activeDialog;
  protected inProgress = false;
  /** Asks for a voucher's balance by its number. */
  readonly getGiftCardBalance = input.required<(cardNum: string) => Promise<unknown>>();

  protected async getCardDetails(cardNum: string): Promise<void> {
    this.inProgress = true;
    const balance = await this.getGiftCardBalance()(cardNum).catch(error => ({ error }));
    this.design.hide(balance, this.own);
  }
}
