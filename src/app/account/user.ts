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
import { purchasesBoost } from './purchases-boost';
import { Session } from './session';
import type { UserLoginData, UserSettings } from './types';

declare module '../frame/events' {
  interface AppEvents {
    /** The shopper's record was read again behind their back: whoever has made a form of it begins anew, if it is untouched. */
    'user.renewed': void;
  }
}

/** The shopper's record. */
@Injectable({ providedIn: 'root' })
export class User {
  private readonly api = inject(Api);
  private readonly chosen = inject(ChosenArea);
  private readonly config = inject(Config);
  private readonly consent = inject(PolicyConsent);
  private readonly events = inject(Events);
  private readonly session = inject(Session);

  /** The shopper's record as last read: one object for good, filled and emptied in place. */
  readonly settings: UserSettings = {};
  /** The next reading of the record asks for the credit afresh. */
  refreshObligo = false;
  /** Why the record couldn't be read last time: what has changed since isn't in it. */
  unread?: RequestError;
  /** How often the record has been read: who missed a reading sees whether there was one since. */
  timesRead = 0;
  private reading?: Promise<UserSettings>;
  private separateReading?: Promise<UserSettings>;
  private retailerData?: RetailerSettings;

  constructor() {
    this.events.on('session.ended', () => {
      this.reading = this.separateReading = undefined;
      this.fillSettings({});
    });
  }

  /**
   * Held until the next login, logout or forced reading. Rejects with "not logged in" for a guest, but not when the back
   * end fails: the record stays as it was then, perhaps empty. Unless it was forced, only who can't do without says so.
   */
  getUserSettings(force = false, options: ApiOptions = { ownLoading: !force }): Promise<UserSettings> {
    return (!force && this.reading) || this.startReading(options);
  }

  /** After what may have changed the shopper's credit or points. Nobody hears of a failure while an earlier record serves. */
  async refresh(): Promise<void> {
    await quietly(this.getUserSettings(true, { fireAndForgot: !!this.settings.id }));
  }

  /** Behind the shopper's back: whoever asks meanwhile has the record as it is. Rejects if it can't be read. */
  async renew(): Promise<void> {
    await this.readSettings({ fireAndForgot: true });
    if (this.unread) throw this.unread;
    this.events.emit('user.renewed');
  }

  /**
   * For who can't do without, such as a choice of stored cards, and says so in its place: an empty record is read again,
   * and rejects if it stays so.
   */
  async getKnownUserSettings(): Promise<UserSettings> {
    const held = await this.reading;
    const { id } = held?.id ? held : await this.startReading({ hideError: true });
    if (!id) throw USER_ERRORS.NOT_KNOWN;
    return this.settings;
  }

  /** The shopper buys on credit from the retailer. */
  get isCreditCustomer(): boolean {
    return !!this.settings.isCreditCustomer;
  }

  /** How much credit is left. */
  get creditCustomerRemainingSum(): number | undefined {
    return this.isCreditCustomer ? this.settings.creditCustomerRemainingSum : undefined;
  }

  isVerified(): boolean {
    if (!this.config.retailer?.settings.isUserVerificationActive) return true;
    const { NOT_VERIFIED, SENT } = USER_VERIFICATION_STATUS;
    const { verificationStatusId: status } = this.settings;
    return !!status && status !== NOT_VERIFIED && status !== SENT;
  }

  /** A reading of its own that changes nothing else; no screen needs it so far. */
  async getUserSettingsMultiLoyalty(): Promise<UserSettings> {
    if (this.separateReading) return this.separateReading;
    await this.config.waitForInit();
    if (!this.session.getUserLoginData()) throw USER_ERRORS.NOT_LOGGED_IN;
    return (this.separateReading = this.requestSettings());
  }

  /** The retailer's record as the back end keeps it for accounts; held unless forced. */
  async getRetailerData(force = false): Promise<RetailerSettings> {
    // Those who need it say themselves when it fails.
    if (force || !this.retailerData)
      this.retailerData = await this.api.request({ url: 'retailers/:rid' }, { hideError: true });
    return this.retailerData!;
  }

  /** Puts first what the shopper bought before, where the retailer wants it. */
  async getPurchasesSortBoost() {
    await this.config.waitForInit();
    return purchasesBoost(this.config.retailer, this.session.getUserLoginData()?.uid);
  }

  resendActivationLink(email: string): Promise<unknown> {
    const url = '/v2/retailers/:rid/users/verification/resend-activation-link';
    return this.api.request({ method: 'POST', url, data: { email } });
  }

  /** For `FirstLogin`, which tells why it failed. */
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

  private startReading(options?: ApiOptions): Promise<UserSettings> {
    const reading = (this.reading = this.readSettings(options));
    // Who logs in in another tab is logged in here as well.
    reading.catch(() => this.reading === reading && (this.reading = undefined));
    return reading;
  }

  private async readSettings(options?: ApiOptions): Promise<UserSettings> {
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
      if (isRefused && isStillLoggedIn()) void this.session.logout();
    });
    if (record && isStillLoggedIn()) this.apply(record, login);
    return this.settings;
  }

  private requestSettings(options?: ApiOptions): Promise<UserSettings> {
    const http = {
      url: 'retailers/:rid/users/:uid',
      params: { branchId: this.chosen.branch?.id, refreshObligo: this.refreshObligo },
      headers: { 'api-version': '2.0' },
    };
    return this.api.request(http, options);
  }

  private apply(record: UserSettings, { uid, email, token }: UserLoginData): void {
    this.fillSettings({ ...record, firstName: record.firstName ?? '', lastName: record.lastName ?? '' });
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
    if (!record.policyApprovalTime) this.consent.ask(record.id!, POLICY_ENFORCEMENT_MODES.FORCE);
    const { branch } = this.chosen;
    // Another branch may deliver there.
    const isElsewhere = !!areaId && !!branch && !branch.areas?.some(({ id }) => id === areaId);
    if (!isElsewhere && (!this.chosen.branchAreaId || !this.chosen.branchAreaName)) {
      this.chosen.branchAreaId = areaId ?? undefined;
      this.chosen.branchAreaName = areaName ?? undefined;
      if (areaId) this.chosen.setLocalStorageItem(AREA_KEY, areaId);
    }
  }

  /** Screens keep hold of the record, so its fields change and not the object. */
  private fillSettings(record: UserSettings): void {
    for (const key of Object.keys(this.settings)) delete this.settings[key as keyof UserSettings];
    Object.assign(this.settings, record);
  }
}
