import { Component, inject } from '@angular/core';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../../frame/filters/translate';

/** Sends the shopper to the mail box. */
@Component({
  selector: 'reset-mail-sent',
  imports: [QvDialog, TranslatePipe],
  template: `
    <qv-dialog>
      <p>{{ 'Please check your inbox and follow the instructions' | translate }}</p>
      <p class="hint">
        {{
          "If you haven't received an email, please check if you mistyped your email address or contact customer service"
            | translate
        }}
        <bdi>{{ contactPhone }}</bdi>
      </p>
      <button type="button" class="button" actions (click)="design.hide()">{{ 'OK' | translate }}</button>
    </qv-dialog>
  `,
  styles: '.hint { margin-block-start: var(--s2); }',
})
export class ResetMailSent {
  protected readonly design = inject(MDesign);
  protected readonly contactPhone = inject(Config).retailer?.contactPhone;
}
