import { Component, inject } from '@angular/core';
import { MDesign } from '../../../frame/dialogs/m-design';
import { QvDialog } from '../../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../../../frame/filters/translate';

/** What the shopper has approved costs more, which takes a login. Closes with whether to go on. */
@Component({
  selector: 'qv-pre-sign-in-dialog',
  imports: [QvDialog, TranslatePipe],
  template: `
    <qv-dialog [heading]="'Sign-in & Pay' | translate" [close]="null">
      <p>{{ 'Some of the products you approved require additional payment' | translate }}</p>
      <p>{{ 'Please sign-in to your account, to safely complete the payment process' | translate }}</p>
      <button type="button" class="button" actions (click)="design.hide(true)">{{ 'Proceed' | translate }}</button>
      <button type="button" class="button second" actions (click)="design.hide(false)">
        {{ 'Back to products list' | translate }}
      </button>
    </qv-dialog>
  `,
  styles: 'p + p { margin-block-start: var(--s3); }',
})
export class PreSignInDialog {
  protected readonly design = inject(MDesign);
}
