import { Component, OnInit, inject, input } from '@angular/core';
import { OpenDialog } from '../frame/dialogs/open-dialog';
import { QvDialog } from '../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe, translate } from '../frame/filters/translate';
import { FORM } from '../frame/widgets/checked';
import { TypedAs } from '../frame/widgets/typed-as';

/**
 * Asks the shopper for the number of a voucher. Closes with the voucher's balance, with `{ error, typed }` if the
 * balance can't be loaded, or with undefined if the shopper cancels.
 */
@Component({
  selector: 'qv-inner-payment-dialog',
  imports: [FORM, QvDialog, TranslatePipe, TypedAs],
  template: `
    <qv-dialog [heading]="'Your voucher details' | translate" [close]="null">
      <form id="voucher" novalidate (send)="getCardDetails()">
        <label class="field">
          <span>{{ 'Please enter your voucher number' | translate }}</span>
          <input
            #field="checked"
            name="cardNum"
            typedAs="code"
            dir="ltr"
            autocomplete="off"
            autocapitalize="characters"
            enterkeyhint="done"
            [check]="findNumberProblem"
            [(ngModel)]="cardNum"
            [placeholder]="'Voucher number' | translate"
          />
          <small [problemOf]="field"></small>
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
      <button type="button" class="button second" actions (click)="dialog.hide()">
        {{ 'Cancel' | translate }}
      </button>
    </qv-dialog>
  `,
  styles: 'p { margin-block-start: var(--s3); }',
})
export class InnerPaymentDialog implements OnInit {
  protected readonly dialog = inject(OpenDialog);
  protected inProgress = false;
  protected cardNum = '';
  protected readonly findNumberProblem = (cardNum: string) =>
    cardNum ? undefined : translate('Please enter your voucher number');
  readonly getGiftCardBalance = input.required<(cardNum: string) => Promise<unknown>>();
  /** The number that the shopper has typed in an earlier try. */
  readonly typed = input('');

  ngOnInit(): void {
    this.cardNum = this.typed();
  }

  protected async getCardDetails(): Promise<void> {
    this.inProgress = true;
    const balance = await this.getGiftCardBalance()(this.cardNum).catch(error => ({ error, typed: this.cardNum }));
    this.dialog.hide(balance);
  }
}
