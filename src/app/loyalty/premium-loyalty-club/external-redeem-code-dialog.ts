import { Component, inject, input } from '@angular/core';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { Config } from '../../frame/config/config';
import { TranslatePipe } from '../../frame/filters/translate';
import { QvBarcode } from '../../frame/widgets/barcode';
import type { PageContent } from '../types';

/** The code with which a member pays elsewhere. */
@Component({
  selector: 'external-redeem-code-dialog',
  imports: [QvBarcode, QvDialog, TranslatePipe],
  template: `
    @let texts = content();
    @let culture = config.language.culture;
    <qv-dialog
      [heading]="
        texts.isButtonTextOn ? texts.buttonText?.[culture] || ('Your personal payment code' | translate) : undefined
      "
    >
      <div class="code" [style.color]="texts.popupColor">
        @if (picture(); as picture) {
          <img class="ground" alt="" [src]="picture" />
        }
        <qv-barcode [text]="code()" />
        @if (texts.isPopupTextOn) {
          <p>
            {{ texts.popupText?.[culture] || ('The code is only valid for the next 30 minutes' | translate) }}
          </p>
        }
      </div>
    </qv-dialog>
  `,
  styles: `
    .code {
      position: relative;
      display: grid;
      gap: var(--s3);
      place-items: center;
      padding: var(--s4);
      overflow: hidden;
      border-radius: var(--radius);
      isolation: isolate;
      text-align: center;
    }
  `,
})
export class ExternalRedeemCodeDialog {
  protected readonly config = inject(Config);
  readonly code = input.required<string>();
  readonly content = input.required<PageContent>();
  readonly picture = input<string>();
}
