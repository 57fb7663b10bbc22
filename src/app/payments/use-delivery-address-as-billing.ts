import { Component, inject, input } from '@angular/core';
import { OpenDialog } from '../frame/dialogs/open-dialog';
import { QvDialog } from '../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../frame/filters/translate';

/**
 * Asks the shopper whether the payment provider may use their delivery address as the billing address. The result is
 * true or false, unless the shopper cancels.
 */
@Component({
  selector: 'qv-use-delivery-address-as-billing',
  imports: [QvDialog, TranslatePipe],
  template: `
    <qv-dialog [heading]="'Add your credit/debit card' | translate" [close]="null">
      <label class="check">
        <input #sendUserAddress type="checkbox" />
        <span>
          <b>{{ 'Use my delivery address as my billing address*' | translate }}</b>
          <br />
          <bdi>{{ compiledUserAddress() }}</bdi>
        </span>
      </label>
      <p class="hint">
        {{ '*By checking this option you approve transfer of your address data to the payment provider' | translate }}
      </p>
      <button type="button" class="button" actions (click)="dialog.hide(sendUserAddress.checked)">
        {{ 'Continue' | translate }}
      </button>
      <button type="button" class="button second" actions (click)="dialog.cancel()">{{ 'Cancel' | translate }}</button>
    </qv-dialog>
  `,
  styles: 'p { margin-block-start: var(--s3); }',
})
export class UseDeliveryAddressAsBilling {
  protected readonly dialog = inject(OpenDialog);
  readonly compiledUserAddress = input.required<string>();
}
