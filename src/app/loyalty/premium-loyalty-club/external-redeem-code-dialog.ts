import { Component, input } from '@angular/core';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { RetailerTextPipe } from '../../frame/filters/retailer-text';
import { QvBarcode } from '../../frame/widgets/barcode';
import type { PageContent } from '../types';

/** A dialog with the code with which a member pays with points in other shops. */
@Component({
  selector: 'external-redeem-code-dialog',
  imports: [QvBarcode, QvDialog, RetailerTextPipe],
  template: `
    @let texts = content();
    <qv-dialog
      [heading]="texts.isButtonTextOn ? (texts.buttonText | retailerText: 'Your personal payment code') : undefined"
    >
      <div class="code" [style.color]="texts.popupColor">
        @if (picture(); as picture) {
          <img class="ground" alt="" [src]="picture" />
        }
        <qv-barcode [text]="code()" />
        @if (texts.isPopupTextOn) {
          <p>
            {{ texts.popupText | retailerText: 'The code is only valid for the next 30 minutes' }}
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
  readonly code = input.required<string>();
  readonly content = input.required<PageContent>();
  readonly picture = input<string>();
}
