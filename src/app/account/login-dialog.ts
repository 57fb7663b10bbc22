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
  /** Name of the screen that opens after the login. `retStateParams` are its parameters as JSON. */
  retState?: string;
  retStateParams?: string;
  /** Whether the shopper has to log in to confirm an order. */
  userConfirmationLogin?: boolean;
}

/** Opens the app's login dialog, or the retailer's own login page. */
@Injectable({ providedIn: 'root' })
export class LoginDialog {
  private readonly api = inject(Api);
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly location = inject(Location);
  private readonly registration = inject(ExternalRegistrationIFrameDialog);
  private readonly urlDialogs = inject(QvDialogUrlManager);

  /** Whether the retailer's login page has loaded. Also true after the alert that it hasn't loaded in time. */
  iframeIsReady = false;

  /**
   * The end of a login that is under way. On the retailer's login page, settles when that page has closed. During
   * `AfterLogin.closeAndOpenNext`, settles when the next screen has opened, if one opens. Undefined at all other times,
   * also after a login with a one-time code or in the dialog `LoginOrRegisterCtrlV2`.
   */
  leadingOn?: Promise<void>;

  /** Whether the URL opens the login dialog. Also true while the dialog isn't visible yet. */
  get isInUrl(): boolean {
    return queryOf(this.location.path()).has('loginOrRegister');
  }

  /**
   * Opens the login dialog. Settles when the dialog has closed, with or without a login.
   *
   * If the retailer has its own login page, opens that page instead, and doesn't wait until it has closed. To wait for
   * it, await `leadingOn` after this call.
   */
  async goToLoginDialog(options: LoginOptions = {}): Promise<unknown> {
    const { title, subTitle, retState, retStateParams, userConfirmationLogin } = options;
    const external = this.config.retailer?.externalLoginSettings;
    if (external?.isActive) return this.openExternalLogin(external.registrationIframeURL ?? '');
    // The draft "registering" reopens the registration tab after a reload. It is removed here, because a dialog that
    // the shopper opens begins with the login tab.
    if (!this.isInUrl) dropDraft('registering');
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
