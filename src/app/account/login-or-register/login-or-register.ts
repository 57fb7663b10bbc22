import { Component, DestroyRef, OnInit, inject, input } from '@angular/core';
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
import { onDevice } from '../../frame/kept';
import { setLiveAlert } from '../../frame/live-alert';
import { HubRetailer, hubRetailer } from '../../frame/mobile-data';
import { quietly } from '../../frame/quietly';
import { task } from '../../frame/task';
import { FORM, FormToSend } from '../../frame/widgets/checked';
import { QvRadioOptions } from '../../frame/widgets/radio-options';
import { AccountDialog } from '../account-dialog';
import { AfterLogin, LeadsTo, LoginParams } from '../after-login';
import { Captcha } from '../captcha/captcha';
import { QvCaptcha } from '../captcha/qv-captcha';
import { JUST_REGISTERED_KEY, LOGIN_OR_REGISTER_SCREENS } from '../enums';
import { restoreAndKeepDraft } from '../draft';
import { Facebook } from '../facebook';
import { LoginViews } from '../login-views';
import { PersonField } from '../person-field';
import { NewUser, Registration } from '../registration';
import { Session } from '../session';
import { customText } from './custom-text';
import { OneTimeCodeLogin } from './one-time-code/one-time-code';
import { RegisterForm } from './register-form/register-form';
import { Welcome } from './welcome';

declare module '../../frame/events' {
  interface AppEvents {
    /**
     * Tells the analytics providers about the first login with a password or Facebook in this dialog on this device.
     * Isn't emitted if a shopper has registered on the device before. The device forgets both when its storage is
     * cleared, for example because a login has expired.
     */
    loginForAnalyticServiceProvider: void;
  }
}

interface Tab {
  id: 'login_tab' | 'register_tab';
  isRegisterTab: boolean;
}

const { REGISTERED_ONLY, ORGANIZATION_ONLY } = RETAILER_STATUSES;
const { DEFAULT, ENTER_OTP_PHONE_OR_EMAIL, ENTER_REGISTRATION_FORM } = LOGIN_OR_REGISTER_SCREENS;

/** The dialog in which shoppers log in or register. */
@Component({
  selector: 'login-or-register',
  imports: [AccountDialog, Captcha, FILTERS, FORM, OneTimeCodeLogin, PersonField, QvIcon, QvRadioOptions, RegisterForm],
  templateUrl: './login-or-register.html',
  styleUrl: './login-or-register.scss',
})
export class LoginOrRegisterCtrl implements OnInit {
  protected readonly afterLogin = inject(AfterLogin);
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

  /** The dialog's parameters in the URL. */
  readonly params = input.required<LoginParams>();
  readonly retailerData = input.required<RetailerSettings>();
  readonly canClose = input(true);

  /** Both tabs edit the same object, so that shoppers needn't type anything twice. */
  protected user: NewUser = { email: '', password: '', ...restoreAndKeepDraft('registration', () => this.user) };
  /**
   * Whether the registration tab was open before the page reloaded. This is stored as a draft, which `LoginDialog`
   * removes when the shopper opens the dialog. So a newly opened dialog shows the login tab.
   */
  private readonly before = restoreAndKeepDraft('registering', () => ({
    isRegistering: !this.destroyRef.destroyed && !!this.tab?.isRegisterTab,
  }));
  protected tabs: Tab[] = [];
  protected readonly views = new LoginViews();
  protected isUserConfirmationLogin = false;
  protected hubData?: HubRetailer;
  showCaptcha = false;

  protected readonly tabTitle = ({ isRegisterTab }: Tab) =>
    isRegisterTab
      ? customText(this.retailerData(), 'registerTabTitle', 'Register')
      : customText(this.retailerData(), 'loginTabTitle', 'Login');
  private leadsTo: LeadsTo = {};

  ngOnInit(): void {
    const { registrationEmail, registrationTab, userConfirmationLogin, ...params } = this.params();
    const retailer = this.retailerData();
    this.isUserConfirmationLogin = !!userConfirmationLogin;
    this.leadsTo = this.afterLogin.getNextScreen(params);
    this.captcha.countFormSubmits(this);
    const isRegistration = params.loginOrRegister === '2';
    if (!isRegistration) {
      this.user.email = registrationEmail || this.user.email;
      this.user.allowSendPromotions ??= !!retailer.allowSendPromotionsDefault;
      this.user.policyApproval ??= !!retailer.allowTermsAndConditionsDefault;
    }
    this.views.getValidLoginScreenBasedOnBackendConfiguration(retailer.settings);
    const isRegistering = isRegistration || !!registrationTab || !!this.before.isRegistering;
    void this.createTabs(!this.views.resumeSentCode() && isRegistering);
  }

  /**
   * The tab to which the current view belongs. The registration has its own tab, and all other views belong to the
   * first one.
   */
  protected get tab(): Tab | undefined {
    const isRegistering = this.views.current === ENTER_REGISTRATION_FORM;
    return this.tabs.find(({ isRegisterTab }) => isRegisterTab === isRegistering);
  }

  /**
   * Opens a tab. If the shopper opens the registration tab during a login with a one-time code, the login tab returns
   * to that login.
   */
  protected set tab(tab: Tab | undefined) {
    const { curLoginType, views } = this;
    if (tab?.isRegisterTab) {
      if (curLoginType === 'otp') views.show(ENTER_REGISTRATION_FORM);
      else views.startWith(ENTER_REGISTRATION_FORM);
      return;
    }
    const entry = views.takePreviousView();
    if (entry) views.restore(entry);
    else views.startWith(DEFAULT);
  }

  /**
   * Whether a registration, or a login without a one-time code, is in progress. The buttons that start one are busy
   * until it ends.
   */
  protected get isSending(): boolean {
    return this.logInAndOpenNext.isRunning || this.register.isRunning;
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

  /** "default" while the form for e-mail address and password is open, and "otp" in all other views. */
  protected get curLoginType(): 'default' | 'otp' {
    return this.views.current === DEFAULT ? 'default' : 'otp';
  }

  protected onTabChanged(): void {
    if (this.tab?.isRegisterTab) this.dataLayer.push(EVENTS.VIEW_SIGN_UP);
    else if (this.curLoginType === 'default') this.dataLayer.push(EVENTS.VIEW_LOGIN);
  }

  protected showLoginWithOtp(): void {
    this.views.otpPhoneOrEmail = '';
    this.views.show(this.views.chooseFirstCodeView(this.retailerData().settings));
  }

  protected backToLogin(): void {
    this.views.show(DEFAULT);
  }

  /** Goes back within the dialog. On its first view, closes the dialog. */
  protected readonly back = (): void => {
    const entry = this.views.takePreviousView();
    if (!entry) return void this.urlDialogs.backClose();
    const { allowLoginByEmailVerification: byEmail, allowLoginBySmsVerification: bySms } = this.retailerData().settings;
    const isEmpty = entry.view === ENTER_OTP_PHONE_OR_EMAIL && !entry.otpPhoneOrEmail;
    if (isEmpty && !(byEmail && bySms)) this.views.startWith(DEFAULT);
    else this.views.restore(entry);
  };

  protected async logIn(form: FormToSend): Promise<void> {
    const { email, password } = this.user;
    await this.logInAndOpenNext(() => {
      this.dataLayer.recordButtonClick('Login to site');
      const showProblem = (problem: string) => form.showRefusal('password', problem);
      return this.session.login(email, password, this.captcha.getLastCaptchaVerifyHash(), showProblem);
    });
  }

  protected logInWithFacebook(): Promise<void> {
    return this.logInAndOpenNext(() => this.facebook.login());
  }

  protected readonly register = task(async () => {
    let offer: (() => Promise<void>) | undefined;
    const isDone = await this.registration.register(this.user, async () => {
      // Finds out now whether the shopper has closed this dialog. Later, `verifyAndGreetNewShopper` may have closed it,
      // in order to open the club's own page.
      const isOpen = !this.destroyRef.destroyed;
      // If the shopper belongs to an organisation, the app reloads at once. It must know the next screen before that.
      // Otherwise, this form would open again.
      if (!this.session.isReloading) {
        offer = await this.welcome.verifyAndGreetNewShopper(this.retailerData(), this.leadsTo);
      }
      await this.announceAndLeave('Registration completed successfully', isOpen);
    });
    if (isDone && !this.session.isReloading) void offer?.();
  });

  protected async finishCodeLogin(): Promise<void> {
    this.dataLayer.push(EVENTS.LOGIN);
    await this.afterLogin.closeLoginDialog();
    const { state, params } = this.leadsTo;
    // Passes the parameters on only to a screen that can't open without them, such as that of an order.
    const needsParams = !!state && !this.state.href(state);
    await this.afterLogin.openNextScreen({ state, params: needsParams ? params : {} });
  }

  protected readonly logInAndOpenNext = task(async (login: () => Promise<unknown>) => {
    try {
      await login();
      if (!onDevice.getItem(JUST_REGISTERED_KEY)) this.events.emit('loginForAnalyticServiceProvider');
      onDevice.setItem(JUST_REGISTERED_KEY, 'false');
      this.dataLayer.push(EVENTS.LOGIN);
      this.captcha.formSubmitSuccess(this);
      await this.announceAndLeave('You have logged in successfully');
    } catch {
      // Reports a failed login only if the shopper isn't logged in. Otherwise, a later step has failed.
      if (!this.session.getUserLoginData()) {
        this.dataLayer.push(EVENTS.ERROR_LOGIN, { data: { email: this.user.email } });
      }
      this.captcha.formSubmitFailed(this);
    }
  });

  private async announceAndLeave(message: string, isOpen = !this.destroyRef.destroyed): Promise<void> {
    setTimeout(() => setLiveAlert(message), 500);
    // A shopper who has closed the dialog before the login was complete stays on the current screen.
    if (!isOpen) return;
    await this.afterLogin.closeAndOpenNext(this.leadsTo);
  }

  private async createTabs(startsWithRegistration: boolean): Promise<void> {
    const hub = hubRetailer();
    if (hub?.id) this.hubData = await quietly(this.hubs.getData(hub.id));
    const retailer = this.retailerData();
    this.tabs = [{ id: 'login_tab', isRegisterTab: false }];
    const mayRegister =
      retailer.status !== REGISTERED_ONLY &&
      !this.isUserConfirmationLogin &&
      (!this.isOrganizationOnly || retailer.settings.registrationDomainsEnabled);
    if (mayRegister) this.tabs.push({ id: 'register_tab', isRegisterTab: true });
    if (startsWithRegistration && mayRegister) this.tab = this.tabs[1];
  }
}
