import { Component, inject, input } from '@angular/core';
import { ChosenArea } from '../areas/chosen-area';
import { Config } from '../frame/config/config';
import { OpenDialog } from '../frame/dialogs/open-dialog';
import { QvDialog } from '../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../frame/filters/translate';

/**
 * Tells the shopper that the payment for a change of their order has failed. The store has made this change, and the
 * shopper has approved it. Closes with true if they want to try again.
 */
@Component({
  selector: 'qv-user-confirmation-error-dialog',
  imports: [QvDialog, TranslatePipe],
  template: `
    <qv-dialog [heading]="'An error occurred while processing the payment' | translate" [close]="null">
      <p>{{ 'Try again or check your payment method details' | translate }}</p>
      @if (errorMessage()) {
        <p class="problem">{{ 'Error' | translate: ':' }} {{ errorMessage() | translate }}</p>
      }
      @if (phone) {
        <p>
          {{ 'Customer service' | translate: ':' }}
          <a [href]="'tel:' + phone">
            <bdi>{{ phone }}</bdi>
          </a>
        </p>
      }
      <button type="button" class="button" actions (click)="dialog.hide(true)">{{ 'Try again' | translate }}</button>
      <button type="button" class="button second" actions (click)="dialog.hide(false)">
        {{ 'Cancel' | translate }}
      </button>
    </qv-dialog>
  `,
  styles: 'p + p { margin-block-start: var(--s3); }',
})
export class UserConfirmationErrorDialog {
  private readonly chosen = inject(ChosenArea);
  private readonly config = inject(Config);
  protected readonly dialog = inject(OpenDialog);
  protected readonly phone = this.config.retailer?.contactPhone || this.chosen.branch?.phone;
  /** The reason that the back end gives, if any. */
  readonly errorMessage = input<string>();
}
