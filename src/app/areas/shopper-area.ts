import { Injectable, inject } from '@angular/core';
import { Session } from '../account/session';
import { User } from '../account/user';
import { Cart } from '../cart/cart';
import { waitUntilSyncedOrLate } from '../cart/sync/settled';
import { storedCartId } from '../cart/sync/stored-cart';
import { BranchChoice } from './branch-choice';
import { ChosenArea } from './chosen-area';
import { Api } from '../frame/api/api';
import { isNotFound } from '../frame/api/outage';
import type { ApiOptions } from '../frame/api/types';
import { Config } from '../frame/config/config';
import type { Area } from '../frame/config/types';
import { Events } from '../frame/events';
import { onDevice } from '../frame/kept';
import { quietly } from '../frame/quietly';
import { succeeds } from '../frame/succeeds';
import { DELIVERY_TYPES } from './enums';

type UserArea = Area & { branchId?: number; branch?: { id: number } };

/** Sends the shopper's area to the back end. */
@Injectable({ providedIn: 'root' })
export class ShopperArea {
  private readonly api = inject(Api);
  private readonly branchChoice = inject(BranchChoice);
  private readonly cart = inject(Cart);
  private readonly chosen = inject(ChosenArea);
  private readonly config = inject(Config);
  private readonly events = inject(Events);
  private readonly session = inject(Session);
  private readonly user = inject(User);

  /** Moves the shopper to another area of the branch, and updates the cart's delivery fee. */
  async switchArea(area: Area): Promise<void> {
    await this.branchChoice.changeBranch(this.chosen.branch!.id, area.id);
    // Wait for pending requests. One of them may add the first product, and with it the fee of the previous area.
    await waitUntilSyncedOrLate(this.cart, this.events);
    if (this.chosen.branchAreaId !== area.id) return;
    await quietly(this.setUserArea(area, undefined, { hideError: true }));
    // The new area may accept fewer products.
    await quietly(this.cart.validateDeliveryItemsLimit());
  }

  /**
   * Stores the area in the shopper's account. Another device uses it to find the branch of the shopper's cart. For a
   * guest, only notes on this device that they have chosen an area.
   */
  async storeInAccount(area: UserArea): Promise<void> {
    const { uid } = this.session.getUserLoginData() ?? {};
    // "used" means that this area will replace the one in the account after the login. It does so only if the guest has
    // products in the cart.
    if (!uid) return onDevice.setItem('guestsArea', this.cart.totalLinesWithoutCoupon() ? 'used' : 'chosen');
    this.user.settings.areaId = area.id;
    // An area from the branch's own list doesn't say which branch that is.
    const place = { branch: this.chosen.branch, ...area };
    // If the request fails, `guestsArea` stays on the device. If it is "used", the next update of the cart repeats the
    // request.
    if (await succeeds(this.setUserArea(place, uid, { fireAndForgot: true }))) onDevice.removeItem('guestsArea');
  }

  /** Sends the shopper's area to the back end. Without `userId`, only updates the delivery fee of the current cart. */
  setUserArea(area: UserArea, userId?: number, options?: ApiOptions): Promise<unknown> {
    const { id: areaId, name: areaName, deliveryTypeId } = area;
    const isDelivery = deliveryTypeId === DELIVERY_TYPES.DELIVERY;
    const deliveryTypeIds = isDelivery ? [deliveryTypeId, DELIVERY_TYPES.EXPRESS_DELIVERY] : [deliveryTypeId];
    if (!userId) return this.updateDeliveryLineAnonymous(area, deliveryTypeIds, options);
    return this.api.request(
      {
        method: 'POST',
        url: '/v2/retailers/:rid/users/:uid/set-area',
        data: {
          userId,
          areaId,
          areaName,
          branchId: area.branchId ?? area.branch?.id ?? null,
          deliveryTypeId: deliveryTypeIds,
          cartId: storedCartId() ?? null,
          includeDeliveryFeeInCart: !!this.config.retailer?.settings.includeDeliveryFeeInCart,
        },
      },
      options,
    );
  }

  async updateDeliveryLineAnonymous(
    { id: areaId }: { id?: number },
    deliveryTypeIds: number[],
    options?: ApiOptions,
  ): Promise<unknown> {
    const cartId = storedCartId();
    if (!areaId || !deliveryTypeIds.length || !cartId || !this.chosen.branch?.id) return true;
    const url = `/v2/retailers/:rid/branches/:bid/carts/${cartId}/delivery-line`;
    try {
      return await this.api.request({ method: 'POST', url, data: { areaId, deliveryTypeIds } }, options);
    } catch (failure) {
      if (!isNotFound(failure)) throw failure;
      // The cart is gone, for example because another device has ordered it. Load the next cart, which gets the fee of
      // the current area anyway.
      quietly(this.cart.init());
      return true;
    }
  }
}
