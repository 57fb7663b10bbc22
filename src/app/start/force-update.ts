import { Injectable, inject } from '@angular/core';
import { Api } from '../frame/api/api';
import { Retailer } from '../frame/config/retailer';
import { MDesign } from '../frame/dialogs/m-design';
import { MOBILE_SERVICE_ID } from '../frame/enums';
import { quietly } from '../frame/quietly';
import { NativeShellService } from '../frame/shell/native-shell-service';

const PLATFORMS = { android: 1, ios: 2 };

/** Asks shoppers to update their phone app if it is too old for the back end. */
@Injectable({ providedIn: 'root' })
export class ForceUpdate {
  private readonly api = inject(Api);
  private readonly design = inject(MDesign);
  private readonly native = inject(NativeShellService);
  private readonly retailer = inject(Retailer);
  private shown?: Promise<unknown>;

  /**
   * Returns whether the phone app must be updated, and shows a dialog if so. Returns false in a browser. With
   * `inStore`, the request also tells the back end whether Android's app store has an update.
   */
  async checkAndShow(inStore = false): Promise<boolean> {
    const { shell } = this.native;
    if (!shell) return false;
    const mustUpdate = await this.requestMustUpdate(inStore).catch(() => false);
    if (mustUpdate) this.shown ??= this.show();
    return mustUpdate;
  }

  private async requestMustUpdate(inStore: boolean): Promise<boolean> {
    const { appVersion, platform } = await this.native.ready;
    const [currentVersion, update] = await Promise.all([
      appVersion?.getVersionNumber(),
      inStore && platform === 'android' ? appVersion?.getUpdateInfo?.() : undefined,
    ]);
    const { settings } = await this.retailer.getRetailerSettings();
    const url = `/v2/services/${MOBILE_SERVICE_ID}/platforms/${PLATFORMS[platform]}/retailers/:rid/app-version/check-force-update`;
    const params = {
      currentVersion,
      appleAppId: settings.appleAppId,
      qvVersion: qv.version,
      androidUpdateAvailability: update?.updateAvailability,
    };
    return !!(await this.api.request({ url, params }, { hideError: true }));
  }

  private async show(): Promise<void> {
    const answer = await quietly(this.retailer.getAppVersionUpdatePopupSettings());
    await this.design
      .dialog({
        load: () => import('./app-version-update-dialog/app-version-update-dialog').then(m => m.AppVersionUpdateDialog),
        inputs: { texts: answer?.AppVersionUpdatePopup },
        role: 'alertdialog',
        focusOnOpen: false,
        clickOutsideToClose: false,
        escapeToClose: false,
      })
      .catch(() => (this.shown = undefined));
  }
}
