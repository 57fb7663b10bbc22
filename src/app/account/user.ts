import { Injectable, inject } from '@angular/core';
import { AREA_KEY, ChosenArea } from '../areas/chosen-area';
import { Api } from '../frame/api/api';
import type { ApiOptions, RequestError } from '../frame/api/types';
import { Config } from '../frame/config/config';
import type { RetailerSettings } from '../frame/config/types';
import { Events } from '../frame/events';
import { quietly } from '../frame/quietly';
import { POLICY_ENFORCEMENT_MODES, USER_ERRORS, USER_VERIFICATION_STATUS } from './enums';
import { PolicyConsent } from './policy-approval/policy-consent';
import { boostPastPurchases } from './purchases-boost';
import { Session } from './session';
import type { UserLoginData, UserSettings } from './types';

declare module '../frame/events' {
  interface AppEvents {
    /**
     * The shopper's account was reloaded in the background. Forms that show its data fill in the new values, unless the
     * shopper has changed something in them.
     */
    'user.renewed': void;
  }
}

/** Loads the shopper's account, and caches it. */
@Injectable({ providedIn: 'root' })
export class User {
  private readonly api = inject(Api);
  private readonly chosen = inject(ChosenArea);
  private readonly config = inject(Config);
  private readonly consent = inject(PolicyConsent);
  private readonly events = inject(Events);
  private readonly session = inject(Session);

  /** The shopper's account. Empty until it is loaded. It is always the same object, and only its fields change. */
  readonly settings: UserSettings = {};
  /**
   * Whether requests for the account ask the back end to update the shopper's credit. False again once the account has
   * been loaded.
   */
  refreshObligo = false;
  /** The error of the latest request for the account, if it has failed. `settings` may then be out of date. */
  unread?: RequestError;
  /** How often the account has been loaded. Callers can compare this to find out whether it was loaded again. */
  timesRead = 0;
  private reading?: Promise<UserSettings>;
  private separateReading?: Promise<UserSettings>;
  private readingArea?: Promise<void>;
  private retailerData?: RetailerSettings;

  constructor() {
    this.events.on('session.ended', () => {
      this.reading = this.separateReading = this.readingArea = undefined;
      this.replaceSettings({});
    });
  }

  /**
   * Returns the shopper's account. Loads it only once for each login, unless `force` is set. Rejects with "not logged
   * in" for a guest. If the back end fails, returns the account as last loaded, which may be empty. By default, the
   * shopper gets an alert for an outage only if `force` is set.
   */
  getUserSettings(force = false, options: ApiOptions = { ownLoading: !force }): Promise<UserSettings> {
    return (!force && this.reading) || this.loadAndCache(options);
  }

  /**
   * Reloads the account, for example because the shopper's points may have changed. Never rejects. Shows a failure only
   * if `settings` is still empty.
   */
  async refresh(): Promise<void> {
    await quietly(this.getUserSettings(true, { fireAndForgot: !!this.settings.id }));
  }

  /**
   * Reloads the account in the background, so `getUserSettings` doesn't wait for this request. Rejects if the account
   * can't be loaded.
   */
  async reloadInBackground(): Promise<void> {
    await this.loadSettingsOrLogOut({ fireAndForgot: true });
    if (this.unread) throw this.unread;
    this.events.emit('user.renewed');
  }

  /**
   * Reloads only the area in the account, because the shopper may have moved on another device. Unlike the methods
   * above, never reloads the app. Sends only one request at a time. Otherwise, each change of the cart could add another
   * to those that the back end leaves unanswered, until no other request gets through.
   */
  reloadArea(): Promise<void> {
    return (this.readingArea ??= this.requestArea().finally(() => (this.readingArea = undefined)));
  }

  private async requestArea(): Promise<void> {
    const { id, areaId, areaName } = await this.requestSettings({ fireAndForgot: true }, false);
    if (id === this.settings.id) Object.assign(this.settings, { areaId, areaName });
  }

  /**
   * Returns the shopper's account for callers that can't work without it, such as a list of stored cards. If it is
   * empty, loads it again. If that fails, rejects without showing an alert.
   */
  async getKnownUserSettings(): Promise<UserSettings> {
    const held = await this.reading;
    const { id } = held?.id ? held : await this.loadAndCache({ hideError: true });
    if (!id) throw USER_ERRORS.NOT_KNOWN;
    return this.settings;
  }

  /** Whether the shopper buys on credit from the retailer. */
  get isCreditCustomer(): boolean {
    return !!this.settings.isCreditCustomer;
  }

  get creditCustomerRemainingSum(): number | undefined {
    return this.isCreditCustomer ? this.settings.creditCustomerRemainingSum : undefined;
  }

  isVerified(): boolean {
    if (!this.config.retailer?.settings.isUserVerificationActive) return true;
    const { NOT_VERIFIED, SENT } = USER_VERIFICATION_STATUS;
    const { verificationStatusId: status } = this.settings;
    return !!status && status !== NOT_VERIFIED && status !== SENT;
  }

  /** Loads the account without changing `settings`. Not used so far. */
  async getUserSettingsMultiLoyalty(): Promise<UserSettings> {
    if (this.separateReading) return this.separateReading;
    await this.config.waitForInit();
    if (!this.session.getUserLoginData()) throw USER_ERRORS.NOT_LOGGED_IN;
    return (this.separateReading = this.requestSettings());
  }

  /** Returns the retailer's data from the back end. Loads them if they aren't cached, or if `force` is set. */
  async getRetailerData(force = false): Promise<RetailerSettings> {
    // Shows no alert for a failure, because the callers handle it.
    if (force || !this.retailerData)
      this.retailerData = await this.api.request({ url: 'retailers/:rid' }, { hideError: true });
    return this.retailerData!;
  }

  /**
   * Returns the search parameters that rank products higher if the shopper has bought them before. Returns undefined
   * for a guest, or if the retailer doesn't want that.
   */
  async getPurchasesSortBoost() {
    await this.config.waitForInit();
    return boostPastPurchases(this.config.retailer, this.session.getUserLoginData()?.uid);
  }

  resendActivationLink(email: string): Promise<unknown> {
    const url = '/v2/retailers/:rid/users/verification/resend-activation-link';
    return this.api.request({ method: 'POST', url, data: { email } });
  }

  /** Call this through `FirstLogin`, which shows a failure. */
  setNewPassword(
    email: string,
    resetCode: string,
    password: string,
    extra?: Record<string, unknown>,
  ): Promise<unknown> {
    const url = '/retailers/:rid/users/_setNewPassword';
    const data = { ...extra, email, resetCode, password };
    return this.api.request({ method: 'POST', url, data }, { hideError: true });
  }

  private loadAndCache(options?: ApiOptions): Promise<UserSettings> {
    const reading = (this.reading = this.loadSettingsOrLogOut(options));
    // Doesn't cache the rejection for a guest, because they may log in in another tab. The next call then has to load
    // the account.
    reading.catch(() => this.reading === reading && (this.reading = undefined));
    return reading;
  }

  private async loadSettingsOrLogOut(options?: ApiOptions): Promise<UserSettings> {
    await this.config.waitForInit();
    const login = this.session.getUserLoginData();
    if (!login) throw USER_ERRORS.NOT_LOGGED_IN;
    const isStillLoggedIn = () => {
      const now = this.session.getUserLoginData();
      return now?.uid === login.uid && now.token === login.token;
    };
    this.unread = undefined;
    const record = await this.requestSettings(options).catch((failure: RequestError) => {
      this.unread = failure;
      const { response } = failure;
      const isRefused = response?.code === 'accountNotVerified' || response?.code === 'userVerificationExpired';
      if (!isRefused) return;
      // A link may be logging the shopper in again, and a logout would cancel that.
      void Promise.resolve(this.session.signingOn).then(() => void (isStillLoggedIn() && this.session.logout()));
    });
    if (record && isStillLoggedIn()) this.applyAccount(record, login);
    return this.settings;
  }

  private requestSettings(options?: ApiOptions, refreshObligo = this.refreshObligo): Promise<UserSettings> {
    const http = {
      url: 'retailers/:rid/users/:uid',
      params: { branchId: this.chosen.branch?.id, refreshObligo },
      headers: { 'api-version': '2.0' },
    };
    return this.api.request(http, options);
  }

  private applyAccount(record: UserSettings, { uid, email, token }: UserLoginData): void {
    this.replaceSettings({ ...record, firstName: record.firstName ?? '', lastName: record.lastName ?? '' });
    this.refreshObligo = false;
    this.timesRead++;
    const { organization, loyaltyClubs, areaId, areaName } = record;
    this.session.setUserLoginData({
      uid,
      email,
      token,
      organizationId: organization?.id,
      organizationTypeId: organization?.organizationType,
      organizationRoleId: organization?.roleId,
      organizationBranches: organization?.branches,
      loyaltyClubCardId: record.loyaltyClubCardId || loyaltyClubs?.[0]?.loyaltyCardId,
    });
    if (!record.policyApprovalTime) this.consent.askIfDue(record.id!, POLICY_ENFORCEMENT_MODES.FORCE);
    const { branch } = this.chosen;
    // The area in the account may belong to another branch.
    const isElsewhere = !!areaId && !!branch && !branch.areas?.some(({ id }) => id === areaId);
    if (!isElsewhere && (!this.chosen.branchAreaId || !this.chosen.branchAreaName)) {
      this.chosen.branchAreaId = areaId ?? undefined;
      this.chosen.branchAreaName = areaName ?? undefined;
      if (areaId) this.chosen.setLocalStorageItem(AREA_KEY, areaId);
    }
  }

  /** Changes the fields instead of the object, because screens hold references to it. */
  private replaceSettings(record: UserSettings): void {
    for (const key of Object.keys(this.settings)) delete this.settings[key as keyof UserSettings];
    Object.assign(this.settings, record);
  }
}
