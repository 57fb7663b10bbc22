import { Injectable, inject } from '@angular/core';
import type { UserLoyaltyClub, UserSettings } from '../account/types';
import { Api } from '../frame/api/api';
import type { ApiOptions } from '../frame/api/types';
import { inTab } from '../frame/kept';
import { ClubEntry, ENDED_KEY, clubPageOf } from './club-entry';
import { LOYALTY_CLUB_DRIVERS, LoyaltyClubDriver } from './enums';
import type { LoyaltyClubConfig, LoyaltyDriver, LoyaltyMonth } from './types';

const PREMIUM_PACKAGE = 16;

export const MEMBERSHIPS = '/v2/retailers/:rid/users/:uid/loyalty-clubs';

/**
 * Handles the retailer's loyalty clubs and the shopper's memberships. A "driver" is a provider of loyalty clubs. Don't
 * confuse its type, which is one of `LOYALTY_CLUB_DRIVERS`, with the id of a club or of a membership.
 */
@Injectable({ providedIn: 'root' })
export class Loyalty extends ClubEntry {
  private readonly api = inject(Api);

  /** Returns the retailer's loyalty provider of this type, if there is one. */
  getLoyaltyDriver(driverType?: LoyaltyClubDriver): LoyaltyDriver | undefined {
    return this.drivers.find(({ loyaltyClubDriverId }) => loyaltyClubDriverId === driverType);
  }

  /** Returns the retailer's main loyalty provider, or false if there is none. */
  getRetailerClubDriver(): LoyaltyDriver | false {
    return this.config.retailer?.loyaltyClubDriver ?? false;
  }

  /** Returns the provider of this club if the club's points can be redeemed for money. The provider may be inactive. */
  isCashbackLoyaltyClub(clubId: number): LoyaltyDriver | undefined {
    return this.drivers.find(({ clientConfig }) => clientConfig?.loyaltyClubs?.[clubId]?.pointsToCashback);
  }

  /**
   * Returns the club's settings. Returns nothing if its points can't be redeemed for money, or if the club doesn't
   * belong to the retailer's main loyalty provider.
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

  /** Returns how many specials there are for members of these clubs. */
  getSpecialsLoyalty(clubIds: number[], size: number, options?: ApiOptions): Promise<{ total: number }> {
    const filters = {
      must: { term: { displayOnWeb: true, loyaltyClubsIds: clubIds }, exists: ['loyaltyClubsIds'] },
    };
    return this.api.request({ url: '/v2/retailers/:rid/branches/:bid/specials', params: { size, filters } }, options);
  }

  getLastTransactions(membershipId: number): Promise<LoyaltyMonth[]> {
    return this.api.request({ url: `${MEMBERSHIPS}/${membershipId}/_lastTransactions` });
  }

  /**
   * Returns the shopper's first membership whose points can be redeemed for money. Several providers can lead to the
   * same club. Of such memberships, returns the one with the provider that has the points.
   */
  findUserCashbackLoyaltyClub(): UserLoyaltyClub | undefined {
    const providerOf = ({ loyaltyClubId }: UserLoyaltyClub) => this.isCashbackLoyaltyClub(loyaltyClubId);
    const found = this.user.settings.loyaltyClubs?.filter(providerOf) ?? [];
    return found.find(each => each.loyaltyClubDriverId === providerOf(each)?.loyaltyClubDriverId) ?? found[0];
  }

  /**
   * Returns how many points the member has. A number that isn't whole is rounded to `decimals` places, and returned as
   * a text.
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
   * Asks the back end to update expired memberships, and returns whether there were any. With most loyalty providers,
   * sends no request and returns false.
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

  /** Asks the back end to renew the shopper's memberships. If it has ended one instead, opens the club's screen. */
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

  /** The screen to which the links to the loyalty club lead, in the side menu and on the home screen. */
  get landingPage(): { state: string; params?: Record<string, unknown> } {
    const [first, ...others] = this.drivers;
    if (this.isLoyaltyPremiumPackageEnabled()) {
      return { state: 'app.premiumLoyaltyClub', params: { loyaltyClubDriverId: first?.loyaltyClubDriverId } };
    }
    return { state: clubPageOf(others.length ? undefined : first) };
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
