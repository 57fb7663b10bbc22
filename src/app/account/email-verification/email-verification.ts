/*
 * Turns the result of a verification into a title, a text and three flags, each of which shows one
 * button. ngOnInit() sets them from the input, with showFailure() for the failures, and
 * resendActivation() later overwrites them in the same dialog. The login button closes this dialog
 * before it opens the next one.
 */
import { Component, OnInit, inject, input } from '@angular/core';
import type { RequestError } from '../../frame/api/types';
import { Config } from '../../frame/config/config';
import { QvDialogUrlManager } from '../../frame/dialogs/url-dialogs';
import { TranslatePipe, translate } from '../../frame/filters/translate';
import { quietly } from '../../frame/quietly';
import { AccountDialog } from '../account-dialog';
import { LoginDialog } from '../login-dialog';
import { User } from '../user';
import type { EmailVerification } from './email-verification-service';

/** Shows whether the link of an activation e-mail has worked, and offers the next step, such as the login. */
@Component({
  selector: 'qv-email-verification',
  imports: [AccountDialog, TranslatePipe],
  template: `
    <qv-account-dialog [heading]="title | translate" [close]="close">
      @if (body) {
        <p>{{ text }}</p>
      }
      @if (goToLoginEnabled) {
        <button type="button" class="button wide" (click)="goToLogin()">{{ 'Website login' | translate }}</button>
      }
      @if (resendActivationEnabled) {
        <button type="button" class="button wide" (click)="resendActivation()">
          {{ 'Send a new link' | translate }}
        </button>
      }
      @if (closeEnabled) {
        <button type="button" class="button wide" (click)="close()">{{ 'Close' | translate }}</button>
      }
    </qv-account-dialog>
  `,
})
export class EmailVerificationCtrl implements OnInit {
  private readonly config = inject(Config);
  private readonly loginDialog = inject(LoginDialog);
  private readonly urlDialogs = inject(QvDialogUrlManager);
  private readonly user = inject(User);
  readonly verificationResponse = input.required<EmailVerification>();

  protected title = '';
  /**
   * A key for translate(), possibly with a placeholder, or the back end's error text after a
   * failed resend. If it is empty, the template leaves out the paragraph.
   */
  protected body = '';
  protected goToLoginEnabled = false;
  protected closeEnabled = false;
  protected resendActivationEnabled = false;

  protected readonly close = () => void this.urlDialogs.backClose();

  ngOnInit(): void {
    const result = this.verificationResponse();
    if (!result.success) return this.showFailure(result.error);
    // The fallback keeps the destructuring from throwing if the back end answers without a body.
    const { isEmailVerifiedInPast, isThisUserVerificationTimeLimited } = result.response ?? {};
    this.title = isEmailVerifiedInPast
      ? 'Account verification succeed'
      : 'You have successfully registered for the site';
    this.goToLoginEnabled = true;
    if (isThisUserVerificationTimeLimited) {
      this.body = 'This account is an organizational account. You may need to verify it similarly from time to time';
    }
  }

  /**
   * Fills in the placeholder after the translation, because it is part of the key. With a setting
   * of 30, "valid for {link_ttl} minutes" ends up as "valid for 30 minutes" in English.
   */
  protected get text(): string {
    const minutes = this.config.retailer?.settings.userEmailVerificationExpirationMinutes ?? '';
    return translate(this.body).replace('{link_ttl}', minutes);
  }

  protected async goToLogin(): Promise<void> {
    await this.urlDialogs.backClose();
    // The timeout opens the login in a later task, after the promise callbacks that closing this
    // dialog has already queued.
    setTimeout(() => quietly(this.loginDialog.goToLoginDialog()));
  }

  protected async resendActivation(): Promise<void> {
    const result = this.verificationResponse();
    // Both buttons go before the request starts, so a second click can't send another e-mail. From
    // here on only the close button is left, whether the request succeeds or fails.
    this.resendActivationEnabled = this.goToLoginEnabled = false;
    this.closeEnabled = true;
    try {
      // Only a failure enables the resend button, so in practice the address comes from the failed
      // result. The empty text satisfies the type.
      await this.user.resendActivationLink(result.success ? '' : result.email);
      this.title = 'Sent successfully';
      this.body = 'A verification email will be sent to your email box. The link is valid for {link_ttl} minutes';
    } catch (failure) {
      this.title = 'Error';
      // Without a response, for instance if the back end can't be reached, the title stands alone.
      this.body = (failure as RequestError).response?.error ?? '';
    }
  }

  /**
   * Picks the next step by the error code: an expired link offers a new one, and an invalid code
   * offers the login. Other failures, including those without a response, show the back end's text
   * or "Error" and can only be closed.
   */
  private showFailure({ response }: RequestError): void {
    if (response?.code === 'userActivationCodeExpired') {
      this.title = 'Sorry, this link has expired';
      this.body = 'A new link can be sent';
      this.resendActivationEnabled = true;
    } else if (response?.code === 'invalidVerificationCode') {
      this.title = 'This user may already be on the system';
      this.body = 'Please try to login';
      this.goToLoginEnabled = true;
    } else {
      this.title = response?.error ?? 'Error';
      this.closeEnabled = true;
    }
  }
}
