import { Component, DestroyRef, inject } from '@angular/core';
import { StateService, TransitionService } from '@uirouter/angular';
import { Retailer } from '../../frame/config/retailer';
import type { RetailerSettings } from '../../frame/config/types';
import { CONTENT_HOST } from '../../frame/content-host';
import { image } from '../../frame/filters/image';
import { TranslatePipe } from '../../frame/filters/translate';
import { onDevice } from '../../frame/kept';
import { Root } from '../../frame/root';
import { IconButton } from '../../frame/widgets/icon-button';

const CLOSED_KEY = 'installAppShown';

/**
 * A banner for the retailer's phone app, on the home screen of the web shop. After the shopper has closed it, it
 * usually doesn't appear on this device again.
 */
@Component({
  selector: 'install-app',
  imports: [IconButton, TranslatePipe],
  template: `
    @if (data; as app) {
      <aside>
        <button icon="qv-icons-close-small" label="Close" (click)="closeMsg()"></button>
        <a target="_blank" [href]="app.downloadUrl">
          <img alt="" width="44" height="44" [src]="app.logo" />
          <span>
            <b>{{ app.name }}</b>
            <small>{{ 'Online grocery service' | translate }}</small>
            <small>{{ 'Download' | translate }}</small>
          </span>
          <b class="get" [innerHTML]="'Get<br>the app' | translate"></b>
        </a>
      </aside>
    }
  `,
  styles: `
    aside {
      display: flex;
      align-items: center;
      padding-inline: max(0px, 50% - 600px) max(var(--s4), 50% - 600px);
      border-block-start: 1px solid var(--line);
      background: var(--surface);
    }

    a {
      display: flex;
      flex: 1;
      gap: var(--s3);
      align-items: center;
      min-height: 64px;
      color: inherit;
      text-decoration: none;
    }

    img {
      border-radius: var(--radius);
    }

    span {
      display: grid;
      flex: 1;
      line-height: 1.3;
    }

    small {
      color: var(--text-soft);
      font-size: var(--size-xs);
    }

    .get {
      color: var(--theme-ink);
      font-size: var(--size-s);
      line-height: 1.25;
      text-align: center;
    }
  `,
})
export class InstallApp {
  private readonly root = inject(Root);
  /** Undefined while the banner is hidden. */
  protected data?: { logo: string; name?: string; downloadUrl: string };

  constructor() {
    if (globalThis.nativeShell || onDevice.getItem(CLOSED_KEY) !== null) return;
    // The name is empty if the first screen isn't open yet.
    const { name } = inject(StateService).current;
    let hasLeft = !!name && name !== 'app.home';
    const leave = () => {
      hasLeft = true;
      this.data = undefined;
    };
    const isOther = (state?: { name?: string }) => state?.name !== 'app.home';
    inject(DestroyRef).onDestroy(inject(TransitionService).onSuccess({ to: isOther }, leave) as () => void);
    void inject(Retailer)
      .getRetailerSettings()
      .then(retailer => hasLeft || this.showIfAvailable(retailer));
  }

  protected closeMsg(): void {
    this.data = undefined;
    onDevice.setItem(CLOSED_KEY, 'true');
  }

  private showIfAvailable({ appIcon, settings }: RetailerSettings): void {
    const { appName: name, appleAppId, androidBundleId, hideInstallAppBanner } = settings;
    const isIos = this.root.bodyClass.osType === 'ios';
    if (hideInstallAppBanner || !(isIos ? appleAppId : androidBundleId)) return;
    this.data = {
      name,
      logo: appIcon ? image(appIcon) : `${CONTENT_HOST}/global/favicon.ico`,
      downloadUrl: isIos
        ? `https://apps.apple.com/us/app/apple-store/id${appleAppId}?mt=8`
        : `https://play.google.com/store/apps/details?id=${androidBundleId}`,
    };
  }
}
