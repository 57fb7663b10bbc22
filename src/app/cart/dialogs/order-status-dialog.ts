import { Component, inject, input } from '@angular/core';
import { MDesign } from '../../frame/dialogs/m-design';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../../frame/filters/translate';

/** Says why an order can't be edited any more. */
@Component({
  selector: 'qv-order-status-dialog',
  imports: [QvDialog, TranslatePipe],
  template: `
    <qv-dialog [heading]="heading() | translate" [close]="null">
      {{ text() | translate }}
      <button type="button" class="button" actions (click)="design.hide(true)">
        {{ 'Cancel update' | translate }}
      </button>
    </qv-dialog>
  `,
})
export class OrderStatusDialog {
  protected readonly design = inject(MDesign);
  readonly heading = input.required<string>();
  readonly text = input('');
}
