import { Component, inject, input } from '@angular/core';
import { MDesign } from '../../frame/dialogs/m-design';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../../frame/filters/translate';
import { TrustHtmlPipe } from '../../frame/filters/trust-html';

/** Explains the delivery fee. */
@Component({
  selector: 'qv-delivery-fee-info-dialog',
  imports: [QvDialog, TranslatePipe, TrustHtmlPipe],
  template: `
    <qv-dialog [close]="null">
      <div class="markup" dir="auto" [innerHTML]="text() | trustHtml"></div>
      <button type="button" class="button" actions (click)="design.cancel()">{{ 'CLOSE' | translate }}</button>
    </qv-dialog>
  `,
})
export class DeliveryFeeInfoDialog {
  protected readonly design = inject(MDesign);
  /** The retailer's own text may hold markup. */
  readonly text = input.required<string>();
}
