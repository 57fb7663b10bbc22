import { Injectable, inject } from '@angular/core';
import type { UserLoyaltyClub } from '../account/types';
import { User } from '../account/user';
import { Cart } from '../cart/cart';
import { Api } from '../frame/api/api';
import { MEMBERSHIPS } from './loyalty';

/** Sets the shopper's points aside for the cart, until it is paid for or they are taken back. */
@Injectable({ providedIn: 'root' })
export class PointsRedemption {
  private readonly api = inject(Api);
  private readonly cart = inject(Cart);
  private readonly user = inject(User);

  /** `pointsToken` came with the balance. */
  async redeem({ id }: UserLoyaltyClub, redeemedPointsAmount: number, pointsToken?: string): Promise<void> {
    await this.cart.createCart();
    const data = { redeemedPointsAmount, pointsToken, cartId: this.cart.serverCartId };
    await this.api.request({ method: 'POST', url: `${MEMBERSHIPS}/${id}/insertUserRedemptionPoints`, data });
    this.note(id, redeemedPointsAmount);
  }

  async takeBack({ id }: UserLoyaltyClub): Promise<void> {
    await this.cart.createCart();
    const url = `${MEMBERSHIPS}/${id}/deleteUserRedemptionPoints/${this.cart.serverCartId}`;
    await this.api.request({ method: 'DELETE', url });
    this.note(id, undefined);
  }

  /** The shopper's record says so from now on, as the back end would. */
  private note(id: number, amount: number | undefined): void {
    const membership = this.user.settings.loyaltyClubs?.find(each => each.id === id);
    if (membership) membership.redeemedPointsAmount = amount;
  }
}
