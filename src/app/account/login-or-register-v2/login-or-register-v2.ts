import { Component, DestroyRef, OnInit, inject, input } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { DataLayer } from '../../analytics/data-layer';
import { EVENTS } from '../../analytics/enums';
import { Api } from '../../frame/api/api';
import type { RetailerSettings } from '../../frame/config/types';
import { QvDialogUrlManager } from '../../frame/dialogs/url-dialogs';
import { Events } from '../../frame/events';
import { TranslatePipe } from '../../frame/filters/translate';
import { setLiveAlert } from '../../frame/live-alert';
import { Reload } from '../../frame/reload';
import { task } from '../../frame/task';
import { FORM, FormToSend } from '../../frame/widgets/checked';
import { Loyalty } from '../../loyalty/loyalty';
import { AccountDialog } from '../account-dialog';
import { AfterLogin, LeadsTo, LoginParams } from '../after-login';
import { QvCaptcha } from '../captcha/qv-captcha';
import { LOGIN_OR_REGISTER_SCREENS, LOGIN_WITH_OTP_OPTIONS, USER_TYPE_FOR_COMPLETION_FORM } from '../enums';
import { restoreAndKeepDraft } from '../draft';
import { PersonField } from '../person-field';
import { NewUser, Registration } from '../registration';
import { Session } from '../session';
import type { UserSettings } from '../types';
import { User } from '../user';
import { UserVerificationDialog } from '../user-verification/user-verification-dialog';
import { Completion, Incomplete, prepareCompletionForm } from './completion';
import { Consent, buildCompletionCheckboxes } from './consents';
import { UnifiedCode } from './one-time-code/unified-code';
import { RegistrationForm } from './registration-form/registration-form';
import { ShownField, registrationFields } from './registration-fields';
import { UnifiedAuth, Wording, getUnifiedAuth, getWording } from './unified-auth';
import { UnifiedViews } from './unified-views';

const { NEW_USER, SITE_USER_BUT_NOT_LOYALTY_MEMBER } = USER_TYPE_FOR_COMPLETION_FORM;
const { SELECT_OTP_OPTION, ENTER_OTP_PHONE_OR_EMAIL, ENTER_COMPLETION_FORM } = LOGIN_OR_REGISTER_SCREENS;

/** Lets shoppers log in or register, and join the retailer's loyalty club at the same time. */
@Component({
  selector: 'qv-login-or-register-v2',
  imports: [AccountDialog, FORM, PersonField, RegistrationForm, TranslatePipe, UnifiedCode],
  templateUrl: './login-or-register-v2.html',
  styleUrl: './login-or-register-v2.scss',
})
export class LoginOrRegisterCtrlV2 implements OnInit {
  protected readonly afterLogin = inject(AfterLogin);
  private readonly api = inject(Api);
  private readonly captcha = inject(QvCaptcha);
  private readonly dataLayer = inject(DataLayer);
  private readonly destroyRef = inject(DestroyRef);
  private readonly events = inject(Events);
  private readonly loyalty = inject(Loyalty);
  private readonly registration = inject(Registration);
  private readonly reloader = inject(Reload);
  private readonly session = inject(Session);
  private readonly shopper = inject(User);
  private readonly state = inject(StateService);
  private readonly urlDialogs = inject(QvDialogUrlManager);
  private readonly verification = inject(UserVerificationDialog);

  /** The dialog's parameters in the URL. */
  readonly params = input.required<LoginParams>();
  readonly retailerData = input.required<RetailerSettings>();
  readonly canClose = input(true);

  protected user: NewUser = { email: '', password: '', ...restoreAndKeepDraft('registration', () => this.draftValues) };
  protected readonly views = new UnifiedViews();
  protected readonly SCREENS = LOGIN_OR_REGISTER_SCREENS;
  protected unifiedAuthSettings: UnifiedAuth = {};
  protected loginForm!: Wording;
  protected signupForm!: Wording;
  protected completionForm!: Wording;
  protected allRegistrationFields: ShownField[] = [];
  protected registrationConsents: Consent[] = [];
  protected completion?: Completion;
  protected completionConsents: Consent[] = [];
  /** Whether the form for missing details asks if the shopper really wants to log out. */
  protected toggleCloseConfirmation = false;
  private leadsTo: LeadsTo = {};

  ngOnInit(): void {
    const retailer = this.retailerData();
    const auth = getUnifiedAuth(retailer) ?? {};
    this.unifiedAuthSettings = auth;
    this.updateTextsAndFields();
    this.events.on('config.language.set', () => this.updateTextsAndFields(), this.destroyRef);
    this.user.email = this.params().registrationEmail || this.user.email;
    this.user.allowSendPromotions ??= !!retailer.allowSendPromotionsDefault;
    this.user.policyApproval ??= !!retailer.allowTermsAndConditionsDefault;
    this.leadsTo = this.afterLogin.getNextScreen(this.params());
    this.views.hasOneField = !!auth.loginAndRegistrationWithOTP?.shouldUnifyOTPFieldForEmailAndPhone;
    this.views.getValidLoginScreenBasedOnBackendConfiguration(retailer.settings);
    if (this.session.getUserLoginData()) void this.reopenMissingDetails();
    else this.views.resumeSentCode();
  }

  /**
   * The values to store as the form's draft. Leaves out those that the shopper can't change, because
   * `prepareCompletionForm` fills them in again.
   */
  private get draftValues(): NewUser {
    const told = this.completion?.locked.map(model => [model, undefined]) ?? [];
    return { ...this.user, ...Object.fromEntries(told) };
  }

  private updateTextsAndFields(): void {
    const { unifiedAuthSettings: auth } = this;
    this.loginForm = getWording(auth, 'loginForm');
    this.signupForm = getWording(auth, 'signupForm');
    this.completionForm = getWording(auth, 'completionForm');
    this.allRegistrationFields = registrationFields(auth);
    this.registrationConsents = buildCompletionCheckboxes(NEW_USER, auth, this.state);
  }

  /** Whether the dialog is asking where to send a one-time code. */
  protected get isRequestingCode(): boolean {
    return this.views.current === SELECT_OTP_OPTION || this.views.current === ENTER_OTP_PHONE_OR_EMAIL;
  }

  /**
   * Returns to the dialog's previous view, or closes the dialog. If the shopper is already logged in and only details
   * are missing, asks whether they want to log out.
   */
  protected readonly back = (): void => {
    if (this.views.current === ENTER_COMPLETION_FORM && this.session.getUserLoginData()) {
      this.toggleCloseConfirmation = true;
      return;
    }
    const entry = this.views.takePreviousView();
    if (entry) this.views.restore(entry);
    else void this.urlDialogs.backClose();
  };

  protected readonly close = (): void => {
    if (this.views.current === ENTER_COMPLETION_FORM) this.toggleCloseConfirmation = !this.toggleCloseConfirmation;
    else void this.urlDialogs.backClose();
  };

  protected async logOutAndClose(): Promise<void> {
    if (this.session.getUserLoginData()) await this.session.logout();
    // Also removes what a guest has typed, so that it isn't stored as a draft.
    this.user = { email: '', password: '' };
    await this.urlDialogs.backClose();
  }

  protected async login(form: FormToSend): Promise<void> {
    const { email, password } = this.user;
    await this.whileSending(async () => {
      this.dataLayer.recordButtonClick('Login to site');
      try {
        const showProblem = (problem: string) => form.showRefusal('password', problem);
        const settings = await this.session.runWithoutReload(async () => {
          await this.session.login(email, password, this.captcha.getLastCaptchaVerifyHash(), showProblem);
          this.dataLayer.push(EVENTS.LOGIN);
          return this.session.runBeforeReload(() => this.shopper.getUserSettings());
        });
        this.captcha.formSubmitSuccess({});
        if (settings.isNeedJoinClub) this.askMissingDetails({ type: SITE_USER_BUT_NOT_LOYALTY_MEMBER, settings });
        else await this.announceAndLeave();
      } catch {
        // Reports a failed login only if the shopper isn't logged in. Otherwise, a later step has failed.
        if (!this.session.getUserLoginData()) this.dataLayer.push(EVENTS.ERROR_LOGIN, { data: { email } });
        this.captcha.formSubmitFailed({});
      }
    });
  }

  protected async finishCodeLogin(): Promise<void> {
    this.dataLayer.push(EVENTS.LOGIN);
    await this.announceAndLeave();
  }

  protected askMissingDetails(shopper: Incomplete): void {
    this.completion = prepareCompletionForm(shopper, this.allRegistrationFields, this.user, this.views);
    this.completionConsents = buildCompletionCheckboxes(shopper.type, this.unifiedAuthSettings, this.state);
    this.user = this.completion.user;
    this.toggleCloseConfirmation = false;
    this.views.show(ENTER_COMPLETION_FORM);
  }

  protected async register(): Promise<void> {
    const finishRegistration = async () => {
      const isOpen = !this.destroyRef.destroyed;
      if (isOpen) await this.afterLogin.closeLoginDialog();
      if (!this.session.isReloading) {
        await this.shopper.getUserSettings(true);
        if (!this.shopper.isVerified()) await this.verification.show(true);
      }
      setLiveAlert('Registration completed successfully');
      if (isOpen) await this.afterLogin.openNextScreen(this.leadsTo);
    };
    await this.whileSending(() => this.registration.register(this.user, finishRegistration));
  }

  protected async handleCompletionForm(): Promise<void> {
    if (this.completion?.userType !== SITE_USER_BUT_NOT_LOYALTY_MEMBER) return this.register();
    await this.whileSending(async () => {
      try {
        await this.joinClub(this.completion!.fields);
      } catch {
        // The shopper has already been shown the failure. The form keeps what was typed.
        return;
      }
      await this.closeAndOpenNext();
      if (this.loyalty.isLoyaltyPremiumPackageEnabled()) this.reloader.reload();
      else await this.shopper.getUserSettings(true);
    });
  }

  /** If the club still needs details of the shopper, shows the form for them again, for example after a reload. */
  private async reopenMissingDetails(): Promise<void> {
    const settings = await this.shopper.getUserSettings().catch((): UserSettings => ({}));
    if (settings.isNeedJoinClub && !this.whileSending.isRunning && !this.completion) {
      this.askMissingDetails({ type: SITE_USER_BUT_NOT_LOYALTY_MEMBER, settings });
    }
  }

  /**
   * Sends the missing details to the loyalty club. `user` may still contain the password with which the shopper has
   * logged in. A password is sent only if the club's form has a field for it.
   */
  private async joinClub(fields: ShownField[]): Promise<void> {
    const { password, confirmPassword, email, ...user } = this.user;
    const { firstName, lastName } = await this.shopper.getUserSettings();
    const { otpOptionSelected, otpPhoneOrEmail } = this.views;
    const isByPhone = otpOptionSelected === LOGIN_WITH_OTP_OPTIONS.PHONE_NUMBER && !!otpPhoneOrEmail;
    await this.api.request({
      method: 'POST',
      url: '/v2/retailers/:rid/users/:uid/loyalty-clubs/_extended-registration',
      data: {
        ...user,
        // Leaves out an empty e-mail address, because it would replace the one in the shopper's account. It is usually
        // empty after a login with a code.
        email: email || undefined,
        ...(fields.some(({ model }) => model === 'password') && { password, confirmPassword }),
        firstName,
        lastName,
        phoneNum: isByPhone ? otpPhoneOrEmail : user.phoneNumber,
      },
    });
  }

  private async announceAndLeave(): Promise<void> {
    setTimeout(() => setLiveAlert('You have logged in successfully'), 500);
    await this.closeAndOpenNext();
  }

  /** Closes the dialog and opens the next screen. Does nothing if the shopper has already closed the dialog. */
  private async closeAndOpenNext(): Promise<void> {
    if (this.destroyRef.destroyed) return;
    await this.afterLogin.closeLoginDialog();
    await this.afterLogin.openNextScreen(this.leadsTo);
  }

  protected readonly whileSending = task((action: () => Promise<unknown>) => action());
}
