import { Component, inject, input } from '@angular/core';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../../frame/filters/translate';
import type { OtherCart } from '../types';

/** Says that the shopper has another cart. Returns whether to merge it into this one. */
@Component({
  selector: 'qv-other-cart-dialog',
  imports: [QvDialog, TranslatePipe],
  template: `
    <qv-dialog [close]="null">
      <h2>
        {{ 'you have an open cart with' | translate }}
        <strong>{{ otherCart().linesCount }} {{ 'products' | translate: otherCart().linesCount }}</strong>
        {{ 'somewhere else' | translate }}
      </h2>
      <p>{{ 'would you like to merge the two carts or continue using this cart' | translate: '?' }}</p>
      <button type="button" class="button" actions (click)="dialog.hide(true)">{{ 'merge carts' | translate }}</button>
      <button type="button" class="button second" actions (click)="dialog.hide(false)">
        {{ 'continue with this cart' | translate }}
      </button>
    </qv-dialog>
  `,
  styles: 'p { margin-block-start: var(--s3); }',
})
export class OtherCartDialog {
  protected readonly dialog = inject(OpenDialog);
  readonly otherCart = input.required<OtherCart>();
}
