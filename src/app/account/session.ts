import { Location } from '@angular/common';
import { Injectable, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { Api } from '../frame/api/api';
import { atLast } from '../frame/api/at-last';
import { Loading } from '../frame/api/loading';
import { isOutage, whatFailed } from '../frame/api/outage';
import { tellFailure } from '../frame/api/tell-failure';
import type { RequestError } from '../frame/api/types';
import { Config } from '../frame/config/config';
import { pathOf, withParams } from '../frame/config/start-address';
import { MDesign } from '../frame/dialogs/m-design';
import { Events } from '../frame/events';
import { hook } from '../frame/hook';
import { tryParseJson } from '../frame/json';
import { type Owner, inTab, onDevice } from '../frame/kept';
import { Notifications } from '../frame/notifications';
import { quietly } from '../frame/quietly';
import { Reload } from '../frame/reload';
import { isForShoppers } from '../frame/routing/page-access';
import { wait } from '../frame/wait';
import {
  JUST_REGISTERED_KEY,
  LOGIN_WITH_OTP_OPTIONS,
  LoginWithOtpOption,
  POLICY_ENFORCEMENT_MODES,
  SENT_CODE_KEY,
} from './enums';
import { EMAIL, hasOtherCard, hasOtherOrganization, toLoginData } from './login-data';
import { PolicyConsent } from './policy-approval/policy-consent';
import type { NewLoginData, SessionResponse, UserLoginData } from './types';

declare module '../frame/events' {
  interface AppEvents {
    /** What is held of the shopper so far is nobody's any more. Comes before `login` and `logout`. */
    'session.ended': void;
    /** The device has forgotten what was only the last shopper's. */
    'session.forgotten': void;
    login: void;
    logout: void;
  }
}

/** Saves what the shopper did last, while they are still logged in. Answers nothing where all is saved. */
export const SAVE_LAST = hook<() => Promise<unknown> | undefined>('the last saving of Session');

/** Nobody waits longer for it, in milliseconds, to be logged out. */
const PATIENCE = 5000;

/** For so long a link's login is asked for again on a bad line. */
const SIGN_ON_MS = 15_000;

/** Who has yet to activate or take over the account is helped with that: the password may well be right. */
function hasHelp(failure: unknown): boolean {
  const { response } = failure as Partial<RequestError>;
  return response?.code === 'loginAccountNotActivated' || response?.error === 'migratedUser';
}

/** Why a login failed, where the shopper isn't helped with it. */
function reasonOf(failure: unknown): string {
  const { response, statusCode } = failure as Partial<RequestError>;
  if (statusCode! <= 0) return whatFailed(statusCode);
  return response?.error ?? `Unknown error (${statusCode ?? 'no session'})`;
}

/** What lets a shopper in without a password. */
interface TokenLogin {
  /** Of a sign-on link, or a one-time code. */
  token: string;
  /** Whom the link names. */
  userId?: number | string;
  /** The phone number or address to which the code was sent, and which of them it is. */
  otpCredentials?: string;
  otpType?: LoginWithOtpOption;
  recaptchaHash?: string | null;
  /** The account that was chosen, where several have that number. */
  email?: string;
}

/** Who is logged in. */
@Injectable({ providedIn: 'root' })
export class Session {
  private readonly api = inject(Api);
  private readonly config = inject(Config);
  private readonly consent = inject(PolicyConsent);
  private readonly events = inject(Events);
  private readonly loading = inject(Loading);
  private readonly location = inject(Location);
  private readonly mDesign = inject(MDesign);
  private readonly notifications = inject(Notifications);
  private readonly reloader = inject(Reload);
  private readonly saveLast = inject(SAVE_LAST);
  private readonly state = inject(StateService);
  /** So many wait with the reload that a new loyalty card brings. */
  private holdingReload = 0;
  /** One of them has let go, and had a new card to reload for. */
  private isReloadDue = false;
  /** The login that a link brings is on its way: whoever needs one waits for it before asking. */
  signingOn?: Promise<void>;
  private isSigningOn = false;
  /** A single sign-on is under way: its failure isn't shown. */
  isSSOLoginInProgress = false;
  /** Where an activation link is to be sent. */
  emailForReActivation?: string;
  /** The app is about to load anew: another card or organisation changes much of what it holds, or the login has expired. */
  isReloading = false;
  /** The logout that is on its way, and the token that it ends. */
  private leaving?: { token: string; done: Promise<void> };
  /** Whose app this tab has become. */
  private uid = this.getUserLoginData()?.uid;

  constructor() {
    // Who has left in another tab has left this one, too.
    if ((inTab.getItem('logouts') ?? '') !== this.logouts) this.endVisit();
    // What this tab shows belongs to a shopper who left in another one: saved now, it would go to the next.
    const follow = (hasEnded = false) => {
      const hasLeft = this.uid && this.uid !== this.getUserLoginData()?.uid;
      if (hasLeft || hasEnded) this.reloader.handOver();
    };
    addEventListener('storage', ({ key, newValue }) => follow(key === FORMER_KEY && !newValue));
    // "Back" from another site may show the page as it was before they left.
    addEventListener('pageshow', ({ persisted }) => persisted && follow());
  }

  /** Another one after each logout: what was begun before isn't kept any more. */
  get logouts(): string {
    return onDevice.getItem('logouts') ?? '';
  }

  /** Nothing for a guest. */
  getUserLoginData(): UserLoginData | undefined {
    const { token, userId: uid, loyaltyClubCardId, organization } = this.config.loginAsData;
    if (token) {
      return {
        uid,
        token,
        branchKeyOrganization: organization?.id,
        organizationRoleId: organization?.roleId,
        organizationTypeId: organization?.organizationTypeId,
        organizationBranches: organization?.branches?.map(({ id }) => id),
        loyaltyClubCardId,
      } as UserLoginData;
    }
    return this.keptLogin;
  }

  /** Of this device, whoever the link that opened the app has logged in. */
  get keptLogin(): UserLoginData | undefined {
    const kept = tryParseJson<UserLoginData | undefined>(onDevice.getItem(LOGIN_KEY), undefined);
    // Logins of long ago may have it as a text.
    return kept?.token ? { ...kept, uid: Number(kept.uid) } : undefined;
  }

  /** The login is only a link's so far. The device takes it over once the back end has told who that is. */
  get isOnlyLinked(): boolean {
    const { token } = this.config.loginAsData;
    return !!token && token !== this.keptLogin?.token;
  }

  /**
   * Every login ends here, and every reading of the shopper's record, which may tell of another card or organisation.
   * Nothing as `data` clears the login. `isLogin` marks a new login, of which every listener hears.
   */
  setUserLoginData(data?: NewLoginData, isLogin = false): void {
    if (isLogin && !(data?.uid && data.token)) throw new Error('No token or user id to save');
    const before: Partial<UserLoginData> = this.getUserLoginData() ?? {};
    const after = data ? toLoginData(data) : {};
    const [former, expired] = ([FORMER_KEY, EXPIRED_KEY] as const).map(key => onDevice.getItem(key));
    const isOthers = (uid?: number | string | null) => !!data && !!uid && String(uid) !== String(data.uid);
    const isOther = isLogin && isOthers(before.uid ?? former);
    if (isOther) this.clearAway();
    // Who comes by a link isn't logged in anew, but may be somebody else than who was here before.
    else if ([this.keptLogin?.uid, former].some(isOthers)) this.clear();
    // All else that the device has is what a guest has chosen since.
    else if (isOthers(expired)) forgetAll('returning');
    if (data) {
      onDevice.setItem(LOGIN_KEY, JSON.stringify(after));
      this.uid = this.getUserLoginData()?.uid;
    } else this.forget();

    const isOtherCard = hasOtherCard(before, after);
    if (isOtherCard && this.config.loginAsData.token) this.setCardInAddress(after.loyaltyClubCardId);
    if (isLogin) {
      this.events.emit('session.ended');
      this.events.emit('login');
    }
    if (hasOtherOrganization(before, after) || (isOtherCard && !this.holdingReload) || isOther) this.reload(after);
  }

  /**
   * Nobody is logged in on this device any more; the back end isn't told. The cart and an unfinished checkout wait for
   * the same shopper.
   */
  forget(): void {
    const uid = this.getUserLoginData()?.uid;
    if (uid) onDevice.setItem(FORMER_KEY, String(uid));
    onDevice.removeItem(LOGIN_KEY);
    this.uid = this.getUserLoginData()?.uid;
    if (uid) this.events.emit('session.ended');
  }

  /** The back end has ended the login, and the device is about to be cleared: what is only the shopper's waits for them. */
  expire(): void {
    onDevice.setItem(EXPIRED_KEY, String(this.getUserLoginData()?.uid));
    inTab.end('shopper');
    for (const key of [LOGIN_KEY, FORMER_KEY] as const) onDevice.removeItem(key);
  }

  /** Shows its own failures; `tell` does so in place of an alert. */
  async login(
    username: string,
    password: string,
    recaptchaHash?: string | null,
    tell: (problem: string) => unknown = problem => this.mDesign.alert(problem),
  ): Promise<SessionResponse> {
    this.emailForReActivation = username;
    const { token: appToken, service } = this.notifications.data;
    const data = { username, password, recaptchaHash, ...(appToken && { service, appToken }) };
    try {
      const url = 'retailers/:rid/sessions';
      const answer = await this.api.request<SessionResponse>({ method: 'POST', url, data }, { hideError: true });
      return this.accept(answer, username);
    } catch (error) {
      if (hasHelp(error)) tellFailure(this.events, error);
      else void tell(reasonOf(error));
      throw error;
    }
  }

  /** For sign-on links and one-time codes. */
  async loginWithToken(data: TokenLogin): Promise<SessionResponse> {
    const url = '/retailers/:rid/sessions/token';
    const answer = await this.api.request<SessionResponse>({ method: 'POST', url, data });
    return this.accept(answer, answer.email);
  }

  /** Logs in who has done so on the retailer's own page, whoever was logged in here before. */
  signOn(login: TokenLogin): Promise<void> {
    // The same shopper may be paying in another tab, which would end with their login.
    if (Number(login.userId) !== this.getUserLoginData()?.uid) this.forget();
    this.isSigningOn = true;
    const ask = () => {
      // The next failure isn't shown: the shopper asked for nothing.
      this.isSSOLoginInProgress = true;
      return this.loginWithToken(login);
    };
    // Whoever needs a login is kept waiting for it.
    const end = Date.now() + SIGN_ON_MS;
    const done = atLast(ask, () => Date.now() < end).then(() => void (this.isSSOLoginInProgress = false));
    return (this.signingOn = done.catch(() => undefined).finally(() => (this.isSigningOn = false)));
  }

  async generateOtpCode(
    otpCredentials: string,
    typeOfOtp: LoginWithOtpOption,
    recaptchaHash?: string | null,
  ): Promise<void> {
    await this.api.request({
      method: 'POST',
      url: '/retailers/:rid/sessions/generate-otp-code',
      data: { otpCredentials, typeOfOtp, recaptchaHash },
    });
  }

  getTypeOfOTPFromCredentials(credentials: string): LoginWithOtpOption {
    return EMAIL.test(credentials) ? LOGIN_WITH_OTP_OPTIONS.EMAIL : LOGIN_WITH_OTP_OPTIONS.PHONE_NUMBER;
  }

  /** Ends the session on the back end, then here. When the back end can't, the shopper stays logged in. */
  async logout(isTakenUp = false): Promise<void> {
    void globalThis.nativeShell?.facebook?.logout();
    const token = this.getAuthorizationToken();
    if (!token) return;
    if (this.leaving?.token !== token) this.leaving = { token, done: this.end(token, isTakenUp) };
    await this.leaving.done;
  }

  /**
   * Who closed the page in the middle of it has left all the same: the next one to open the shop may be somebody else. It
   * ends no login that came later, as by a link.
   */
  async finishLogout(): Promise<void> {
    await this.signingOn;
    const token = this.getAuthorizationToken();
    if (token && token === onDevice.getItem(LEAVING_KEY)) await this.logout(true);
  }

  /** Whether the shopper is logged in with that token, and isn't about to leave or to get another. */
  isHeld(token: string): boolean {
    return token === this.getAuthorizationToken() && token !== this.leaving?.token && !this.isSigningOn;
  }

  getAuthorizationToken(): string | undefined {
    const token = this.getUserLoginData()?.token;
    return token && 'Bearer ' + token;
  }

  /** Whether the shopper's organisation, if any, may shop there. */
  isOrganizationBranch(branchId: number): boolean {
    return this.getUserLoginData()?.organizationBranches?.includes(branchId) ?? true;
  }

  /** A loyalty card that comes with this work reloads nothing, not even afterwards. */
  async withoutReload<T>(work: () => Promise<T>): Promise<T> {
    this.holdingReload++;
    try {
      return await work();
    } finally {
      this.holdingReload--;
    }
  }

  /**
   * A new loyalty card reloads the app only once the answered function is called, so that the shopper can read what the
   * club says first. Where several were answered, the last call reloads.
   */
  putOffReload(): () => void {
    const before = this.getUserLoginData() ?? {};
    this.holdingReload++;
    return () => {
      this.holdingReload--;
      const login = this.getUserLoginData();
      // Who has logged out takes the card along.
      const isDue = !!login && (this.isReloadDue || hasOtherCard(before, login));
      this.isReloadDue = isDue && !!this.holdingReload;
      if (isDue && !this.holdingReload) this.reload(login);
    };
  }

  /** What is taken up again is done in silence, and once more later if no answer comes. */
  private async end(token: string, isTakenUp: boolean): Promise<void> {
    const path = pathOf(this.location.path());
    const url = 'retailers/:rid/sessions/session';
    let answer: { success?: boolean } | null;
    let isOpen = false;
    try {
      onDevice.setItem(LEAVING_KEY, token);
      const last = this.saveLast();
      if (last) await Promise.race([quietly(last), wait(PATIENCE)]).finally(this.loading.raise(null));
      answer = await this.api.request({ method: 'DELETE', url }, { fireAndForgot: isTakenUp });
    } catch (error) {
      isOpen = isTakenUp && isOutage(error);
      if ((error as Partial<RequestError>).statusCode !== 401) return;
      // The back end has ended it already.
      answer = { success: true };
    } finally {
      this.leaving = undefined;
      // Not in a page that is closing, which breaks the request off: the next one takes it up.
      if (!isOpen) setTimeout(() => onDevice.removeItem(LEAVING_KEY));
    }
    // Another shopper may have come meanwhile.
    if ((this.getAuthorizationToken() ?? token) !== token) return;
    // The address would bring the login back, which the back end doesn't know any more.
    const isLinked = !!this.config.loginAsData.token;
    this.isReloading ||= isLinked;
    this.setUserLoginData();
    // Who has gone on meanwhile stays there, if that is a screen for guests, too.
    const { current, transition } = this.state;
    const hasGoneOn = isTakenUp || (!!transition && !transition.dynamic()) || pathOf(this.location.path()) !== path;
    if ((answer?.success && !hasGoneOn) || isForShoppers(transition?.to() ?? current)) this.state.go('app.home');
    onDevice.setItem('logouts', String(Number(this.logouts) + 1));
    this.endVisit();
    this.clearAway('guest');
    if (isLinked) this.reloader.endLinkedLogin();
  }

  /** Also what was begun as a guest. */
  private endVisit(): void {
    inTab.end('shopper', 'returning', 'guest');
    inTab.setItem('logouts', this.logouts);
  }

  /** Nothing of the last shopper's is left for the next one. */
  private clearAway(...owners: Owner[]): void {
    this.clear(...owners);
    // Without it this would be the first login on the device.
    if (onDevice.getItem(JUST_REGISTERED_KEY)) onDevice.setItem(JUST_REGISTERED_KEY, 'false');
    this.events.emit('logout');
  }

  private clear(...owners: Owner[]): void {
    forgetAll('shopper', 'returning', ...owners);
    this.events.emit('session.forgotten');
  }

  private accept(answer: SessionResponse, email?: string): SessionResponse {
    if (!answer.token) throw answer;
    // Nobody looks for the code any more.
    inTab.removeItem(SENT_CODE_KEY);
    this.setUserLoginData({ ...answer, uid: answer.userId, email }, true);
    if (!answer.isPolicyApproved) this.consent.ask(answer.userId, POLICY_ENFORCEMENT_MODES.SHOW);
    return answer;
  }

  /** The address that logged somebody in also says the card, and is read again after a reload. */
  private setCardInAddress(card?: string | number): void {
    const loyaltyClubCardId = card ? String(card) : null;
    this.location.replaceState(withParams(this.location.path(), { loyaltyClubCardId }));
  }

  private reload(login: Partial<UserLoginData>): void {
    if (this.config.loginAsData.token) {
      // The address keeps telling the old organisation, so the same difference must not reload again.
      const { token: _token, ...reason } = login;
      if (inTab.getItem(RELOADED_KEY) === JSON.stringify(reason)) return;
      inTab.setItem(RELOADED_KEY, JSON.stringify(reason));
    }
    this.isReloading = true;
    // Only once: on a slow line another would break off the page that is coming.
    setTimeout(() => this.reloader.reload(), 50);
  }
}

function forgetAll(...owners: Owner[]): void {
  for (const storage of [onDevice, inTab]) storage.end(...owners);
}

const LOGIN_KEY = 'userLoginData';
/** Whose things the device still holds, after a login that ended without a logout. */
const FORMER_KEY = 'formerShopper';
/** Whose those things are that outlive a login which has expired. */
const EXPIRED_KEY = 'expiredShopper';
const RELOADED_KEY = 'userLoginAsReloadedFor';
/** The token that a logout on its way ends. */
const LEAVING_KEY = 'leavingShopper';
