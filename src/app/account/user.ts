import { Location } from '@angular/common';
import { Injectable, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { DELIVERY_TYPES } from '../areas/enums';
import { SEARCH_SORT_BOOST_TYPES } from '../product/enums';
import { Api } from '../frame/api/api';
import type { ApiOptions, RequestError } from '../frame/api/types';
import { Config } from '../frame/config/config';
import { withParams } from '../frame/config/start-address';
import type { Area, RetailerSettings } from '../frame/config/types';
import { MDesign } from '../frame/dialogs/m-design';
import { Events } from '../frame/events';
import { tryParseJson } from '../frame/json';
import { Notifications } from '../frame/notifications';
import { Reload } from '../frame/reload';
import { Root } from '../frame/root';
import {
  LOGIN_WITH_OTP_OPTIONS,
  LoginWithOtpOption,
  POLICY_ENFORCEMENT_MODES,
  USER_ERRORS,
  USER_VERIFICATION_STATUS,
} from './enums';
import { EMAIL, hasOtherOrganization, toLoginData } from './login-data';
import type { PolicyApproval } from './policy-approval/policy-approval';
import type {
  NewLoginData,
  NewTicketComment,
  ReplacementSuggestion,
  SessionResponse,
  Ticket,
  UserLoginData,
  UserSettings,
} from './types';

declare module '../frame/events' {
  interface AppEvents {
    login: void;
    logout: void;
  }
}

/** Who is logged in, and the shopper's record. */
@Injectable({ providedIn: 'root' })
export class User {
  private readonly api = inject(Api);
  private readonly config = inject(Config);
  private readonly events = inject(Events);
  private readonly location = inject(Location);
  private readonly mDesign = inject(MDesign);
  private readonly notifications = inject(Notifications);
  private readonly reloader = inject(Reload);
  private readonly root = inject(Root);
  private readonly state = inject(StateService);

  /** The shopper's record as last read: one object for good, filled and emptied in place. */
  readonly settings: UserSettings = {};
  private reading?: Promise<UserSettings>;
  private separateReading?: Promise<UserSettings>;
  private isTriggerMultiLoyalty = false;
  private consent?: Promise<void>;
  private retailerData?: RetailerSettings;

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
    const kept = tryParseJson<UserLoginData | undefined>(localStorage.getItem(LOGIN_KEY), undefined);
    return kept?.token ? kept : undefined;
  }

  /** Nothing as `data` clears the login. `isLogin` marks a new login, of which every listener hears. */
  setUserLoginData(data?: NewLoginData, isLogin = false): void {
    if (isLogin && !(data?.uid && data.token)) throw new Error('No token or user id to save');
    const before: Partial<UserLoginData> = this.getUserLoginData() ?? {};
    const after = data ? toLoginData(data) : {};
    if (data) localStorage.setItem(LOGIN_KEY, JSON.stringify(after));
    else localStorage.removeItem(LOGIN_KEY);

    const hasOtherCard = before.loyaltyClubCardId !== after.loyaltyClubCardId;
    if (hasOtherCard && this.config.loginAsData.token) this.setCardInAddress(after.loyaltyClubCardId);
    if (isLogin) {
      this.reading = this.separateReading = undefined;
      this.events.emit('login');
    }
    if (hasOtherOrganization(before, after) || (hasOtherCard && !this.isTriggerMultiLoyalty)) this.reload(after);
  }

  /** Shows its own failures. */
  async login(username: string, password: string, recaptchaHash?: string | null): Promise<SessionResponse> {
    const { token: appToken, service } = this.notifications.data;
    const data = { username, password, recaptchaHash, ...(appToken && { service, appToken }) };
    try {
      const url = 'retailers/:rid/sessions';
      const answer = await this.api.request<SessionResponse>({ method: 'POST', url, data }, { hideError: true });
      return this.accept(answer, username);
    } catch (error) {
      const { response, statusCode } = error as Partial<RequestError>;
      void this.mDesign.alert(response?.error ?? `Unknown error (${statusCode ?? 'no session'})`);
      throw error;
    }
  }

  /** For sign-on links, and for one-time codes, which come as `token`. */
  async loginWithToken(
    userId: number | undefined,
    token: string,
    otpCredentials?: string,
    otpType?: LoginWithOtpOption,
    recaptchaHash?: string | null,
    email?: string,
  ): Promise<SessionResponse> {
    const answer = await this.api.request<SessionResponse>({
      method: 'POST',
      url: '/retailers/:rid/sessions/token',
      data: { userId, email, token, otpCredentials, otpType, recaptchaHash },
    });
    return this.accept(answer, answer.email);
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
  async logout(): Promise<void> {
    void globalThis.nativeShell?.facebook?.logout();
    if (!this.getUserLoginData()) return;
    const url = 'retailers/:rid/sessions/session';
    let answer: { success?: boolean } | null;
    try {
      answer = await this.api.request({ method: 'DELETE', url });
    } catch {
      return;
    }
    this.reading = this.separateReading = undefined;
    this.fillSettings({});
    this.setUserLoginData();
    for (const key of ['deliveryArea', 'ageRestriction']) localStorage.removeItem(key);
    if (answer?.success) this.state.go('app.home');
    delete (this.config as { checkoutData?: unknown }).checkoutData;
    this.events.emit('logout');
  }

  getAuthorizationToken(): string | undefined {
    const token = this.getUserLoginData()?.token;
    return token && 'Bearer ' + token;
  }

  /** Whether the shopper's organisation, if any, may shop there. */
  isOrganizationBranch(branchId: number): boolean {
    return this.getUserLoginData()?.organizationBranches?.includes(branchId) ?? true;
  }

  /** While set, a changed loyalty card doesn't reload the app. */
  setIsTriggerMultiLoyalty(flag: boolean): void {
    this.isTriggerMultiLoyalty = flag;
  }

  /** Held until the next login, logout or forced reading. Rejects with "not logged in" for a guest. */
  getUserSettings(force = false): Promise<UserSettings> {
    if (force || !this.reading) this.reading = this.readSettings();
    return this.reading;
  }

  getData(force = false): Promise<UserSettings> {
    return this.getUserSettings(force);
  }

  isVerified(): boolean {
    if (this.config.retailer?.settings.isUserVerificationActive !== 'true') return true;
    const { NOT_VERIFIED, SENT } = USER_VERIFICATION_STATUS;
    const { verificationStatusId: status } = this.settings;
    return !!status && status !== NOT_VERIFIED && status !== SENT;
  }

  /** A reading of its own that changes nothing else. */
  async getUserSettingsMultiLoyalty(): Promise<UserSettings> {
    if (this.separateReading) return this.separateReading;
    await this.config.waitForBranchId();
    if (!this.getUserLoginData()) throw USER_ERRORS.NOT_LOGGED_IN;
    return (this.separateReading = this.requestSettings());
  }

  /** Tells the back end the shopper's area; without a user id that of the guest's cart. */
  setUserArea(
    area: Area & { branchId?: number; branch?: { id: number } },
    userId?: number,
    options?: ApiOptions,
  ): Promise<unknown> {
    const { id: areaId, name: areaName, deliveryTypeId } = area;
    const isDelivery = deliveryTypeId === DELIVERY_TYPES.DELIVERY;
    const deliveryTypeIds = isDelivery ? [deliveryTypeId, DELIVERY_TYPES.EXPRESS_DELIVERY] : [deliveryTypeId];
    if (!userId) return this.updateDeliveryLineAnonymous(area, deliveryTypeIds, options);
    return this.api.request({
      method: 'POST',
      url: '/v2/retailers/:rid/users/:uid/set-area',
      data: {
        userId,
        areaId,
        areaName,
        branchId: area.branchId ?? area.branch?.id ?? null,
        deliveryTypeId: deliveryTypeIds,
        cartId: serverCartId() || null,
        includeDeliveryFeeInCart: this.config.retailer?.settings.includeDeliveryFeeInCart === 'true',
      },
    });
  }

  async updateDeliveryLineAnonymous(
    { id: areaId }: { id?: number },
    deliveryTypeIds: number[],
    options?: ApiOptions,
  ): Promise<unknown> {
    const cartId = serverCartId();
    if (!areaId || !deliveryTypeIds.length || !cartId || !this.config.branch?.id) return true;
    const url = `/v2/retailers/:rid/branches/:bid/carts/${cartId}/delivery-line`;
    return this.api.request({ method: 'POST', url, data: { areaId, deliveryTypeIds } }, options);
  }

  getReplacementSuggestions<P>(
    productIds: number[],
    excludeIds: number[],
  ): Promise<ReplacementSuggestion<P>[] | undefined> {
    return this.replacements('/getReplacements', productIds, { productIds, excludeIds });
  }

  /** Records which replacements the shopper took. */
  updateReplacementSuggestions(selections: ReplacementSuggestion<{ id: number; approved: true }>[]): Promise<unknown> {
    return this.replacements('', selections, { selections }, { userId: this.getUserLoginData()?.uid });
  }

  /** Marks the products that are out of stock and have replacements. */
  async injectSuggestionsForProducts<
    P extends {
      id: number;
      branch?: { isOutOfStock?: boolean };
      showReplacementLabel?: boolean;
      _suggestions?: unknown[];
    },
  >(products: P[]): Promise<void> {
    if (!this.config.retailer?.settings.enablePersonalReplacement) return;
    const missing = products.filter(({ branch }) => branch?.isOutOfStock);
    const ids = missing.map(({ id }) => id);
    const answer = (await this.getReplacementSuggestions<P>(ids, []).catch(() => undefined)) ?? [];
    for (const { id, suggestions } of answer.filter(each => each.suggestions?.length)) {
      for (const product of missing.filter(each => each.id === id)) {
        product.showReplacementLabel = true;
        product._suggestions = suggestions;
      }
    }
  }

  /** The retailer's record as the back end keeps it for accounts; held unless forced. */
  async getRetailerData(force = false): Promise<RetailerSettings> {
    if (force || !this.retailerData) this.retailerData = await this.api.request({ url: 'retailers/:rid' });
    return this.retailerData!;
  }

  /** Puts first what the shopper bought before, where the retailer wants it. */
  async getPurchasesSortBoost(): Promise<{ sortType: number; topPriority: string } | undefined> {
    await this.config.waitForInit();
    const id = this.getUserLoginData()?.uid;
    if (!this.config.retailer?.isUserPurchasesPersonalizationActive || !id) return undefined;
    return {
      sortType: SEARCH_SORT_BOOST_TYPES.USER_LAST_PURCHASED_PRODUCTS,
      topPriority: JSON.stringify([{ id }]),
    };
  }

  async getUserTickets(getLastData?: boolean): Promise<Ticket[]> {
    const url = '/retailers/:rid/users/tickets/customer';
    return (await this.api.request<{ tickets: Ticket[] }>({ url, params: { getLastData } })).tickets;
  }

  createUserTicketComment(data: NewTicketComment): Promise<unknown> {
    return this.api.request({ method: 'POST', url: '/retailers/:rid/users/tickets/customer', data });
  }

  async uploadTicketAttachment(file?: File): Promise<{ url: { fullUrl: string } } | undefined> {
    if (!file) return undefined;
    const data = new FormData();
    data.append('attachment', file);
    return this.api.request({ method: 'POST', url: '/retailers/:rid/tickets/comments/attachments/_upload', data });
  }

  resendActivationLink(email: string): Promise<unknown> {
    const url = '/v2/retailers/:rid/users/verification/resend-activation-link';
    return this.api.request({ method: 'POST', url, data: { email } });
  }

  setNewPassword(
    email: string,
    resetCode: string,
    password: string,
    extra?: Record<string, unknown>,
  ): Promise<unknown> {
    const url = '/retailers/:rid/users/_setNewPassword';
    return this.api.request({ method: 'POST', url, data: { ...extra, email, resetCode, password } });
  }

  private accept(answer: SessionResponse, email?: string): SessionResponse {
    if (!answer.token) throw answer;
    this.fillSettings({});
    this.setUserLoginData({ ...answer, uid: answer.userId, email }, true);
    if (!answer.isPolicyApproved) this.askConsent(answer.userId, POLICY_ENFORCEMENT_MODES.SHOW);
    return answer;
  }

  private async readSettings(): Promise<UserSettings> {
    await this.config.waitForBranchId();
    const login = this.getUserLoginData();
    if (!login) throw USER_ERRORS.NOT_LOGGED_IN;
    const isStillLoggedIn = () => {
      const now = this.getUserLoginData();
      return now?.uid === login.uid && now.token === login.token;
    };
    const record = await this.requestSettings().catch(({ response }: RequestError) => {
      const isRefused = response?.code === 'accountNotVerified' || response?.code === 'userVerificationExpired';
      if (isRefused && isStillLoggedIn()) void this.logout();
    });
    if (record && isStillLoggedIn()) this.apply(record, login);
    return this.settings;
  }

  private requestSettings(): Promise<UserSettings> {
    return this.api.request({
      url: 'retailers/:rid/users/:uid',
      params: { branchId: this.config.branch?.id, refreshObligo: this.root.refreshObligo },
      headers: { 'api-version': '2.0' },
    });
  }

  private apply(record: UserSettings, { uid, email, token }: UserLoginData): void {
    this.fillSettings({ ...record, firstName: record.firstName ?? '', lastName: record.lastName ?? '' });
    this.root.refreshObligo = false;
    const { organization, loyaltyClubs, areaId, areaName } = record;
    this.setUserLoginData({
      uid,
      email,
      token,
      organizationId: organization?.id,
      organizationTypeId: organization?.organizationType,
      organizationRoleId: organization?.roleId,
      organizationBranches: organization?.branches,
      loyaltyClubCardId: record.loyaltyClubCardId || loyaltyClubs?.[0]?.loyaltyCardId,
    });
    if (!record.policyApprovalTime) this.askConsent(record.id!, POLICY_ENFORCEMENT_MODES.FORCE);
    if (!this.config.branchAreaId || !this.config.branchAreaName) {
      this.config.branchAreaId = areaId ?? undefined;
      this.config.branchAreaName = areaName ?? undefined;
      if (areaId) this.config.setLocalStorageItem('zentaroBranchAreaId', areaId);
    }
  }

  /** Screens keep hold of the record, so its fields change and not the object. */
  private fillSettings(record: UserSettings): void {
    for (const key of Object.keys(this.settings)) delete this.settings[key as keyof UserSettings];
    Object.assign(this.settings, record);
    this.root.isCreditCustomer = !!record.isCreditCustomer;
    this.root.creditCustomerRemainingSum = record.isCreditCustomer ? record.creditCustomerRemainingSum : false;
  }

  /** Asks for consent to the privacy policy if the retailer asks for it this way. One question at a time is enough. */
  private askConsent(userId: number, mode: number): void {
    if (this.config.retailer?.policyEnforcementModeId !== mode) return;
    const allowClosing = mode === POLICY_ENFORCEMENT_MODES.SHOW;
    this.consent ??= this.mDesign
      .dialog<PolicyApproval, void>({
        load: () => import('./policy-approval/policy-approval').then(m => m.PolicyApproval),
        inputs: { userId, allowClosing },
        clickOutsideToClose: false,
        escapeToClose: allowClosing,
        multiple: false,
      })
      .catch(() => undefined)
      .finally(() => (this.consent = undefined));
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
      if (sessionStorage.getItem(RELOADED_KEY) === JSON.stringify(reason)) return;
      sessionStorage.setItem(RELOADED_KEY, JSON.stringify(reason));
    }
    setTimeout(() => this.reloader.reload(), 50);
    setInterval(() => this.reloader.reload(), 3000);
  }

  private async replacements<T>(
    path: string,
    wanted: unknown[],
    data: Record<string, unknown>,
    params?: Record<string, unknown>,
  ): Promise<T | undefined> {
    const isLoggedIn = !!this.getUserLoginData()?.uid;
    const branchId = await this.config.waitForBranchId();
    if (!isLoggedIn || !wanted.length) return undefined;
    const url = '/v2/retailers/:rid/users/:uid/replacement-suggestions' + path;
    return this.api.request<T>({ method: 'POST', url, params: { branchId, ...params }, data }, { fireAndForgot: true });
  }
}

const LOGIN_KEY = 'userLoginData';
const RELOADED_KEY = 'userLoginAsReloadedFor';

const serverCartId = () => Number(localStorage.getItem('serverCartId')) || 0;
