import { Component, inject, input } from '@angular/core';
import { MDesign } from '../../dialogs/m-design';
import { QvDialog } from '../../dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../../filters/translate';
import { TrustHtmlPipe } from '../../filters/trust-html';

/** What the retailer says to everybody who opens the shop: that it is closed, or some news. */
@Component({
  selector: 'site-notice',
  imports: [QvDialog, TranslatePipe, TrustHtmlPipe],
  template: `
    <qv-dialog [close]="null">
      @if (html(); as html) {
        <div [class]="kind()" [innerHTML]="html | trustHtml"></div>
      } @else {
        <p [class]="kind()">{{ text() | translate }}</p>
      }
      @if (ok()) {
        <button type="button" class="button" actions (click)="design.hide()">{{ 'OK' | translate }}</button>
      }
    </qv-dialog>
  `,
})
export class SiteNotice {
  protected readonly design = inject(MDesign);
  readonly kind = input.required<string>();
  /** Markup of the retailer's. */
  readonly html = input<string>();
  readonly text = input<string>();
  readonly ok = input(false);
}
