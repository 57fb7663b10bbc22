import { Injectable, inject } from '@angular/core';
import type { UserLoyaltyClub } from '../account/types';
import { User } from '../account/user';
import { Cart } from '../cart/cart';
import { Api } from '../frame/api/api';
import type { HttpOptions } from '../frame/api/http';
import { MEMBERSHIPS } from './loyalty';

/** Sets the shopper's points aside for the cart, until it is paid for or they are taken back. */
@Injectable({ providedIn: 'root' })
export class PointsRedemption {
  private readonly api = inject(Api);
  private readonly cart = inject(Cart);
  private readonly user = inject(User);

  /** Until it is answered, nobody can say what an order leaves to pay. */
  underway?: Promise<void>;

  /** `pointsToken` came with the balance. */
  redeem({ id }: UserLoyaltyClub, redeemedPointsAmount: number, pointsToken?: string): Promise<void> {
    return this.change(id, redeemedPointsAmount, cartId => {
      const data = { redeemedPointsAmount, pointsToken, cartId };
      return { method: 'POST', url: `${MEMBERSHIPS}/${id}/insertUserRedemptionPoints`, data };
    });
  }

  takeBack({ id }: UserLoyaltyClub): Promise<void> {
    return this.change(id, undefined, cartId => {
      return { method: 'DELETE', url: `${MEMBERSHIPS}/${id}/deleteUserRedemptionPoints/${cartId}` };
    });
  }

  /** The shopper's record says afterwards what holds: who doesn't know whether it worked looks it up. */
  private change(id: number, amount: number | undefined, request: (cartId?: number) => HttpOptions): Promise<void> {
    const change = async () => {
      try {
        await this.cart.createCart();
        await this.api.request(request(this.cart.serverCartId));
        const membership = this.user.settings.loyaltyClubs?.find(each => each.id === id);
        if (membership) membership.redeemedPointsAmount = amount;
      } catch (failure) {
        await this.user.getUserSettings(true, { hideError: true });
        throw failure;
      }
    };
    return (this.underway = change().finally(() => (this.underway = undefined)));
  }
}
