import { Injectable, inject } from '@angular/core';
import type { UserLoyaltyClub } from '../account/types';
import { User } from '../account/user';
import { Cart } from '../cart/cart';
import { Api } from '../frame/api/api';
import type { HttpOptions } from '../frame/api/http';
import { MEMBERSHIPS } from './loyalty';

/** Redeems the shopper's points for the current cart, or cancels that. */
@Injectable({ providedIn: 'root' })
export class PointsRedemption {
  private readonly api = inject(Api);
  private readonly cart = inject(Cart);
  private readonly user = inject(User);

  /** The request in progress. Until it has ended, the amount that the shopper has to pay is unknown. */
  underway?: Promise<void>;

  /**
   * Redeems points. `redeemedPointsAmount` is an amount of money at the checkout, but a number of points on the club's
   * premium page. `pointsToken` is what the back end has sent together with the number of points.
   */
  redeem({ id }: UserLoyaltyClub, redeemedPointsAmount: number, pointsToken?: string): Promise<void> {
    return this.changeRedemption(id, redeemedPointsAmount, cartId => {
      const data = { redeemedPointsAmount, pointsToken, cartId };
      return { method: 'POST', url: `${MEMBERSHIPS}/${id}/insertUserRedemptionPoints`, data };
    });
  }

  cancelRedemption({ id }: UserLoyaltyClub): Promise<void> {
    return this.changeRedemption(id, undefined, cartId => {
      return { method: 'DELETE', url: `${MEMBERSHIPS}/${id}/deleteUserRedemptionPoints/${cartId}` };
    });
  }

  /**
   * Sends the request, and updates the redeemed points in the cached account of the shopper. After a failure, reloads
   * the account, because the request may have worked all the same.
   */
  private changeRedemption(
    id: number,
    amount: number | undefined,
    request: (cartId?: number) => HttpOptions,
  ): Promise<void> {
    const sendRequest = async () => {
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
    return (this.underway = sendRequest().finally(() => (this.underway = undefined)));
  }
}
