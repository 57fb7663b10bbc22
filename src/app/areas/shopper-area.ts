import { Injectable, inject } from '@angular/core';
import { Session } from '../account/session';
import { User } from '../account/user';
import { Cart } from '../cart/cart';
import { cartSettledWithin } from '../cart/sync/settled';
import { storedCartId } from '../cart/sync/stored-cart';
import { BranchChoice } from './branch-choice';
import { ChosenArea } from './chosen-area';
import { Api } from '../frame/api/api';
import { isGone } from '../frame/api/outage';
import type { ApiOptions } from '../frame/api/types';
import { Config } from '../frame/config/config';
import type { Area } from '../frame/config/types';
import { Events } from '../frame/events';
import { onDevice } from '../frame/kept';
import { quietly } from '../frame/quietly';
import { succeeds } from '../frame/succeeds';
import { DELIVERY_TYPES } from './enums';

type UserArea = Area & { branchId?: number; branch?: { id: number } };

/** Keeps the back end told of where the shopper wants the goods. */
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

  /** Goes to another area of the branch, for which the cart is charged then. */
  async moveTo(area: Area): Promise<void> {
    await this.branchChoice.changeBranch(this.chosen.branch!.id, area.id);
    // The first product may be on its way into the cart, with the fee of the area before.
    await cartSettledWithin(this.cart, this.events);
    if (this.chosen.branchAreaId !== area.id) return;
    await quietly(this.setUserArea(area, undefined, { hideError: true }));
    // It may take what the one before didn't.
    await quietly(this.cart.validateDeliveryItemsLimit());
  }

  /** The shopper's other devices ask for their cart in the branch that their record names. A guest has none yet. */
  async keepOnRecord(area: UserArea): Promise<void> {
    const { uid } = this.session.getUserLoginData() ?? {};
    // What is in a guest's cart they have put in themselves, and want it there.
    if (!uid) return onDevice.setItem('guestsArea', this.cart.totalLinesWithoutCoupon() ? 'used' : 'chosen');
    this.user.settings.areaId = area.id;
    // Else what they have chosen as a guest is told again with the cart's next answer.
    if (await succeeds(this.setUserArea(area, uid, { fireAndForgot: true }))) onDevice.removeItem('guestsArea');
  }

  /** Tells the back end the shopper's area; without a user id that of the guest's cart. */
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
      if (!isGone(failure)) throw failure;
      // Another device has ordered that cart. The next one is charged for the area where the shopper is by then.
      quietly(this.cart.init());
      return true;
    }
  }
}
