import { Component, inject } from '@angular/core';
import { Config } from '../../frame/config/config';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../../frame/filters/translate';

/** Tells the shopper to look for the e-mail with the code. */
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
      <button type="button" class="button" actions (click)="dialog.hide()">{{ 'OK' | translate }}</button>
    </qv-dialog>
  `,
  styles: `
    .hint {
      margin-block-start: var(--s2);
    }

    bdi {
      white-space: nowrap;
    }
  `,
})
export class ResetMailSent {
  protected readonly dialog = inject(OpenDialog);
  protected readonly contactPhone = inject(Config).retailer?.contactPhone;
}
