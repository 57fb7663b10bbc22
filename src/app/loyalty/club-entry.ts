import { Injectable, inject } from '@angular/core';
import { RawParams, StateService } from '@uirouter/angular';
import { ORGANIZATION_TYPES } from '../account/enums';
import { Session } from '../account/session';
import { User } from '../account/user';
import { isPaying } from '../cart/paying';
import { Config } from '../frame/config/config';
import { inTab } from '../frame/kept';
import { quietly } from '../frame/quietly';
import { Destination } from '../frame/routing/destination';
import type { LoyaltyDriver } from './types';

/** The event that triggers the retailer's promotion. */
const RETAILER_PROMOTION_EVENTS = { REGISTER: 1, CHECKOUT: 2, ARRIVAL: 3 } as const;

/**
 * Storage key. The value is the id of a shopper whose membership has ended, and for whom the club's screen has yet to
 * open.
 */
export const ENDED_KEY = 'endedMembershipOf';

export type ClubPage = 'app.extendedLoyaltyClub' | 'app.loyaltyClub';

/** Returns the screen on which shoppers join the club of a loyalty provider. */
export const clubPageOf = (driver?: LoyaltyDriver): ClubPage =>
  driver?.clientConfig?.extendedLoyaltyClub ? 'app.extendedLoyaltyClub' : 'app.loyaltyClub';

/**
 * Leads shoppers to the retailer's loyalty club and promotion. This is the part of `Loyalty` that the first screen
 * needs.
 */
@Injectable({ providedIn: 'root' })
export class ClubEntry {
  protected readonly config = inject(Config);
  private readonly destination = inject(Destination);
  private readonly session = inject(Session);
  private readonly state = inject(StateService);
  protected readonly user = inject(User);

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

  /**
   * Opens the club's screen if one of the shopper's memberships has ended. If they are paying, waits until they have
   * left the payment screens. The page may reload before that, so this is called again when the app starts.
   */
  async leadToClubAfterLoss(): Promise<void> {
    while (inTab.getItem(ENDED_KEY) && isPaying(this.destination)) await this.destination.nextArrival();
    const isWaiting = inTab.getItem(ENDED_KEY) === this.uid;
    inTab.removeItem(ENDED_KEY);
    // First opens the club's screen, because loading the account may reload the app. (The app reloads if the account no
    // longer has the loyalty card.) The club's screen is then open after the reload, too.
    if (isWaiting && (await this.openClubUnlessPaying())) await this.user.getUserSettings(true);
  }

  /** Opens the club's screen. While the shopper is paying, doesn't open it and returns undefined. */
  openClubUnlessPaying(params?: RawParams): Promise<unknown> | undefined {
    return isPaying(this.destination) ? undefined : quietly(this.state.go(this.clubPage, params));
  }

  /** Whether the clubs are closed to the shopper, because they buy on credit for an organization. */
  get isClosedToShopper(): boolean {
    return this.session.getUserLoginData()?.organizationTypeId === ORGANIZATION_TYPES.OBLIGO;
  }

  /** The screen on which shoppers join the club of the retailer's main loyalty provider. */
  get clubPage(): ClubPage {
    return clubPageOf(this.config.retailer?.loyaltyClubDriver);
  }

  protected get uid(): string {
    return String(this.session.getUserLoginData()?.uid);
  }
}
