import { Component, inject } from '@angular/core';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../../frame/filters/translate';

/**
 * Tells the shopper that another device is editing an order, and asks whether to join that edit. Closes with true or
 * false.
 */
@Component({
  selector: 'qv-update-order-dialog',
  imports: [QvDialog, TranslatePipe],
  template: `
    <qv-dialog [close]="null">
      <h2>{{ 'It seems you are editing your order on a different device/browser.' | translate }}</h2>
      <p>
        {{ 'Do you want to add the product to this new order or to the order that is being updated?' | translate }}
      </p>
      <button type="button" class="button" actions (click)="dialog.hide(true)">
        {{ 'Add to updated order' | translate }}
      </button>
      <button type="button" class="button second" actions (click)="dialog.hide(false)">
        {{ 'Add to new order' | translate }}
      </button>
    </qv-dialog>
  `,
  styles: 'p { margin-block-start: var(--s3); }',
})
export class UpdateOrderDialog {
  protected readonly dialog = inject(OpenDialog);
}
