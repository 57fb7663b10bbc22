import { Component, inject, input } from '@angular/core';
import { OpenDialog } from '../frame/dialogs/open-dialog';
import { QvDialog } from '../frame/dialogs/qv-dialog/qv-dialog';

/**
 * Tells the shopper that a gift card can't pay for some products. Closes with true to continue, "return-list" to go
 * back to the cart, or false for neither.
 */
@Component({
  selector: 'qv-gift-card-exclusive-message',
  imports: [QvDialog],
  template: `
    <qv-dialog [close]="close">
      <p>{{ message() }}</p>
      <button type="button" class="button" actions (click)="dialog.hide(true)">{{ continueButton() }}</button>
      <button type="button" class="button second" actions (click)="dialog.hide('return-list')">
        {{ returnButton() }}
      </button>
    </qv-dialog>
  `,
})
export class GiftCardExclusiveMessage {
  protected readonly dialog = inject(OpenDialog);
  readonly message = input.required<string>();
  readonly continueButton = input.required<string>();
  readonly returnButton = input.required<string>();

  protected readonly close = () => this.dialog.hide(false);
}
