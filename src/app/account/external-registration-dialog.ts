import { Injectable, inject } from '@angular/core';
import { MDesign } from '../frame/dialogs/m-design';

/** Opens the retailer's own login page in a dialog. */
@Injectable({ providedIn: 'root' })
export class ExternalRegistrationIFrameDialog {
  private readonly design = inject(MDesign);

  /** Rejects if the shopper cancels. After a login, the app reloads. */
  show(url: string, data: { retailerId: number }): Promise<unknown> {
    return this.design.dialog({
      load: () => import('./external-registration/external-registration').then(m => m.ExternalRegistrationIFrameCtrl),
      inputs: { url, data },
      multiple: true,
      clickOutsideToClose: false,
    });
  }

  hide(): void {
    this.design.cancel();
  }
}
