import { Location } from '@angular/common';
import { Injectable, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { Api } from '../frame/api/api';
import { retryOutages } from '../frame/api/at-last';
import { Loading } from '../frame/api/loading';
import { isOutage, outageText } from '../frame/api/outage';
import { alertFailure } from '../frame/api/tell-failure';
import type { ApiOptions, RequestError } from '../frame/api/types';
import { Config } from '../frame/config/config';
import { pathOf, withParams } from '../frame/config/start-address';
import { MDesign } from '../frame/dialogs/m-design';
import { Events } from '../frame/events';
import { declareHook } from '../frame/hook';
import { tryParseJson } from '../frame/json';
import { type Owner, inTab, onDevice } from '../frame/kept';
import { Notifications } from '../frame/notifications';
import { quietly } from '../frame/quietly';
import { Reload } from '../frame/reload';
import { requiresLogin } from '../frame/routing/page-access';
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
    /**
     * The login was removed, for example by a logout, or somebody has logged in. Loaded data about the last shopper is
     * no longer valid. At a login, this comes before `login`.
     */
    'session.ended': void;
    /** The last shopper's data has been removed from the device. */
    'session.forgotten': void;
    login: void;
    logout: void;
  }
}

/** Saves the shopper's latest changes before a logout. Returns undefined if there is nothing to save. */
export const SAVE_LAST = declareHook<() => Promise<unknown> | undefined>('the last saving of Session');

/** How long a logout waits for `SAVE_LAST` at most, in milliseconds. */
const PATIENCE = 5000;

/** For how long the login from a link is tried again after an outage, in milliseconds. */
const SIGN_ON_MS = 15_000;

/**
 * Whether a login has failed because the account must first be activated or migrated. `alertFailure` can offer to do
 * that.
 */
function isHelpOffered(failure: unknown): boolean {
  const { response } = failure as Partial<RequestError>;
  return response?.code === 'loginAccountNotActivated' || response?.error === 'migratedUser';
}

/** Returns the reason for a failed login as a text for the shopper. */
function getFailureText(failure: unknown): string {
  const { response, statusCode } = failure as Partial<RequestError>;
  if (statusCode! <= 0) return outageText(statusCode);
  return response?.error ?? `Unknown error (${statusCode ?? 'no session'})`;
}

/** The data for a login without a password. */
interface TokenLogin {
  /** The token from a login link, a one-time code, or the proof that a phone number was already verified. */
  token: string;
  /** The shopper's id from the link. */
  userId?: number | string;
  /** The phone number or e-mail address to which the code was sent. */
  otpCredentials?: string;
  otpType?: LoginWithOtpOption;
  recaptchaHash?: string | null;
  /** E-mail address of the account that the shopper has chosen, if several accounts have the same phone number. */
  email?: string;
}

/** Knows who is logged in, and handles logins and logouts. */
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
  /**
   * One entry for each caller that is holding back the reload that follows a new loyalty card, with the id of the
   * shopper who was logged in then.
   */
  private readonly holds = new Set<{ uid?: number }>();
  /** Whether a caller has allowed the reload for a new loyalty card while others were still holding it back. */
  private isReloadDue = false;
  /**
   * Settles when the login from a link has succeeded or failed. Code that may ask the shopper to log in waits for this
   * first.
   */
  signingOn?: Promise<void>;
  /** The login from a link that is in progress. `isWanted` returns false if it was given up or takes too long. */
  private linked?: { token: string; isWanted: () => boolean };
  /** Whether the shopper is being logged in by a link. If so, the next request that fails shows no alert. */
  isSSOLoginInProgress = false;
  /** How many logins, registrations and logouts have begun on this page. */
  private loginCount = 0;
  /** E-mail address to which an activation link can be sent. */
  emailForReActivation?: string;
  /**
   * Whether the app is about to reload because of the login. For example, the login has expired, or the shopper has a
   * new loyalty card.
   */
  isReloading = false;
  private reloadTimer?: ReturnType<typeof setTimeout>;
  /** The logout in progress, with the token of the login that it ends. */
  private leaving?: { token: string; done: Promise<void> };
  /** Id of the shopper whose data this tab shows. */
  private uid = this.getUserLoginData()?.uid;
  /** Id of the last shopper who was logged in on this page. It stays after their logout. */
  private lastUid = this.uid;
  /** Whether another shopper has logged in on this page since then. */
  private hasNext = false;

  constructor() {
    // If the shopper has logged out in another tab, removes what this tab has stored for them.
    if ((inTab.getItem('logouts') ?? '') !== this.logoutCount) this.clearTabStorage();
    // Reloads this tab if another tab has ended its shopper's login, or has removed the last shopper's data. Otherwise,
    // the next shopper's account could get what this tab saves.
    const reloadIfLoggedOut = (hasEnded = false) => {
      const hasLeft = this.uid && this.uid !== this.getUserLoginData()?.uid;
      if (hasLeft || hasEnded) this.reloader.reloadHereOrHome();
    };
    addEventListener('storage', ({ key, newValue }) => reloadIfLoggedOut(key === FORMER_KEY && !newValue));
    // "Back" from another site may restore this page as it was before a logout.
    addEventListener('pageshow', ({ persisted }) => persisted && reloadIfLoggedOut());
  }

  /**
   * How many logouts there have been on this device. A form compares this with the number from when it was opened. If
   * there was a logout since, it stores no draft.
   */
  get logoutCount(): string {
    return onDevice.getItem('logouts') ?? '';
  }

  /**
   * Whether the page is about to reload because another shopper has logged in. Until then, nothing may change their
   * account, because it could come from the last shopper.
   */
  get isReloadingForNext(): boolean {
    return this.isReloading && this.hasNext;
  }

  /** Returns the current login, or undefined for a guest. */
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
    return this.storedLogin;
  }

  /** The login that is stored on the device. If the URL contains a login, the current login may be another one. */
  get storedLogin(): UserLoginData | undefined {
    const kept = tryParseJson<UserLoginData | undefined>(onDevice.getItem(LOGIN_KEY), undefined);
    // Old versions of the app may have stored the id as a text.
    return kept?.token ? { ...kept, uid: Number(kept.uid) } : undefined;
  }

  /**
   * Whether the current login comes from the URL and isn't stored yet. It is stored once the shopper's account has been
   * loaded.
   */
  get isLoginOnlyFromLink(): boolean {
    const { token } = this.config.loginAsData;
    return !!token && token !== this.storedLogin?.token;
  }

  /**
   * Stores a login, or removes it if there is no `data`. Usually reloads the app if another shopper has logged in, or
   * if the organisation or loyalty card has changed. Set `isLogin` after a login, but not when `data` comes from the
   * reloaded account.
   */
  setUserLoginData(data?: NewLoginData, isLogin = false): void {
    if (isLogin && !(data?.uid && data.token)) throw new Error('No token or user id to save');
    const before: Partial<UserLoginData> = this.getUserLoginData() ?? {};
    const after = data ? toLoginData(data) : {};
    const [former, expired] = ([FORMER_KEY, EXPIRED_KEY] as const).map(key => onDevice.getItem(key));
    const isOtherShopper = (uid?: number | string | null) => !!data && !!uid && String(uid) !== String(data.uid);
    const isOther = isLogin && isOtherShopper(before.uid ?? former);
    if (isOther) this.clearAndEmitLogout();
    // `isLogin` is false when a login from the URL is stored. That login may belong to another shopper than the stored
    // data, so compare their ids here, too.
    else if ([this.storedLogin?.uid, former].some(isOtherShopper)) this.clearShopperData();
    // Before this login, the login of a different shopper has expired. Removes only the data that was kept for that
    // shopper. Newer data stays, because the shopper who logs in now may have entered it as a guest.
    else if (isOtherShopper(expired)) removeStoredData('returning');
    // What the last shopper has begun on this page may still be going on after their logout, such as joining a club on a
    // slow network. Without a reload, it would change the account of the shopper who logs in now.
    const isNext = isLogin && isOtherShopper(this.lastUid);
    this.hasNext ||= isNext;
    // The work of the last shopper must not hold back the reload that stops it.
    if (isNext) for (const hold of this.holds) if (hold.uid) this.holds.delete(hold);
    if (isNext && this.holds.size) this.isReloadDue = true;
    if (data) {
      onDevice.setItem(LOGIN_KEY, JSON.stringify(after));
      this.uid = this.lastUid = this.getUserLoginData()?.uid;
    } else this.endLogin();

    const isOtherCard = hasOtherCard(before, after);
    if (isOtherCard && this.config.loginAsData.token) this.updateCardInUrl(after.loyaltyClubCardId);
    if (isLogin) {
      this.events.emit('session.ended');
      this.events.emit('login');
    }
    const isDue = (isOtherCard || isNext) && !this.holds.size;
    if (hasOtherOrganization(before, after) || isDue || isOther) this.reload(after);
  }

  /**
   * Removes the stored login without telling the back end. The cart and an unfinished checkout stay stored, in case the
   * same shopper logs in again.
   */
  endLogin(): void {
    const uid = this.getUserLoginData()?.uid;
    if (uid) onDevice.setItem(FORMER_KEY, String(uid));
    onDevice.removeItem(LOGIN_KEY);
    this.uid = this.getUserLoginData()?.uid;
    if (uid) this.events.emit('session.ended');
  }

  /**
   * Removes a login that the back end has ended. Some data stays for the shopper's next login. Stores the shopper's id,
   * so that this data is removed if another shopper logs in.
   */
  expireLogin(): void {
    onDevice.setItem(EXPIRED_KEY, String(this.getUserLoginData()?.uid));
    inTab.removeOwnedAndOtherRetailers('shopper');
    for (const key of [LOGIN_KEY, FORMER_KEY] as const) onDevice.removeItem(key);
  }

  /**
   * Call this when a login or registration begins. The returned function tells whether it is still the last one, and
   * nobody has logged out since. If not, it mustn't log the shopper in, because somebody else may be using the device.
   */
  beginLogin(): () => boolean {
    const number = ++this.loginCount;
    return () => number === this.loginCount;
  }

  /** Logs in with a password. If that fails, usually passes the reason to `tell`, which by default shows an alert. */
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
      const answer = await this.requestSession('retailers/:rid/sessions', data, { hideError: true });
      return this.handleLoginResponse(answer, username);
    } catch (error) {
      if (!error) throw error;
      if (isHelpOffered(error)) alertFailure(this.events, error);
      else void tell(getFailureText(error));
      throw error;
    }
  }

  /** Logs in with a token from a link, or with a one-time code. */
  async loginWithToken(data: TokenLogin): Promise<SessionResponse> {
    const answer = await this.requestSession('/retailers/:rid/sessions/token', data);
    return this.handleLoginResponse(answer, answer.email);
  }

  /**
   * Logs in a shopper who has logged in on the retailer's own page and comes back by a link. Removes the stored login
   * of any other shopper first.
   */
  logInFromLink(login: TokenLogin): Promise<void> {
    const { token } = login;
    // If the shopper soon taps the link again, waits for the first login, because the back end may accept the token only
    // once.
    if (this.linked?.token === token && this.linked.isWanted()) return this.signingOn!;
    // Keeps the stored login if it belongs to the same shopper. Removing it would reload their other tabs, and they may
    // be paying in one.
    if (Number(login.userId) !== this.getUserLoginData()?.uid) this.endLogin();
    let number = this.loginCount;
    const ask = () => {
      this.isSSOLoginInProgress = true;
      number++;
      return this.loginWithToken(login);
    };
    // Limits the time for further attempts, because other code is waiting for this login. Also ends them if the shopper
    // has begun to log in by hand, because that login would have no effect otherwise.
    const end = Date.now() + SIGN_ON_MS;
    const isWanted = () => Date.now() < end && number === this.loginCount;
    this.linked = { token, isWanted };
    const done = retryOutages(ask, isWanted).catch(() => undefined);
    return (this.signingOn = done.then(() => {
      this.linked = undefined;
      this.isSSOLoginInProgress = false;
    }));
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

  /**
   * Ends the session at the back end, then on this device. If the back end can't end it, the shopper stays logged in.
   * `isTakenUp` means that this completes an interrupted logout.
   */
  async logout(isTakenUp = false): Promise<void> {
    void globalThis.nativeShell?.facebook?.logout();
    const token = this.getAuthorizationToken();
    if (!token) return;
    if (this.leaving?.token !== token) {
      // A login that is still in progress, such as one from a link, must not log the shopper in again.
      this.loginCount++;
      this.leaving = { token, done: this.endSession(token, isTakenUp) };
    }
    await this.leaving.done;
  }

  /**
   * Completes a logout if the page was closed before it had ended, because somebody else may be using the device now.
   * Doesn't end a newer login, such as one from a link.
   */
  async completeInterruptedLogout(): Promise<void> {
    await this.signingOn;
    const token = this.getAuthorizationToken();
    if (token && token === onDevice.getItem(LEAVING_KEY)) await this.logout(true);
  }

  /** Whether this token belongs to the current login, and no logout or login from a link is in progress. */
  isCurrentToken(token: string): boolean {
    return token === this.getAuthorizationToken() && token !== this.leaving?.token && !this.linked;
  }

  getAuthorizationToken(): string | undefined {
    const token = this.getUserLoginData()?.token;
    return token && 'Bearer ' + token;
  }

  /** Whether the shopper's organisation may shop in this branch. True without an organisation. */
  isOrganizationBranch(branchId: number): boolean {
    return this.getUserLoginData()?.organizationBranches?.includes(branchId) ?? true;
  }

  /**
   * Runs `work` without the reload that normally follows a new loyalty card. Unlike `holdBackReload`, doesn't reload
   * the app afterwards either.
   */
  async runWithoutReload<T>(work: () => Promise<T>): Promise<T> {
    const release = this.addHold();
    try {
      return await work();
    } finally {
      release();
    }
  }

  /**
   * Runs `work` before a reload that is about to come, for example because the shopper who has just logged in belongs
   * to an organisation. For work that decides which screen opens after the reload.
   */
  async runBeforeReload<T>(work: () => Promise<T>): Promise<T> {
    const isDue = !!this.reloadTimer;
    clearTimeout(this.reloadTimer);
    try {
      return await work();
    } finally {
      if (isDue) this.reloadSoon();
    }
  }

  /**
   * Delays the reload of the app that follows a change of the shopper's loyalty card. The app reloads when the returned
   * function is called, for example after the shopper has read a message. If several callers delay the reload, it waits
   * for the last one.
   */
  holdBackReload(): () => void {
    const before = this.getUserLoginData() ?? {};
    const release = this.addHold();
    return () => {
      release();
      const login = this.getUserLoginData();
      // After a logout, the shopper's loyalty card no longer matters, so the app needn't reload for it.
      const isDue = !!login && (this.isReloadDue || hasOtherCard(before, login));
      this.isReloadDue = isDue && !!this.holds.size;
      if (isDue && !this.holds.size) this.reload(login);
    };
  }

  private addHold(): () => void {
    const hold = { uid: this.uid };
    this.holds.add(hold);
    return () => void this.holds.delete(hold);
  }

  /** If `isTakenUp` is set, shows no failure, and after an outage, the next `completeInterruptedLogout` tries again. */
  private async endSession(token: string, isTakenUp: boolean): Promise<void> {
    const path = pathOf(this.location.path());
    const url = 'retailers/:rid/sessions/session';
    let answer: { success?: boolean } | null;
    let isOpen = false;
    try {
      onDevice.setItem(LEAVING_KEY, token);
      const last = this.saveLast();
      if (last) await Promise.race([quietly(last), wait(PATIENCE)]).finally(this.loading.showLoading(null));
      answer = await this.api.request({ method: 'DELETE', url }, { fireAndForgot: isTakenUp });
    } catch (error) {
      isOpen = isTakenUp && isOutage(error);
      if ((error as Partial<RequestError>).statusCode !== 401) return;
      // The back end has already ended this session.
      answer = { success: true };
    } finally {
      this.leaving = undefined;
      // If the page is closing, its request is cancelled and this timeout never runs. In that case,
      // `completeInterruptedLogout` completes the logout after the next start.
      if (!isOpen) setTimeout(() => onDevice.removeItem(LEAVING_KEY));
    }
    // Somebody may have logged in again during the request. That login stays.
    if ((this.getAuthorizationToken() ?? token) !== token) return;
    // If the URL contains this login, the app has to reload without it.
    const isLinked = !!this.config.loginAsData.token;
    this.isReloading ||= isLinked;
    this.setUserLoginData();
    // Usually opens the home screen. If the shopper has opened another screen during the request, or if this completes
    // an interrupted logout, the current screen stays open, unless it requires a login.
    const { current, transition } = this.state;
    const hasGoneOn = isTakenUp || (!!transition && !transition.dynamic()) || pathOf(this.location.path()) !== path;
    // A login dialog above the home screen may just be closing. Opening the home screen again would interrupt that, and
    // the dialog would stay in the URL.
    const isClosingDialog = transition?.dynamic() && transition.to().name === 'app.home';
    const mustLeave = (answer?.success && !hasGoneOn) || requiresLogin(transition?.to() ?? current);
    if (mustLeave && !isClosingDialog) this.state.go('app.home');
    onDevice.setItem('logouts', String(Number(this.logoutCount) + 1));
    this.clearTabStorage();
    this.clearAndEmitLogout('guest');
    if (isLinked) this.reloader.endLinkedLogin();
  }

  /** Removes the shopper's data from this tab, also what they had entered as a guest. */
  private clearTabStorage(): void {
    inTab.removeOwnedAndOtherRetailers('shopper', 'returning', 'guest');
    inTab.setItem('logouts', this.logoutCount);
  }

  private clearAndEmitLogout(...owners: Owner[]): void {
    this.clearShopperData(...owners);
    // Doesn't remove this entry, because without it the next login would count as the first one on this device.
    if (onDevice.getItem(JUST_REGISTERED_KEY)) onDevice.setItem(JUST_REGISTERED_KEY, 'false');
    this.events.emit('logout');
  }

  private clearShopperData(...owners: Owner[]): void {
    removeStoredData('shopper', 'returning', ...owners);
    this.events.emit('session.forgotten');
  }

  /**
   * Returns the response to a login. Rejects with undefined if a later login has begun meanwhile, or if somebody else
   * has logged in in another tab, because the next shopper would go on in this shopper's account.
   */
  private async requestSession(url: string, data: object, options?: ApiOptions): Promise<SessionResponse> {
    const isLast = this.beginLogin();
    const before = this.getUserLoginData()?.uid;
    const answer = await this.api.request<SessionResponse>({ method: 'POST', url, data }, options);
    const now = this.getUserLoginData()?.uid;
    if (!isLast() || (now && ![before, answer.userId].includes(now))) throw undefined;
    return answer;
  }

  private handleLoginResponse(answer: SessionResponse, email?: string): SessionResponse {
    if (!answer.token) throw answer;
    // The shopper is logged in, and needs no one-time code any more.
    inTab.removeItem(SENT_CODE_KEY);
    this.setUserLoginData({ ...answer, uid: answer.userId, email }, true);
    if (!answer.isPolicyApproved) this.consent.askIfDue(answer.userId, POLICY_ENFORCEMENT_MODES.SHOW);
    return answer;
  }

  /**
   * Updates the loyalty card in a URL that also contains the login. Otherwise, the app would use the old card again
   * after a reload.
   */
  private updateCardInUrl(card?: string | number): void {
    const loyaltyClubCardId = card ? String(card) : null;
    this.location.replaceState(withParams(this.location.path(), { loyaltyClubCardId }));
  }

  private reload(login: Partial<UserLoginData>): void {
    if (this.config.loginAsData.token) {
      // After each reload, the app reads the login and the organisation from the URL again. If that organisation is out
      // of date, the app would reload forever. So it reloads only once for the same change.
      const { token: _token, ...reason } = login;
      if (inTab.getItem(RELOADED_KEY) === JSON.stringify(reason)) return;
      inTab.setItem(RELOADED_KEY, JSON.stringify(reason));
    }
    this.isReloading = true;
    this.reloadSoon();
  }

  private reloadSoon(): void {
    this.reloadTimer = setTimeout(() => this.reloader.reload(), 50);
  }
}

function removeStoredData(...owners: Owner[]): void {
  for (const storage of [onDevice, inTab]) storage.removeOwnedAndOtherRetailers(...owners);
}

const LOGIN_KEY = 'userLoginData';
/** Id of the shopper whose stored login was removed without a logout. Their other data is still on the device. */
const FORMER_KEY = 'formerShopper';
/**
 * Id of the shopper whose login has expired. Of their data, the device still stores only what they should find again
 * after the next login.
 */
const EXPIRED_KEY = 'expiredShopper';
const RELOADED_KEY = 'userLoginAsReloadedFor';
/** Token of a login whose logout has begun, but hasn't ended yet. */
const LEAVING_KEY = 'leavingShopper';
