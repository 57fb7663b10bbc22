import { Component, DestroyRef, OnInit, inject, input, viewChild } from '@angular/core';
import { FormsModule, NgForm } from '@angular/forms';
import { StateService } from '@uirouter/angular';
import { DataLayer } from '../../analytics/data-layer';
import { EVENTS } from '../../analytics/enums';
import type { RetailerSettings } from '../../frame/config/types';
import { QvDialogUrlManager } from '../../frame/dialogs/url-dialogs';
import { RETAILER_STATUSES } from '../../frame/enums';
import { Events } from '../../frame/events';
import { FILTERS } from '../../frame/filters/filters';
import { HubService } from '../../frame/hub-service';
import { QvIcon } from '../../frame/icons/icon';
import { setLiveAlert } from '../../frame/live-alert';
import { HubRetailer, hubRetailer } from '../../frame/mobile-data';
import { Checked, ProblemOf, focusFirstProblem, forgive, refuse } from '../../frame/widgets/checked';
import { PasswordEye } from '../../frame/widgets/password-eye';
import { QvRadioOptions } from '../../frame/widgets/radio-options';
import { AccountDialog } from '../account-dialog';
import { AfterLogin, LeadsTo, LoginParams } from '../after-login';
import { Captcha } from '../captcha/captcha';
import { QvCaptcha } from '../captcha/qv-captcha';
import { JUST_REGISTERED_KEY, LOGIN_OR_REGISTER_SCREENS, LOGIN_WITH_OTP_OPTIONS } from '../enums';
import { keepDraft } from '../draft';
import { Facebook } from '../facebook';
import { all, filled, isEmail } from '../field-checks';
import { LoginViews } from '../login-views';
import { NewUser, Registration } from '../registration';
import { Session } from '../session';
import { customText } from './custom-text';
import { OneTimeCodeLogin } from './one-time-code/one-time-code';
import { RegisterForm } from './register-form/register-form';
import { Welcome } from './welcome';

declare module '../../frame/events' {
  interface AppEvents {
    /** The first login on this device, for the analytics providers. */
    loginForAnalyticServiceProvider: void;
  }
}

interface Tab {
  id: 'login_tab' | 'register_tab';
  isRegisterTab: boolean;
}

const { REGISTERED_ONLY, ORGANIZATION_ONLY } = RETAILER_STATUSES;
const { EMAIL, PHONE_NUMBER } = LOGIN_WITH_OTP_OPTIONS;
const { DEFAULT, SELECT_OTP_OPTION, ENTER_OTP_PHONE_OR_EMAIL } = LOGIN_OR_REGISTER_SCREENS;

/** Lets a shopper log in, with a password or a one-time code, or register. */
@Component({
  selector: 'login-or-register',
  imports: [
    AccountDialog,
    Captcha,
    Checked,
    FILTERS,
    FormsModule,
    OneTimeCodeLogin,
    PasswordEye,
    ProblemOf,
    QvIcon,
    QvRadioOptions,
    RegisterForm,
  ],
  templateUrl: './login-or-register.html',
  styleUrl: './login-or-register.scss',
})
export class LoginOrRegisterCtrl implements OnInit {
  private readonly afterLogin = inject(AfterLogin);
  private readonly captcha = inject(QvCaptcha);
  private readonly dataLayer = inject(DataLayer);
  private readonly destroyRef = inject(DestroyRef);
  private readonly events = inject(Events);
  private readonly facebook = inject(Facebook);
  private readonly hubs = inject(HubService);
  private readonly registration = inject(Registration);
  private readonly session = inject(Session);
  private readonly state = inject(StateService);
  private readonly urlDialogs = inject(QvDialogUrlManager);
  private readonly welcome = inject(Welcome);

  /** What the address says. */
  readonly params = input.required<LoginParams>();
  readonly retailerData = input.required<RetailerSettings>();
  readonly canClose = input(true);

  /** Both tabs fill in the same record, so that nothing has to be typed twice. */
  protected user: NewUser = { email: '', password: '', ...keepDraft('registration', () => this.user) };
  protected tabs: Tab[] = [];
  protected tab?: Tab;
  protected readonly views = new LoginViews();
  protected curLoginType: 'default' | 'otp' = 'default';
  protected isUserConfirmationLogin = false;
  protected hubData?: HubRetailer;
  showCaptcha = false;
  protected captchaIsInvalid = false;
  protected isSending = false;

  protected readonly DEFAULT = DEFAULT;
  protected readonly isLoginEmail = all(filled('E-mail'), isEmail);
  protected readonly isPassword = filled('Password');
  protected readonly tabTitle = ({ isRegisterTab }: Tab) =>
    isRegisterTab
      ? customText(this.retailerData(), 'registerTabTitle', 'Register')
      : customText(this.retailerData(), 'loginTabTitle', 'Login');
  private leadsTo: LeadsTo = {};
  private readonly form = viewChild(RegisterForm);

  ngOnInit(): void {
    const { registrationEmail, registrationTab, userConfirmationLogin, ...params } = this.params();
    const retailer = this.retailerData();
    this.isUserConfirmationLogin = !!userConfirmationLogin;
    this.leadsTo = this.afterLogin.leadsTo(params);
    this.captcha.countFormSubmits(this);
    const isRegistration = params.loginOrRegister === '2';
    if (!isRegistration) {
      this.user.email = registrationEmail || this.user.email;
      this.user.allowSendPromotions ??= !!retailer.allowSendPromotionsDefault;
      this.user.policyApproval ??= !!retailer.allowTermsAndConditionsDefault;
    }
    this.getValidLoginScreenBasedOnBackendConfiguration();
    if (this.views.showSentBefore()) this.curLoginType = 'otp';
    void this.addTabs(isRegistration || !!registrationTab || !!this.user.firstName);
  }

  protected get title(): string {
    const title = this.isUserConfirmationLogin ? 'Login to your account to complete the payment' : '';
    return customText(this.retailerData(), 'title', this.params().loginDialogTitle || title);
  }

  protected get isOrganizationOnly(): boolean {
    return this.retailerData().status === ORGANIZATION_ONLY;
  }

  protected get isFacebookOffered(): boolean {
    return this.facebook.isAvailable && !!this.retailerData().facebookAppId;
  }

  protected get isOtpOffered(): boolean {
    return !!this.retailerData().settings.isLoginViaOtpActive;
  }

  protected onTabChanged(): void {
    if (this.tab?.isRegisterTab) {
      this.dataLayer.push(EVENTS.VIEW_SIGN_UP);
      this.views.show(DEFAULT);
    } else if (this.curLoginType !== 'otp') this.dataLayer.push(EVENTS.VIEW_LOGIN);
    else if (!this.views.showSentBefore()) this.showLoginWithOtp();
  }

  /** The dialog's first view, as the retailer wants it, and why it is back. */
  protected getValidLoginScreenBasedOnBackendConfiguration(notice = ''): void {
    const { mainLoginPage, allowLoginByEmailVerification, allowLoginBySmsVerification } = this.retailerData().settings;
    const isOtp = mainLoginPage === 'otp-login' && this.isOtpOffered;
    this.curLoginType = isOtp ? 'otp' : 'default';
    if (!isOtp) return this.views.start(DEFAULT, notice);
    const isByEmail = allowLoginByEmailVerification;
    if (isByEmail && allowLoginBySmsVerification) return this.views.start(SELECT_OTP_OPTION, notice);
    this.views.otpOptionSelected = isByEmail ? EMAIL : PHONE_NUMBER;
    this.views.start(ENTER_OTP_PHONE_OR_EMAIL, notice);
  }

  protected showLoginWithOtp(): void {
    const { allowLoginByEmailVerification, allowLoginBySmsVerification } = this.retailerData().settings;
    const [isByEmail, isBySms] = [allowLoginByEmailVerification, allowLoginBySmsVerification];
    this.views.otpPhoneOrEmail = '';
    this.curLoginType = 'otp';
    if (isByEmail && isBySms) return this.views.show(SELECT_OTP_OPTION);
    if (!isByEmail && !isBySms) return;
    this.views.otpOptionSelected = isByEmail ? EMAIL : PHONE_NUMBER;
    this.views.show(ENTER_OTP_PHONE_OR_EMAIL);
  }

  protected backToLogin(): void {
    this.views.show(DEFAULT);
    this.curLoginType = 'default';
  }

  /** A step back through the dialog's views, or out of it. */
  protected readonly back = (): void => {
    const entry = this.views.takePrevious();
    if (!entry) return void this.urlDialogs.backClose();
    const { allowLoginByEmailVerification: byEmail, allowLoginBySmsVerification: bySms } = this.retailerData().settings;
    const isEmpty = entry.view === ENTER_OTP_PHONE_OR_EMAIL && !entry.otpPhoneOrEmail;
    if (isEmpty && !(byEmail && bySms)) this.views.start(DEFAULT);
    else this.views.restore(entry);
    if (this.views.current === DEFAULT) this.curLoginType = 'default';
  };

  protected forgotPassword(): void {
    const { email } = this.user;
    const { domain } = this.state.params;
    // "Back" doesn't lead who has a new password to the login.
    void this.state.go(
      'app.forgottenPassword',
      { email: email || undefined, domain },
      { inherit: false, location: 'replace' },
    );
  }

  protected async logIn(form: NgForm, element: HTMLFormElement): Promise<void> {
    this.captchaIsInvalid = !!form.controls['captcha']?.hasError('required');
    forgive(form, 'password');
    if (form.invalid) return focusFirstProblem(element);
    const { email, password } = this.user;
    await this.enter(() => {
      this.dataLayer.click('Login to site');
      this.session.emailForReActivation = email;
      const tell = (problem: string) => refuse(form, element, 'password', problem);
      return this.session.login(email, password, this.captcha.getLastCaptchaVerifyHash(), tell);
    });
  }

  protected logInWithFacebook(): Promise<void> {
    return this.enter(() => this.facebook.login());
  }

  protected async register(): Promise<void> {
    this.isSending = true;
    let offer: (() => Promise<void>) | undefined;
    const isDone = await this.registration.register(this.user, async () => {
      // The club's own page may close the dialog next, which isn't the shopper's doing.
      const isOpen = !this.destroyRef.destroyed;
      offer = await this.welcome.greet(this.retailerData(), this.leadsTo);
      await this.leave('Registration completed successfully', isOpen);
    });
    this.isSending = false;
    if (!isDone) this.form()?.showFields();
    else if (!this.session.isReloading) void offer?.();
  }

  protected async loggedInByCode(): Promise<void> {
    this.dataLayer.push(EVENTS.LOGIN);
    await this.afterLogin.close();
    await this.afterLogin.goOn({ state: this.leadsTo.state });
  }

  private async enter(login: () => Promise<unknown>): Promise<void> {
    if (this.isSending) return;
    this.isSending = true;
    try {
      await login();
      if (!localStorage.getItem(JUST_REGISTERED_KEY)) this.events.emit('loginForAnalyticServiceProvider');
      localStorage.setItem(JUST_REGISTERED_KEY, 'false');
      this.dataLayer.push(EVENTS.LOGIN);
      this.captcha.formSubmitSuccess(this);
      await this.leave('You have logged in successfully');
    } catch {
      // Who is in has logged in, whatever failed afterwards.
      if (!this.session.getUserLoginData()) {
        this.dataLayer.push(EVENTS.ERROR_LOGIN, { data: { email: this.user.email } });
      }
      this.captcha.formSubmitFailed(this);
    }
    this.isSending = false;
  }

  /** Closes the dialog and leads the shopper on, over what the retailer wants settled first. */
  private async leave(message: string, isOpen = !this.destroyRef.destroyed): Promise<void> {
    setTimeout(() => setLiveAlert(message), 500);
    // Who has closed the dialog meanwhile stays where they are.
    if (!isOpen) return;
    await this.afterLogin.settle(this.leadsTo);
    // Not before, or the form would complain while the dialog still stands.
    this.user = { email: '', password: '' };
  }

  private async addTabs(startsWithRegistration: boolean): Promise<void> {
    const hub = hubRetailer();
    if (hub?.id) this.hubData = await this.hubs.getData(hub.id).catch(() => undefined);
    const retailer = this.retailerData();
    this.tabs = [{ id: 'login_tab', isRegisterTab: false }];
    const mayRegister =
      retailer.status !== REGISTERED_ONLY &&
      !this.isUserConfirmationLogin &&
      (!this.isOrganizationOnly || retailer.settings.registrationDomainsEnabled);
    if (mayRegister) this.tabs.push({ id: 'register_tab', isRegisterTab: true });
    this.tab = (startsWithRegistration && this.tabs[1]) || this.tabs[0];
  }
}
