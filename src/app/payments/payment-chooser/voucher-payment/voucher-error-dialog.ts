import { Component, inject, input } from '@angular/core';
import { Config } from '../../../frame/config/config';
import { MDesign } from '../../../frame/dialogs/m-design';
import { QvDialog } from '../../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../../../frame/filters/translate';

/** Why a voucher can't be used, and whom to ask. */
@Component({
  selector: 'voucher-error-dialog',
  imports: [QvDialog, TranslatePipe],
  template: `
    <qv-dialog [heading]="heading() | translate" [close]="null">
      <p>{{ text() | translate }}</p>
      @if (phone) {
        <p>
          {{ 'Customer service' | translate: ':' }}
          <bdi>{{ phone }}</bdi>
        </p>
      }
      <button type="button" class="button" actions (click)="design.hide()">{{ buttonText() | translate }}</button>
    </qv-dialog>
  `,
  styles: 'p + p { margin-block-start: var(--s3); }',
})
export class VoucherErrorDialog {
  protected readonly design = inject(MDesign);
  protected readonly phone = inject(Config).retailer?.contactPhone;
  readonly heading = input.required<string>();
  readonly text = input.required<string>();
  readonly buttonText = input.required<string>();
}
