import { Component, OnDestroy, OnInit, inject, input } from '@angular/core';
import { isOutage } from '../../frame/api/outage';
import type { RequestError } from '../../frame/api/types';
import { Config } from '../../frame/config/config';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { QvDialogUrlManager } from '../../frame/dialogs/url-dialogs';
import { image } from '../../frame/filters/image';
import { TranslatePipe, translate } from '../../frame/filters/translate';
import { quietly } from '../../frame/quietly';
import { FORM } from '../../frame/widgets/checked';
import { AccountDialog } from '../account-dialog';
import { Captcha } from '../captcha/captcha';
import { QvCaptcha } from '../captcha/qv-captcha';
import { CodeBoxes } from '../code-boxes/code-boxes';
import { isAccepted } from '../field-checks';
import { FirstLogin } from '../first-login';
import { NewPassword } from '../new-password/new-password';
import { OwnWindow } from '../own-window';
import { PersonField } from '../person-field';
import { Session } from '../session';
import { User } from '../user';
import { type Answer, UserMigrationService } from './user-migration-service';

/**
 * Lets shoppers take over their account from the retailer's former shop: they enter the e-mail address, a code and a
 * new password.
 */
@Component({
  selector: 'qv-user-migration',
  imports: [AccountDialog, Captcha, CodeBoxes, FORM, NewPassword, OwnWindow, PersonField, TranslatePipe],
  templateUrl: './user-migration.html',
  styleUrl: './user-migration.scss',
})
export class UserMigrationCtrl implements OnInit, OnDestroy {
  private readonly captcha = inject(QvCaptcha);
  private readonly config = inject(Config);
  private readonly dialog = inject(OpenDialog);
  private readonly firstLogin = inject(FirstLogin);
  private readonly migration = inject(UserMigrationService);
  private readonly session = inject(Session);
  private readonly urlDialogs = inject(QvDialogUrlManager);
  private readonly user = inject(User);
  /** E-mail address of the former account, if it is already known. */
  readonly openedFor = input<string>();

  protected entranceFlow = true;
  protected currentStep: 'verifyEmail' | 'verifyCode' | 'setPassword' | 'migrateSuccess' = 'verifyEmail';
  protected email = '';
  protected codeToSend = '';
  protected readonly password = { password: '', confirmPassword: '' };
  protected policyApproval = false;
  protected allowSendPromotions = !!this.config.retailer?.allowSendPromotionsDefault;
  protected showFormError = false;
  protected passwordError = '';
  protected showSaveCaptcha = false;
  protected isSending = false;
  /**
   * The new password once it is saved. If the login after that fails, another attempt with this password repeats only
   * the login.
   */
  private savedPassword?: string;
  private reloadLater?: () => void;

  protected readonly isAccepted = isAccepted;
  protected readonly colour = this.config.retailer?.settings.migrationMessageColor?.replace(/^(?=[\da-f]{6}$)/i, '#');
  protected readonly customerSupportPhone = [
    this.getLocalizedSetting('migrationPhonePrefix'),
    this.getLocalizedSetting('migrationPhoneNumber'),
  ]
    .filter(Boolean)
    .join('-');

  protected readonly closeDialog = () => this.dialog.hide();

  ngOnInit(): void {
    this.email = this.openedFor() ?? '';
    this.entranceFlow = !this.email;
  }

  /**
   * Reloads the app if the shopper has got a loyalty card by the login. The reload has waited until now, so that the
   * shopper could first read the message of success.
   */
  ngOnDestroy(): void {
    this.reloadLater?.();
  }

  protected get heading(): string {
    if (this.currentStep === 'verifyCode') return translate('Enter verification code');
    if (this.currentStep === 'setPassword') return translate('Choose a new password');
    if (this.currentStep === 'migrateSuccess') return translate('WELCOME!');
    if (!this.entranceFlow) return translate('This email address is used for an account on our previous site');
    return (
      this.getLocalizedSetting('migrationMessage') ||
      translate('A quick and easy way to login with your former account')
    );
  }

  /**
   * URL of the retailer's picture at the top of the dialog. Undefined once the e-mail address is verified, or if the
   * dialog was opened for a known address.
   */
  protected get picture(): string | undefined {
    if (!this.entranceFlow || this.currentStep === 'setPassword' || this.currentStep === 'migrateSuccess') {
      return undefined;
    }
    const { culture } = this.config.language;
    return image(
      this.getLocalizedSetting('migrationMobileImage') ||
        `global/mobile/images/backgrounds/user-migration-mobile-top-image-${culture}.png`,
    );
  }

  protected async verifyEmail(isAgain = false): Promise<void> {
    const answer = await this.runUnlessSending(() => this.migration.verifyEmail(this.email));
    if (!answer || isAgain) return;
    this.showFormError = isRefused(answer);
    if (answer.success) this.currentStep = 'verifyCode';
  }

  protected async verifyCode(): Promise<void> {
    const answer = await this.runUnlessSending(() => this.migration.verifyCode(this.email, this.codeToSend));
    if (!answer) return;
    this.showFormError = isRefused(answer);
    if (answer.success) this.currentStep = 'setPassword';
  }

  protected async setPassword(): Promise<void> {
    await this.runUnlessSending(async () => {
      this.showFormError = false;
      this.passwordError = '';
      try {
        await this.savePasswordAndLogIn();
        this.currentStep = 'migrateSuccess';
      } catch (failure) {
        this.captcha.resetCaptchas();
        const { response } = (failure ?? {}) as Partial<RequestError>;
        this.showSaveCaptcha ||= response?.status === 'captcha_required';
        this.showFormError = response?.status !== 'captcha_required';
        this.passwordError = response?.error ?? '';
      }
    });
  }

  protected openLoginOrRegisterDialog(tab: '1' | '2'): void {
    this.closeDialog();
    quietly(this.urlDialogs.setDialogParams({ loginOrRegister: tab }));
  }

  private async savePasswordAndLogIn(): Promise<void> {
    const { password } = this.password;
    // Delays the reload before sending the request, because the dialog may close before the response arrives.
    this.reloadLater ??= this.session.holdBackReload();
    const { email, policyApproval, allowSendPromotions } = this;
    const save = async () => {
      if (this.savedPassword === password) return;
      await this.user.setNewPassword(email, this.codeToSend, password, { policyApproval, allowSendPromotions });
      this.savedPassword = password;
    };
    const proof = this.showSaveCaptcha ? this.captcha.getLastCaptchaVerifyHash() : null;
    await this.firstLogin.runAndLogIn(save, { email, password }, proof);
  }

  /** Sends only one request at a time, and ignores further taps. */
  private async runUnlessSending<T>(request: () => Promise<T>): Promise<T | undefined> {
    if (this.isSending) return undefined;
    this.isSending = true;
    try {
      return await request();
    } finally {
      this.isSending = false;
    }
  }

  private getLocalizedSetting(
    name: 'migrationMessage' | 'migrationMobileImage' | 'migrationPhonePrefix' | 'migrationPhoneNumber',
  ) {
    return this.config.retailer?.settings[`${name}${this.config.language.culture.toUpperCase()}`] ?? '';
  }
}

/** Whether the back end has refused the e-mail address or the code. An outage is no refusal. */
const isRefused = (answer: Answer): boolean => !answer.success && !isOutage(answer.error);
