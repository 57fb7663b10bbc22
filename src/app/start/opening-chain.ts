import { ErrorHandler, Injectable, Injector, NgZone, inject } from '@angular/core';
import { OrganizationCheck } from '../account/organization-check';
import { TrackingTransparency } from '../analytics/tracking-transparency';
import { Config } from '../frame/config/config';
import { Events } from '../frame/events';
import { startPreloading } from '../frame/later';
import { Root } from '../frame/root';
import { NativeShellService } from '../frame/shell/native-shell-service';
import { AreaPrompts } from './area-prompts';
import { ForceUpdate } from './force-update';
import { SiteStatus } from './site-status';

/** Shows the dialogs at the start of the app, one after another. */
@Injectable({ providedIn: 'root' })
export class OpeningChain {
  private readonly events = inject(Events);
  private readonly injector = inject(Injector);
  private readonly root = inject(Root);
  private readonly zone = inject(NgZone);

  async showOpeningDialogs(): Promise<void> {
    // Even if a step fails, notifies the app that the dialogs at its start are done.
    await this.runSteps().catch(error => error && console.error(error));
    this.root.initDialogClosed = true;
    this.events.emit('initDialog.closed');
    void this.zone.runOutsideAngular(startPreloading);
  }

  private async runSteps(): Promise<void> {
    const config = this.injector.get(Config);
    const site = this.injector.get(SiteStatus);
    await config.waitForInit();
    if (!config.retailer) return;
    const area = config.isClosed || this.checkUpdateAndAskArea();
    // In the phone app, the area dialog has to wait for a request that checks for updates. The next steps don't wait
    // for that. `MDesign` still shows only one of their dialogs at a time.
    if (!this.injector.get(NativeShellService).shell) await area;
    await this.injector.get(TrackingTransparency).requestTrackingPermission();
    if (!(await site.enforceAndShowNotices())) return;
    await this.injector.get(OrganizationCheck).greetOrLogOutShopper();
  }

  private async checkUpdateAndAskArea(): Promise<void> {
    try {
      const prompts = this.injector.get(AreaPrompts);
      const mustUpdate = this.injector.get(ForceUpdate).checkAndShow();
      prompts.askWithFirstProductIfWanted(mustUpdate);
      if (!(await mustUpdate)) await prompts.askAtStart();
    } catch (error) {
      this.injector.get(ErrorHandler).handleError(error);
    }
  }
}
