import { Injectable, inject } from '@angular/core';
import { LoginDialog } from '../account/login-dialog';
import { Session } from '../account/session';
import { User } from '../account/user';
import { Cart } from '../cart/cart';
import { waitUntilSyncedOrLate } from '../cart/sync/settled';
import { Config } from '../frame/config/config';
import { Events } from '../frame/events';
import { Loyalty } from './loyalty';
import { LoyaltyIFrameDialog } from './loyalty-iframe-dialog';
import { ObligatoryClub } from './obligatory-club';

/**
 * How long to wait for the cart at most, in milliseconds. If it contains a membership, the shopper needn't be asked to
 * join.
 */
const CART_WITHIN = 3000;

/** Updates the shopper's memberships, mainly after a login. */
@Injectable({ providedIn: 'root' })
export class MembershipSync {
  private readonly cart = inject(Cart);
  private readonly club = inject(ObligatoryClub);
  private readonly config = inject(Config);
  private readonly events = inject(Events);
  private readonly loginDialog = inject(LoginDialog);
  private readonly loyalty = inject(Loyalty);
  private readonly loyaltyFrame = inject(LoyaltyIFrameDialog);
  private readonly session = inject(Session);
  private readonly user = inject(User);

  /**
   * Updates the memberships, and opens the club's screen if the shopper has to join. `force` is a parameter for the
   * back end, which the app only passes on.
   */
  async syncLoyaltyMembership(force?: boolean): Promise<void> {
    const { retailer } = this.config;
    if (!retailer || !this.session.getUserLoginData()) return;
    const settings = await this.user.getUserSettings();
    // Without an id, the account couldn't be loaded. The shopper may already be a member, so isn't asked to join.
    if (!settings.id || (await this.loyaltyFrame.showIfMustJoin(settings))) return;
    const { isActive, clientConfig } = retailer.loyaltyClubDriver ?? {};
    if (!isActive) return;
    if (settings.loyaltyClubs?.length) {
      const { isExpired } = await this.loyalty.syncExpiredLoyaltyUser(settings);
      if (!isExpired) await this.loyalty.loyaltyClubAutoRenew(settings);
      return;
    }
    const mayBeMember = await this.loyalty.loyaltyClubAutoConnect({ force });
    if (!clientConfig?.isRegisterToClubObligation) return;
    await this.loginDialog.leadingOn;
    if (mayBeMember) await this.user.getUserSettings(true);
    await waitUntilSyncedOrLate(this.cart, this.events, CART_WITHIN);
    if (this.club.pageToJoin) void this.loyalty.openClubUnlessPaying({ showRegistrationForm: true });
  }
}
