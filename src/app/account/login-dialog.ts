import { Location } from '@angular/common';
import { Injectable, inject } from '@angular/core';
import { Api } from '../frame/api/api';
import { Config } from '../frame/config/config';
import { queryOf } from '../frame/config/start-address';
import { MDesign } from '../frame/dialogs/m-design';
import { QvDialogUrlManager } from '../frame/dialogs/url-dialogs';
import { quietly } from '../frame/quietly';
import { dropDraft } from './draft';
import { ExternalRegistrationIFrameDialog } from './external-registration-dialog';

export interface LoginOptions {
  title?: string;
  subTitle?: string;
  /** The screen to which a login leads, and its parameters as JSON. */
  retState?: string;
  retStateParams?: string;
  /** For who came to confirm an order. */
  userConfirmationLogin?: boolean;
}

/** Opens the login, the app's own or the retailer's. */
@Injectable({ providedIn: 'root' })
export class LoginDialog {
  private readonly api = inject(Api);
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly location = inject(Location);
  private readonly registration = inject(ExternalRegistrationIFrameDialog);
  private readonly urlDialogs = inject(QvDialogUrlManager);

  /** The external registration page has answered. */
  iframeIsReady = false;

  /** While the retailer's own login page is open; and after a login, until the shopper is where it leads. */
  leadingOn?: Promise<void>;

  /** The address names the dialog, also before that shows. */
  get isAsked(): boolean {
    return queryOf(this.location.path()).has('loginOrRegister');
  }

  /** Asks to log in or register. Settles when the dialog has closed, also after a login. */
  async goToLoginDialog(options: LoginOptions = {}): Promise<unknown> {
    const { title, subTitle, retState, retStateParams, userConfirmationLogin } = options;
    const external = this.config.retailer?.externalLoginSettings;
    if (external?.isActive) return this.openExternalLogin(external.registrationIframeURL ?? '');
    // It is for the dialog that a page loads anew with, not for a page that was left.
    if (!this.isAsked) dropDraft('registering');
    return this.urlDialogs.setDialogParams({
      loginOrRegister: 1,
      loginDialogTitle: title,
      loginDialogSubTitle: subTitle,
      loginDialogRetState: retState,
      loginDialogRetStateParams: retStateParams,
      userConfirmationLogin,
    });
  }

  private async openExternalLogin(url: string): Promise<void> {
    this.iframeIsReady = false;
    const late = setTimeout(() => {
      if (this.iframeIsReady) return;
      this.iframeIsReady = true;
      quietly(this.api.request({ url: '/v2/retailers/:rid/global/iframe-failure' }));
      void this.design.alert('iframe source not loaded');
    }, 5000);
    await this.urlDialogs.backClose();
    const closed = quietly(this.registration.show(url, { retailerId: this.config.retailerId }));
    this.leadingOn = closed.then(() => {
      clearTimeout(late);
      this.leadingOn = undefined;
    });
  }
}
