import { Component, inject, input } from '@angular/core';
import { MDesign } from '../../frame/dialogs/m-design';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../../frame/filters/translate';
import { QvCartLine } from '../cart-line/cart-line';
import type { CartLine } from '../types';

/** Lines that aren't sold on the day of the delivery: answers when the shopper goes on without them. */
@Component({
  selector: 'qv-sell-date-dialog',
  imports: [QvCartLine, QvDialog, TranslatePipe],
  template: `
    <qv-dialog [heading]="'The following products are not available on this chosen time.' | translate">
      <p>{{ 'If you continue, they will be removed from your cart.' | translate }}</p>
      @for (line of lines(); track line.id) {
        <cart-line [line]="line" isReadOnly />
      }
      <button type="button" class="button" actions (click)="design.hide()">{{ 'OK, CONTINUE' | translate }}</button>
    </qv-dialog>
  `,
  styles: 'cart-line { padding-inline: 0; }',
})
export class SellDateDialog {
  protected readonly design = inject(MDesign);
  readonly lines = input.required<CartLine[]>();
}
