import { Component, DestroyRef, OnInit, inject, input } from '@angular/core';
import { Api } from '../../frame/api/api';
import { Config } from '../../frame/config/config';
import { CONFIGURATION } from '../../frame/config/configuration';
import type { RetailerSettings } from '../../frame/config/types';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { FILTERS } from '../../frame/filters/filters';
import { quietly } from '../../frame/quietly';
import { Reload } from '../../frame/reload';
import { onReturnOrReconnect } from '../../frame/when-back';

const ASK_EVERY = 3 * 60_000;

/** A notice from the retailer to everybody who opens the shop: that it is closed, or some news. */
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
          <div class="markup" dir="auto" [class]="kind()" [innerHTML]="html | trustHtml"></div>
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

      ::ng-deep :is(ul, ol) {
        list-style-position: inside;
      }
    }

    img {
      max-inline-size: 200px;
      margin: auto;
    }
  `,
})
export class SiteNotice implements OnInit {
  private readonly api = inject(Api);
  protected readonly config = inject(Config);
  private readonly destroyRef = inject(DestroyRef);
  protected readonly dialog = inject(OpenDialog);
  private readonly reload = inject(Reload);
  readonly kind = input.required<string>();
  /** The retailer's own markup, shown instead of `text`. */
  readonly html = input<string>();
  readonly text = input<string>();
  readonly ok = input(false);

  constructor() {
    onReturnOrReconnect(() => this.reloadIfStatusChanged());
  }

  ngOnInit(): void {
    const timer = setInterval(() => void this.reloadIfStatusChanged(), ASK_EVERY);
    this.destroyRef.onDestroy(() => clearInterval(timer));
  }

  /** Reloads the app if the status of a closed shop has changed, so that the shopper doesn't have to. */
  private async reloadIfStatusChanged(): Promise<void> {
    if (this.ok()) return;
    const now = await quietly(this.api.request<RetailerSettings>(CONFIGURATION, { fireAndForgot: true }));
    if (now?.id && !this.destroyRef.destroyed && now.status && now.status !== this.config.status) this.reload.reload();
  }
}
