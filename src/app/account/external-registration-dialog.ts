import { Injectable, inject } from '@angular/core';
import { MDesign } from '../frame/dialogs/m-design';

/** Shows the registration page of the retailer's own login in a frame. */
@Injectable({ providedIn: 'root' })
export class ExternalRegistrationIFrameDialog {
  private readonly design = inject(MDesign);

  /** Rejects when the shopper gives up; a login starts the app anew. */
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
