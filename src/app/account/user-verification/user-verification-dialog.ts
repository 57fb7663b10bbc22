import { Injectable, inject } from '@angular/core';
import { MDesign } from '../../frame/dialogs/m-design';
import { quietly } from '../../frame/quietly';

/** Asks the shopper to verify their phone number with a code. */
@Injectable({ providedIn: 'root' })
export class UserVerificationDialog {
  private readonly design = inject(MDesign);

  /** Settles when the dialog has closed. After that, `User.isVerified()` returns whether the number is verified. */
  async show(isPostRegistration = false): Promise<void> {
    const load = () => import('./user-verification').then(m => m.UserVerificationCtrl);
    await quietly(
      this.design.dialog({
        load,
        inputs: { isPostRegistration },
        multiple: true,
        fullscreen: true,
        clickOutsideToClose: false,
      }),
    );
  }
}
