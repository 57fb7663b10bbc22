import { Injectable, inject } from '@angular/core';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { quietly } from '../../frame/quietly';
import { Session } from '../session';
import { User } from '../user';

/** Lets senior citizens prove their age, if the retailer reserves delivery slots for them. */
@Injectable({ providedIn: 'root' })
export class SeniorCitizenVerificationDialog {
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly session = inject(Session);
  private readonly user = inject(User);

  /** Opens the dialog if the shopper is logged in and the retailer offers this. Settles when the dialog has closed. */
  async show(): Promise<void> {
    const isLoggedIn = !!this.session.getUserLoginData();
    await this.config.waitForInit();
    if (!isLoggedIn || !this.config.retailer?.isSeniorCitizenActive) return;
    const userData = await this.user.getUserSettings();
    const load = () => import('./senior-citizen-verification').then(m => m.SeniorCitizenVerification);
    // `multiple` lets other dialogs open above this one. Otherwise, most of them would wait until it closes.
    const options = { load, inputs: { userData }, escapeToClose: false, multiple: true };
    await quietly(this.design.dialog(options));
  }
}
