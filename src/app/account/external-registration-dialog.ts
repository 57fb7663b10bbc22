import { Injectable, inject } from '@angular/core';
import { MDesign } from '../frame/dialogs/m-design';
import { openUnbuilt } from '../frame/unbuilt/unbuilt';

/** Shows the registration page of the retailer's own login in a frame. */
@Injectable({ providedIn: 'root' })
export class ExternalRegistrationIFrameDialog {
  private readonly design = inject(MDesign);

  show(url: string, _data: { retailerId: number }): Promise<unknown> {
    return openUnbuilt(this.design, 'Login', url);
  }
}
