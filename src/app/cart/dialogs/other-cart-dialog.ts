import { Component, inject, input } from '@angular/core';
import { MDesign } from '../../frame/dialogs/m-design';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../../frame/filters/translate';
import { cartText } from '../cart-text';
import type { OtherCart } from '../types';

/** The shopper has another cart: answers whether its lines join this one. */
@Component({
  selector: 'qv-other-cart-dialog',
  imports: [QvDialog, TranslatePipe],
  template: `
    <qv-dialog [close]="null">
      <h2>
        {{ text('you have an open cart with') }}
        <strong>{{ otherCart().linesCount }} {{ 'products' | translate }}</strong>
        {{ 'somewhere else' | translate }}
      </h2>
      <p>{{ text('would you like to merge the two carts or continue using this cart') }}?</p>
      <button type="button" class="button" actions (click)="design.hide(true)">{{ text('merge carts') }}</button>
      <button type="button" class="button second" actions (click)="design.hide(false)">
        {{ text('continue with this cart') }}
      </button>
    </qv-dialog>
  `,
  styles: 'p { margin-block-start: var(--s3); }',
})
export class OtherCartDialog {
  protected readonly design = inject(MDesign);
  protected readonly text = cartText;
  readonly otherCart = input.required<OtherCart>();
}
