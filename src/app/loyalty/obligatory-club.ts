import { Injectable, inject } from '@angular/core';
import { ORGANIZATION_TYPES } from '../account/enums';
import { Session } from '../account/session';
import { Cart } from '../cart/cart';
import { Config } from '../frame/config/config';
import { isJoining } from './joining';
import { Loyalty } from './loyalty';

/** The club that the retailer wants every shopper in. */
@Injectable({ providedIn: 'root' })
export class ObligatoryClub {
  private readonly cart = inject(Cart);
  private readonly config = inject(Config);
  private readonly loyalty = inject(Loyalty);
  private readonly session = inject(Session);

  /**
   * Where a shopper joins it who isn't in it and isn't about to be. It isn't for guests, nor for those who buy for an
   * organisation on credit: led there, they could never order.
   */
  get page(): Loyalty['clubPage'] | undefined {
    const { isActive, clientConfig } = this.config.retailer?.loyaltyClubDriver ?? {};
    const login = this.session.getUserLoginData();
    if (!isActive || !clientConfig?.isRegisterToClubObligation || !login || login.loyaltyClubCardId) return undefined;
    if (login.organizationTypeId === ORGANIZATION_TYPES.OBLIGO) return undefined;
    return isJoining(this.cart) ? undefined : this.loyalty.clubPage;
  }
}
