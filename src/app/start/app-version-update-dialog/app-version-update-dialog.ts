import { Component, inject, input } from '@angular/core';
import { Config } from '../../frame/config/config';
import type { AppVersionUpdatePopup } from '../../frame/config/retailer';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { QvIcon } from '../../frame/icons/icon';
import { Reload } from '../../frame/reload';
import { NativeShellService } from '../../frame/shell/native-shell-service';
import { TEXTS } from './texts';

/**
 * Tells the shopper that the phone app must be updated. The button opens the app store, but in a phone app without the
 * plug-in `permissions`, it only reloads the app.
 */
@Component({
  selector: 'app-version-update-dialog',
  imports: [QvDialog, QvIcon],
  template: `
    <qv-dialog [heading]="text('title')" [close]="null">
      <p>{{ text('text') }}</p>
      <button type="button" class="button" actions (click)="openStoreAndReload()">
        <qv-icon name="ms-arrow-downward" />
        {{ text('allowButtonText') }}
      </button>
    </qv-dialog>
  `,
})
export class AppVersionUpdateDialog {
  private readonly config = inject(Config);
  private readonly reload = inject(Reload);
  private readonly shell = inject(NativeShellService).shell;
  /** The retailer's own texts. `TEXTS` has defaults for those that are missing. */
  readonly texts = input<AppVersionUpdatePopup>();

  protected text(name: keyof AppVersionUpdatePopup): string {
    const { culture } = this.config.language;
    return this.texts()?.[name]?.[culture] || TEXTS[culture][name] || TEXTS.en[name]!;
  }

  protected openStoreAndReload(): void {
    const { appleAppId, androidBundleId } = this.config.retailer?.settings ?? {};
    if (this.shell?.permissions) {
      if (this.shell.platform === 'ios') window.open(`https://apps.apple.com/app/id${appleAppId}`, '_system');
      else window.open(`https://play.google.com/store/apps/details?id=${androidBundleId}`, '_system');
    }
    this.reload.reload();
  }
}
