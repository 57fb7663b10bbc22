import { Component, inject } from '@angular/core';
import { StateService, UIRouterGlobals } from '@uirouter/angular';
import { Api } from '../../frame/api/api';
import { isOutage, outageText } from '../../frame/api/outage';
import type { RequestError } from '../../frame/api/types';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { FILTERS } from '../../frame/filters/filters';
import { onDevice } from '../../frame/kept';
import { quietly } from '../../frame/quietly';
import { staying } from '../../frame/staying';
import { task } from '../../frame/task';
import { FORM } from '../../frame/widgets/checked';
import { Captcha } from '../captcha/captcha';
import { QvCaptcha } from '../captcha/qv-captcha';
import { restoreAndKeepDraft } from '../draft';
import { STATE_ON_HOLD_KEY } from '../enums';
import { FirstLogin } from '../first-login';
import { isLoginUnified } from '../login-url-dialog';
import { NewPassword } from '../new-password/new-password';
import { PersonField } from '../person-field';
import { RetailerPicture } from '../retailer-picture';
import { Session } from '../session';

const URL = 'retailers/:rid/users/_forgottenPassword';

/**
 * Sends a code to shoppers who have forgotten their password, and lets them set a new one with it. The link in the
 * e-mail contains the code.
 */
@Component({
  selector: 'forgotten-password',
  imports: [Captcha, FILTERS, FORM, NewPassword, PersonField, RetailerPicture],
  templateUrl: './forgotten-password.html',
  styleUrl: './forgotten-password.scss',
})
export class ForgottenPasswordCtrl {
  private readonly api = inject(Api);
  private readonly captcha = inject(QvCaptcha);
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly firstLogin = inject(FirstLogin);
  private readonly session = inject(Session);
  private readonly state = inject(StateService);
  private readonly staying = staying();

  protected resetCode = '';
  protected email = '';
  protected readonly chosen = { password: '', confirmPassword: '' };
  /** Whether to show the form for the new password, because the shopper has requested a code or opened its link. */
  protected isSendEmail = false;
  protected isCodeAsked = true;

  constructor() {
    const { resetPasswordCode = '', email = '' } = inject(UIRouterGlobals).params;
    // Restores the e-mail address, because the page may have reloaded while the shopper was looking for the code.
    const { sentTo = '' } = restoreAndKeepDraft('forgottenPassword', () => ({
      sentTo: this.isSendEmail ? this.email : '',
    }));
    this.resetCode = resetPasswordCode ?? '';
    this.email = email || sentTo;
    this.isSendEmail = !!this.resetCode || (!!sentTo && this.email === sentTo);
    this.isCodeAsked = !this.resetCode;
    if (onDevice.getItem(STATE_ON_HOLD_KEY)) onDevice.setItem(STATE_ON_HOLD_KEY, '');
    // Removes the code from the router's parameters, so that the next screen doesn't inherit it. The URL keeps it for a
    // reload.
    setTimeout(() => this.state.go('.', { resetPasswordCode: null, email: null }, { location: false }));
  }

  protected get isLoginUnified(): boolean {
    return isLoginUnified(this.config.retailer);
  }

  protected get maxPasswordLength(): number {
    return this.isLoginUnified ? 30 : Infinity;
  }

  protected readonly sendEmail = task(async () => {
    const { email } = this;
    this.session.emailForReActivation = email;
    const params = { email, recaptchaHash: this.captcha.getLastCaptchaVerifyHash() };
    // Shows only outages. If it showed whether the back end knows the e-mail address, anybody could find out who has an
    // account.
    const failure = await this.api.request({ url: URL, params }, { fireAndForgot: true }).then(
      () => undefined,
      (error: RequestError) => error,
    );
    if (failure && isOutage(failure)) return void this.design.alert(outageText(failure.statusCode));
    this.isSendEmail = true;
    const load = () => import('./reset-mail-sent').then(m => m.ResetMailSent);
    await quietly(this.design.dialog({ load, focusOnOpen: false }));
  });

  /** Returns to the form that sends a code, because the last code hasn't arrived or is no longer valid. */
  protected returnToEmailForm(): void {
    this.isSendEmail = false;
    this.isCodeAsked = true;
    this.resetCode = '';
  }

  protected readonly resetPassword = task(async () => {
    const { email } = this;
    const { password } = this.chosen;
    const data = { email, resetCode: this.resetCode.trim(), password };
    const reset = () => this.api.request({ method: 'POST', url: URL, data }, { hideError: true });
    await this.staying(this.firstLogin.runAndLogIn(reset, { email, password }));
    await this.state.go('app.home', {}, { location: 'replace' });
  });
}
