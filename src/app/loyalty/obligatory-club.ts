import { Injectable, inject } from '@angular/core';
import { Session } from '../account/session';
import { Cart } from '../cart/cart';
import { Config } from '../frame/config/config';
import { ClubEntry, ClubPage } from './club-entry';
import { hasMembershipInCart } from './joining';

/** The loyalty club that shoppers have to join before they can order, if the retailer has one. */
@Injectable({ providedIn: 'root' })
export class ObligatoryClub {
  private readonly cart = inject(Cart);
  private readonly club = inject(ClubEntry);
  private readonly config = inject(Config);
  private readonly session = inject(Session);

  /**
   * The screen on which the shopper has to join the club before they can order. Undefined if they needn't join, for
   * example because they are a member already, or because the membership is in the cart.
   */
  get pageToJoin(): ClubPage | undefined {
    const { isActive, clientConfig } = this.config.retailer?.loyaltyClubDriver ?? {};
    const login = this.session.getUserLoginData();
    if (!isActive || !clientConfig?.isRegisterToClubObligation || !login || login.loyaltyClubCardId) return undefined;
    return this.club.isClosedToShopper || hasMembershipInCart(this.cart) ? undefined : this.club.clubPage;
  }
}
