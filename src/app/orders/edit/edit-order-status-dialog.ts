import { Component, inject, input } from '@angular/core';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../../frame/filters/translate';

/** Tells the status of an order that the shopper wants to edit. No screen opens this dialog so far. */
@Component({
  selector: 'qv-edit-order-status-dialog',
  imports: [QvDialog, TranslatePipe],
  template: `
    <qv-dialog [close]="null">
      <h2>
        {{ contentHeader() | translate }}
        <br />
        {{ contentTitle() | translate }}
      </h2>
      <button type="button" class="button" actions [disabled]="inProgress()" (click)="dialog.cancel()">
        {{ 'OK' | translate }}
      </button>
    </qv-dialog>
  `,
})
export class EditOrderStatusDialog {
  protected readonly dialog = inject(OpenDialog);
  readonly contentHeader = input.required<string>();
  readonly contentTitle = input('');
  readonly inProgress = input(false);
}
