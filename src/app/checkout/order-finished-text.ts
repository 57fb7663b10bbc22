import { Component, inject, input } from '@angular/core';
import { MDesign } from '../frame/dialogs/m-design';
import { QvDialog } from '../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../frame/filters/translate';
import { TrustHtmlPipe } from '../frame/filters/trust-html';

/** What the retailer wants read before an order is placed. */
@Component({
  selector: 'qv-order-finished-text',
  imports: [QvDialog, TranslatePipe, TrustHtmlPipe],
  template: `
    <qv-dialog [close]="null">
      <div class="markup" dir="auto" [innerHTML]="orderFinishedText() | trustHtml"></div>
      <button type="button" class="button" actions (click)="design.hide()">{{ 'OK' | translate }}</button>
    </qv-dialog>
  `,
})
export class OrderFinishedText {
  protected readonly design = inject(MDesign);
  readonly orderFinishedText = input.required<string>();
}
