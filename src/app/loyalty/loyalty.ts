import { Injectable, inject } from '@angular/core';
import { RawParams, StateService } from '@uirouter/angular';
import type { UserLoyaltyClub, UserSettings } from '../account/types';
import { Session } from '../account/session';
import { User } from '../account/user';
import { isPaying } from '../cart/paying';
import { Api } from '../frame/api/api';
import type { ApiOptions } from '../frame/api/types';
import { Config } from '../frame/config/config';
import { inTab } from '../frame/kept';
import { quietly } from '../frame/quietly';
import { Destination } from '../frame/routing/destination';
import { LOYALTY_CLUB_DRIVERS, LoyaltyClubDriver, RETAILER_PROMOTION_EVENTS } from './enums';
import type { LoyaltyClubConfig, LoyaltyDriver, LoyaltyMonth } from './types';

const PREMIUM_PACKAGE = 16;

/** In the tab's own storage: who has lost a membership and is yet to be led to the club. */
const ENDED_KEY = 'endedMembershipOf';

export const MEMBERSHIPS = '/v2/retailers/:rid/users/:uid/loyalty-clubs';

export type ClubPage = 'app.extendedLoyaltyClub' | 'app.loyaltyClub';

/** Where shoppers join the club of that driver. */
export const clubPageOf = (driver?: LoyaltyDriver): ClubPage =>
  driver?.clientConfig?.extendedLoyaltyClub ? 'app.extendedLoyaltyClub' : 'app.loyaltyClub';

/**
 * The retailer's loyalty clubs and the shopper's memberships. A "membership id" is the id of the membership's own row,
 * a "driver type" one of `LOYALTY_CLUB_DRIVERS`, and a "club id" neither.
 */
@Injectable({ providedIn: 'root' })
export class Loyalty {
  private readonly api = inject(Api);
  private readonly config = inject(Config);
  private readonly destination = inject(Destination);
  private readonly session = inject(Session);
  private readonly state = inject(StateService);
  private readonly user = inject(User);

  /** The retailer's driver of that type. */
  getLoyaltyDriver(driverType?: LoyaltyClubDriver): LoyaltyDriver | undefined {
    return this.drivers.find(({ loyaltyClubDriverId }) => loyaltyClubDriverId === driverType);
  }

  /** The main driver. */
  getRetailerClubDriver(): LoyaltyDriver | false {
    return this.config.retailer?.loyaltyClubDriver ?? false;
  }

  /** The driver, active or not, that makes money of the club's points. */
  isCashbackLoyaltyClub(clubId: number): LoyaltyDriver | undefined {
    return this.drivers.find(({ clientConfig }) => clientConfig?.loyaltyClubs?.[clubId]?.pointsToCashback);
  }

  /** A club of the main driver whose points are worth money; null for another of its clubs, nothing for a foreign one. */
  getRetailerClubConfig(clubId: number): LoyaltyClubConfig | null | undefined {
    const { loyaltyClubIds, clientConfig } = this.config.retailer?.loyaltyClubDriver ?? {};
    if (!loyaltyClubIds?.includes(clubId)) return undefined;
    const club = clientConfig?.loyaltyClubs?.[clubId];
    return club?.pointsToCashback ? club : null;
  }

  isLoyaltyPremiumPackageEnabled(): boolean {
    return !!this.config.retailer?.premiumFeaturesEnabled?.includes(PREMIUM_PACKAGE);
  }

  /** The retailer's promotion is one for this shopper: who is logged in has registered already. */
  isRetailerPromotionActive(): boolean {
    const { promotion } = this.config.retailer ?? {};
    if (!promotion || !this.session.getUserLoginData()) return !!promotion;
    const { id, eligiblePromotions = [] } = this.user.settings;
    return (
      promotion.eventType !== RETAILER_PROMOTION_EVENTS.REGISTER && (!id || eligiblePromotions.includes(promotion.id))
    );
  }

  /** How many specials the clubs have. */
  getSpecialsLoyalty(clubIds: number[], size: number, options?: ApiOptions): Promise<{ total: number }> {
    const filters = {
      must: { term: { displayOnWeb: true, loyaltyClubsIds: clubIds }, exists: ['loyaltyClubsIds'] },
    };
    return this.api.request({ url: '/v2/retailers/:rid/branches/:bid/specials', params: { size, filters } }, options);
  }

  getLastTransactions(membershipId: number): Promise<LoyaltyMonth[]> {
    return this.api.request({ url: `${MEMBERSHIPS}/${membershipId}/_lastTransactions` });
  }

  /** The shopper's first membership whose points are worth money. */
  findUserCashbackLoyaltyClub(): UserLoyaltyClub | undefined {
    return this.user.settings.loyaltyClubs?.find(({ loyaltyClubId }) => this.isCashbackLoyaltyClub(loyaltyClubId));
  }

  /** The balance: a number when it is whole, else a text with that many digits after the point. */
  async getUserCashbackPoints(membershipId: number, decimals = 0, options?: ApiOptions): Promise<Points> {
    const answer = await this.api.request<Points>({ url: `${MEMBERSHIPS}/${membershipId}/_points` }, options);
    const { points } = answer;
    return { ...answer, points: Number(points) % 1 ? Number(points).toFixed(decimals) : points };
  }

  /** Ends a membership; the shopper's record is to be read again. */
  deleteMembership(membershipId: number): Promise<unknown> {
    return this.api.request({ method: 'DELETE', url: `${MEMBERSHIPS}/${membershipId}` });
  }

  /** Has the back end end a membership that has run out, where the provider wants that. */
  async syncExpiredLoyaltyUser({ loyaltyClubs }: UserSettings): Promise<{ isExpired: boolean }> {
    const [driver] = this.drivers;
    const isWanted = driver?.isActive && driver.loyaltyClubDriverId === LOYALTY_CLUB_DRIVERS.NCR_MULTIPASS_CASHBACK;
    if (!loyaltyClubs?.length || !isWanted) return { isExpired: false };
    return this.api
      .request<{ isExpired: boolean }>({ method: 'PATCH', url: `${MEMBERSHIPS}/_sync-expired` })
      .catch(() => ({ isExpired: false }));
  }

  /** Has the back end make the shopper a member, where the retailer wants that. Answers whether it was asked to. */
  async loyaltyClubAutoConnect({ force }: { force?: boolean } = {}): Promise<boolean> {
    if (!this.drivers.some(({ isActive, clientConfig }) => isActive && clientConfig?.isAutoConnectActive)) return false;
    await this.api.request({ method: 'POST', url: `${MEMBERSHIPS}/_auto-connect`, params: force ? { force } : {} });
    return true;
  }

  /** Has the back end renew the memberships; who lost one is led to the club. */
  async loyaltyClubAutoRenew({ loyaltyClubs }: UserSettings): Promise<void> {
    if (!loyaltyClubs?.length || !this.drivers.length) return;
    const { isDeleted, isChanged } = await this.api.request<{ isDeleted?: boolean; isChanged?: boolean }>({
      method: 'POST',
      url: `${MEMBERSHIPS}/_auto-renew`,
    });
    if (isDeleted) {
      inTab.setItem(ENDED_KEY, this.uid);
      await this.followEnd();
    } else if (isChanged) await this.user.getUserSettings(true);
  }

  /** Leads whoever has lost a membership to the club. They pay first, and the app may load anew meanwhile. */
  async followEnd(): Promise<void> {
    while (inTab.getItem(ENDED_KEY) && isPaying(this.destination)) await this.destination.arrival();
    const isWaiting = inTab.getItem(ENDED_KEY) === this.uid;
    inTab.removeItem(ENDED_KEY);
    // Read only there: that the card is gone loads the app anew.
    if (isWaiting && (await this.leadToClub())) await this.user.getUserSettings(true);
  }

  /** Leads there who hasn't asked for it, unless they are paying: nothing then. */
  leadToClub(params?: RawParams): Promise<unknown> | undefined {
    return isPaying(this.destination) ? undefined : quietly(this.state.go(this.clubPage, params));
  }

  /** Where shoppers join the main driver's club. */
  get clubPage(): ClubPage {
    return clubPageOf(this.config.retailer?.loyaltyClubDriver);
  }

  /** Where the shop's own links to the club lead. */
  get landingPage(): { state: string; params?: Record<string, unknown> } {
    const [first, ...others] = this.drivers;
    if (this.isLoyaltyPremiumPackageEnabled()) {
      return { state: 'app.premiumLoyaltyClub', params: { loyaltyClubDriverId: first?.loyaltyClubDriverId } };
    }
    return { state: clubPageOf(others.length ? undefined : first) };
  }

  private get uid(): string {
    return String(this.session.getUserLoginData()?.uid);
  }

  private get drivers(): LoyaltyDriver[] {
    return this.config.retailer?.loyaltyClubDrivers ?? [];
  }
}

export interface Points {
  points: number | string;
  /** Goes with a redemption. */
  token?: string;
}
