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
import { keepDraft } from '../draft';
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
import { UnifiedAuth, Wording, unifiedAuthOf, wordingOf } from './unified-auth';
import { UnifiedViews } from './unified-views';

const { NEW_USER, SITE_USER_BUT_NOT_LOYALTY_MEMBER } = USER_TYPE_FOR_COMPLETION_FORM;
const { SELECT_OTP_OPTION, ENTER_OTP_PHONE_OR_EMAIL, ENTER_COMPLETION_FORM } = LOGIN_OR_REGISTER_SCREENS;

/** Lets a shopper log in, register, and join the retailer's club with that. */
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

  /** What the address says. */
  readonly params = input.required<LoginParams>();
  readonly retailerData = input.required<RetailerSettings>();
  readonly canClose = input(true);

  protected user: NewUser = { email: '', password: '', ...keepDraft('registration', () => this.typed) };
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
  /** Asks whether to log out and give up the form for the missing details. */
  protected toggleCloseConfirmation = false;
  private leadsTo: LeadsTo = {};

  ngOnInit(): void {
    const retailer = this.retailerData();
    const auth = unifiedAuthOf(retailer) ?? {};
    this.unifiedAuthSettings = auth;
    this.readTexts();
    this.events.on('config.language.set', () => this.readTexts(), this.destroyRef);
    this.user.email = this.params().registrationEmail || this.user.email;
    this.user.allowSendPromotions ??= !!retailer.allowSendPromotionsDefault;
    this.user.policyApproval ??= !!retailer.allowTermsAndConditionsDefault;
    this.leadsTo = this.afterLogin.leadsTo(this.params());
    this.views.hasOneField = !!auth.loginAndRegistrationWithOTP?.shouldUnifyOTPFieldForEmailAndPhone;
    this.views.getValidLoginScreenBasedOnBackendConfiguration(retailer.settings);
    if (this.session.getUserLoginData()) void this.resume();
    else this.views.showSentBefore();
  }

  /** What the club has told of the shopper is told again once the phone is proved again. */
  private get typed(): NewUser {
    const told = this.completion?.locked.map(model => [model, undefined]) ?? [];
    return { ...this.user, ...Object.fromEntries(told) };
  }

  private readTexts(): void {
    const { unifiedAuthSettings: auth } = this;
    this.loginForm = wordingOf(auth, 'loginForm');
    this.signupForm = wordingOf(auth, 'signupForm');
    this.completionForm = wordingOf(auth, 'completionForm');
    this.allRegistrationFields = registrationFields(auth);
    this.registrationConsents = buildCompletionCheckboxes(NEW_USER, auth, this.state);
  }

  /** On the way to a one-time code. */
  protected get isAtCode(): boolean {
    return this.views.current === SELECT_OTP_OPTION || this.views.current === ENTER_OTP_PHONE_OR_EMAIL;
  }

  /** A step back through the dialog's views, or out of it; a shopper who is logged in by then is asked first. */
  protected readonly back = (): void => {
    if (this.views.current === ENTER_COMPLETION_FORM && this.session.getUserLoginData()) {
      this.toggleCloseConfirmation = true;
      return;
    }
    const entry = this.views.takePrevious();
    if (entry) this.views.restore(entry);
    else void this.urlDialogs.backClose();
  };

  protected readonly close = (): void => {
    if (this.views.current === ENTER_COMPLETION_FORM) this.toggleCloseConfirmation = !this.toggleCloseConfirmation;
    else void this.urlDialogs.backClose();
  };

  protected async logOut(): Promise<void> {
    if (this.session.getUserLoginData()) await this.session.logout();
    // Nor is what a guest has typed kept.
    this.user = { email: '', password: '' };
    await this.urlDialogs.backClose();
  }

  protected async login(form: FormToSend): Promise<void> {
    const { email, password } = this.user;
    await this.whileSending(async () => {
      this.dataLayer.click('Login to site');
      try {
        const tell = (problem: string) => form.refuse('password', problem);
        const settings = await this.session.withoutReload(async () => {
          await this.session.login(email, password, this.captcha.getLastCaptchaVerifyHash(), tell);
          this.dataLayer.push(EVENTS.LOGIN);
          return this.shopper.getUserSettings();
        });
        this.captcha.formSubmitSuccess({});
        if (settings.isNeedJoinClub) this.complete({ type: SITE_USER_BUT_NOT_LOYALTY_MEMBER, settings });
        else await this.leave();
      } catch {
        // Who is in has logged in, whatever failed afterwards.
        if (!this.session.getUserLoginData()) this.dataLayer.push(EVENTS.ERROR_LOGIN, { data: { email } });
        this.captcha.formSubmitFailed({});
      }
    });
  }

  protected async loggedInByCode(): Promise<void> {
    this.dataLayer.push(EVENTS.LOGIN);
    await this.leave();
  }

  /** Asks for what the shop or the club still wants to know. */
  protected complete(shopper: Incomplete): void {
    this.completion = prepareCompletionForm(shopper, this.allRegistrationFields, this.user, this.views);
    this.completionConsents = buildCompletionCheckboxes(shopper.type, this.unifiedAuthSettings, this.state);
    this.user = this.completion.user;
    this.toggleCloseConfirmation = false;
    this.views.show(ENTER_COMPLETION_FORM);
  }

  protected async register(): Promise<void> {
    const welcome = async () => {
      const isOpen = !this.destroyRef.destroyed;
      if (isOpen) await this.afterLogin.close();
      if (!this.session.isReloading) {
        await this.shopper.getUserSettings(true);
        if (!this.shopper.isVerified()) await this.verification.show(true);
      }
      setLiveAlert('Registration completed successfully');
      if (isOpen) await this.afterLogin.goOn(this.leadsTo);
    };
    await this.whileSending(() => this.registration.register(this.user, welcome));
  }

  protected async handleCompletionForm(): Promise<void> {
    if (this.completion?.userType !== SITE_USER_BUT_NOT_LOYALTY_MEMBER) return this.register();
    await this.whileSending(async () => {
      try {
        await this.joinClub(this.completion!.fields);
      } catch {
        // The central alert has said why; what was typed stays.
        return;
      }
      await this.goOn();
      if (this.loyalty.isLoyaltyPremiumPackageEnabled()) this.reloader.reload();
      else await this.shopper.getUserSettings(true);
    });
  }

  /** Leads back to the form for the missing details where the page was loaded anew over it. */
  private async resume(): Promise<void> {
    const settings = await this.shopper.getUserSettings().catch((): UserSettings => ({}));
    if (settings.isNeedJoinClub && !this.whileSending.isRunning && !this.completion) {
      this.complete({ type: SITE_USER_BUT_NOT_LOYALTY_MEMBER, settings });
    }
  }

  /** The password of the login before is nothing for the club, unless it wants one of its own. */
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
        // Who came with a code typed none: an empty one would take the place of the shopper's.
        email: email || undefined,
        ...(fields.some(({ model }) => model === 'password') && { password, confirmPassword }),
        firstName,
        lastName,
        phoneNum: isByPhone ? otpPhoneOrEmail : user.phoneNumber,
      },
    });
  }

  private async leave(): Promise<void> {
    setTimeout(() => setLiveAlert('You have logged in successfully'), 500);
    await this.goOn();
  }

  /** Who has closed the dialog meanwhile stays where they are. */
  private async goOn(): Promise<void> {
    if (this.destroyRef.destroyed) return;
    await this.afterLogin.close();
    await this.afterLogin.goOn(this.leadsTo);
  }

  protected readonly whileSending = task((action: () => Promise<unknown>) => action());
}
