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

/**
 * Storage key for the id of a shopper whose membership has ended. It is stored until they have been led to the club's
 * screen.
 */
const ENDED_KEY = 'endedMembershipOf';

export const MEMBERSHIPS = '/v2/retailers/:rid/users/:uid/loyalty-clubs';

export type ClubPage = 'app.extendedLoyaltyClub' | 'app.loyaltyClub';

/** Returns the screen on which shoppers join the driver's club. */
export const clubPageOf = (driver?: LoyaltyDriver): ClubPage =>
  driver?.clientConfig?.extendedLoyaltyClub ? 'app.extendedLoyaltyClub' : 'app.loyaltyClub';

/**
 * Handles the retailer's loyalty clubs and the shopper's memberships. Don't confuse a membership's id, a club's id and
 * a "driver type", which is one of `LOYALTY_CLUB_DRIVERS`.
 */
@Injectable({ providedIn: 'root' })
export class Loyalty {
  private readonly api = inject(Api);
  private readonly config = inject(Config);
  private readonly destination = inject(Destination);
  private readonly session = inject(Session);
  private readonly state = inject(StateService);
  private readonly user = inject(User);

  /** Returns the retailer's driver of this type. */
  getLoyaltyDriver(driverType?: LoyaltyClubDriver): LoyaltyDriver | undefined {
    return this.drivers.find(({ loyaltyClubDriverId }) => loyaltyClubDriverId === driverType);
  }

  /** Returns the retailer's main driver. */
  getRetailerClubDriver(): LoyaltyDriver | false {
    return this.config.retailer?.loyaltyClubDriver ?? false;
  }

  /** Returns the driver of this club if the club's points can be redeemed for money. The driver may be inactive. */
  isCashbackLoyaltyClub(clubId: number): LoyaltyDriver | undefined {
    return this.drivers.find(({ clientConfig }) => clientConfig?.loyaltyClubs?.[clubId]?.pointsToCashback);
  }

  /**
   * Returns the settings of a club of the main driver. Returns null if the club's points can't be redeemed for money,
   * and undefined if the club belongs to another driver.
   */
  getRetailerClubConfig(clubId: number): LoyaltyClubConfig | null | undefined {
    const { loyaltyClubIds, clientConfig } = this.config.retailer?.loyaltyClubDriver ?? {};
    if (!loyaltyClubIds?.includes(clubId)) return undefined;
    const club = clientConfig?.loyaltyClubs?.[clubId];
    return club?.pointsToCashback ? club : null;
  }

  isLoyaltyPremiumPackageEnabled(): boolean {
    return !!this.config.retailer?.premiumFeaturesEnabled?.includes(PREMIUM_PACKAGE);
  }

  /**
   * Whether the retailer's promotion is for this shopper. A promotion for new registrations isn't for shoppers who are
   * logged in.
   */
  isRetailerPromotionActive(): boolean {
    const { promotion } = this.config.retailer ?? {};
    if (!promotion || !this.session.getUserLoginData()) return !!promotion;
    const { id, eligiblePromotions = [] } = this.user.settings;
    return (
      promotion.eventType !== RETAILER_PROMOTION_EVENTS.REGISTER && (!id || eligiblePromotions.includes(promotion.id))
    );
  }

  /** Returns how many specials the clubs have. */
  getSpecialsLoyalty(clubIds: number[], size: number, options?: ApiOptions): Promise<{ total: number }> {
    const filters = {
      must: { term: { displayOnWeb: true, loyaltyClubsIds: clubIds }, exists: ['loyaltyClubsIds'] },
    };
    return this.api.request({ url: '/v2/retailers/:rid/branches/:bid/specials', params: { size, filters } }, options);
  }

  getLastTransactions(membershipId: number): Promise<LoyaltyMonth[]> {
    return this.api.request({ url: `${MEMBERSHIPS}/${membershipId}/_lastTransactions` });
  }

  /** Returns the shopper's first membership whose points can be redeemed for money. */
  findUserCashbackLoyaltyClub(): UserLoyaltyClub | undefined {
    return this.user.settings.loyaltyClubs?.find(({ loyaltyClubId }) => this.isCashbackLoyaltyClub(loyaltyClubId));
  }

  /**
   * Returns how many points the membership has. A whole number stays as it is. Any other becomes a text with this many
   * decimal places.
   */
  async getUserCashbackPoints(membershipId: number, decimals = 0, options?: ApiOptions): Promise<Points> {
    const answer = await this.api.request<Points>({ url: `${MEMBERSHIPS}/${membershipId}/_points` }, options);
    const { points } = answer;
    return { ...answer, points: Number(points) % 1 ? Number(points).toFixed(decimals) : points };
  }

  /** Ends a membership. The caller has to reload the shopper's account. */
  deleteMembership(membershipId: number): Promise<unknown> {
    return this.api.request({ method: 'DELETE', url: `${MEMBERSHIPS}/${membershipId}` });
  }

  /**
   * Asks the back end to end an expired membership, if the driver's provider needs that. Returns whether a membership
   * has expired.
   */
  async syncExpiredLoyaltyUser({ loyaltyClubs }: UserSettings): Promise<{ isExpired: boolean }> {
    const [driver] = this.drivers;
    const isWanted = driver?.isActive && driver.loyaltyClubDriverId === LOYALTY_CLUB_DRIVERS.NCR_MULTIPASS_CASHBACK;
    if (!loyaltyClubs?.length || !isWanted) return { isExpired: false };
    return this.api
      .request<{ isExpired: boolean }>({ method: 'PATCH', url: `${MEMBERSHIPS}/_sync-expired` })
      .catch(() => ({ isExpired: false }));
  }

  /**
   * Asks the back end to make the shopper a member, if the retailer wants that. Returns whether the request was sent.
   */
  async loyaltyClubAutoConnect({ force }: { force?: boolean } = {}): Promise<boolean> {
    if (!this.drivers.some(({ isActive, clientConfig }) => isActive && clientConfig?.isAutoConnectActive)) return false;
    await this.api.request({ method: 'POST', url: `${MEMBERSHIPS}/_auto-connect`, params: force ? { force } : {} });
    return true;
  }

  /**
   * Asks the back end to renew the shopper's memberships. If one of them has ended, leads the shopper to the club's
   * screen.
   */
  async loyaltyClubAutoRenew({ loyaltyClubs }: UserSettings): Promise<void> {
    if (!loyaltyClubs?.length || !this.drivers.length) return;
    const { isDeleted, isChanged } = await this.api.request<{ isDeleted?: boolean; isChanged?: boolean }>({
      method: 'POST',
      url: `${MEMBERSHIPS}/_auto-renew`,
    });
    if (isDeleted) {
      inTab.setItem(ENDED_KEY, this.uid);
      await this.leadToClubAfterLoss();
    } else if (isChanged) await this.user.getUserSettings(true);
  }

  /**
   * Leads a shopper who has lost a membership to the club's screen. If they are paying, waits until the payment is
   * over. Also called when the app starts, because the page may have reloaded in the meantime.
   */
  async leadToClubAfterLoss(): Promise<void> {
    while (inTab.getItem(ENDED_KEY) && isPaying(this.destination)) await this.destination.nextArrival();
    const isWaiting = inTab.getItem(ENDED_KEY) === this.uid;
    inTab.removeItem(ENDED_KEY);
    // Reloads the account only after the club's screen has opened, because the app reloads when it notices that the
    // card is missing.
    if (isWaiting && (await this.openClubUnlessPaying())) await this.user.getUserSettings(true);
  }

  /**
   * Opens the club's screen, although the shopper hasn't asked for it. If they are paying, does nothing and returns
   * undefined.
   */
  openClubUnlessPaying(params?: RawParams): Promise<unknown> | undefined {
    return isPaying(this.destination) ? undefined : quietly(this.state.go(this.clubPage, params));
  }

  /** The screen on which shoppers join the main driver's club. */
  get clubPage(): ClubPage {
    return clubPageOf(this.config.retailer?.loyaltyClubDriver);
  }

  /** The screen that opens when the shopper taps a link to the loyalty club, such as the one in the menu. */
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
  /** Has to be sent when the points are redeemed. */
  token?: string;
}
