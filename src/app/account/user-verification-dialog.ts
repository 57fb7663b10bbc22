import { Injectable, inject } from '@angular/core';
import { MDesign } from '../frame/dialogs/m-design';
import { openUnbuilt } from '../frame/unbuilt/unbuilt';

/** Asks the shopper to prove the phone number with a code. */
@Injectable({ providedIn: 'root' })
export class UserVerificationDialog {
  private readonly design = inject(MDesign);

  show(_isPostRegistration = false): Promise<unknown> {
    return openUnbuilt(this.design, 'Verify account');
  }
}
