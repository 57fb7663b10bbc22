import { Component, inject, input } from '@angular/core';
import { Config } from '../../frame/config/config';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { FILTERS } from '../../frame/filters/filters';

/** What the retailer says to everybody who opens the shop: that it is closed, or some news. */
@Component({
  selector: 'site-notice',
  imports: [FILTERS, QvDialog],
  template: `
    <qv-dialog [close]="null">
      <div [class.page]="!ok()">
        @if (!ok() && config.retailerLogo; as logo) {
          <img [src]="logo | image" alt="" />
        }
        @if (html(); as html) {
          <div [class]="kind()" [innerHTML]="html | trustHtml"></div>
        } @else {
          <h2 [class]="kind()">{{ text() | translate }}</h2>
        }
      </div>
      @if (ok()) {
        <button type="button" class="button" actions (click)="dialog.hide()">{{ 'OK' | translate }}</button>
      }
    </qv-dialog>
  `,
  styles: `
    .page {
      display: grid;
      gap: var(--s6);
      place-content: center;
      min-height: 70dvh;
      text-align: center;
    }

    img {
      max-inline-size: 200px;
      margin: auto;
    }
  `,
})
export class SiteNotice {
  protected readonly config = inject(Config);
  protected readonly dialog = inject(OpenDialog);
  readonly kind = input.required<string>();
  /** Markup of the retailer's. */
  readonly html = input<string>();
  readonly text = input<string>();
  readonly ok = input(false);
}
