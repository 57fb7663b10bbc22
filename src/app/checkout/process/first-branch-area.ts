import { inject } from '@angular/core';
import { ChosenArea } from '../../areas/chosen-area';
import { User } from '../../account/user';
import { QvDeliveryAreasService } from '../../areas/delivery-areas';
import { QvDeliveryTimesService } from '../../areas/delivery-times';
import { DELIVERY_TYPES, DeliveryType } from '../../areas/enums';
import { Cart } from '../../cart/cart';
import { Config } from '../../frame/config/config';
import { quietly } from '../../frame/quietly';
import { CHECKOUT_METHODS, CheckoutMethod } from '../../areas/enums';
import { storedAddress } from '../address/stored-address';
import { DraftOrigin } from '../draft-origin';
import { OrderDraft } from '../order-draft';
import type { BranchArea } from '../types';
import { slotQuery } from './slot-query';

const { DELIVERY, PICKUP } = DELIVERY_TYPES;

/** The area and slots with which a checkout begins: those of the order's own address, the shopper's, or the chosen area. */
export async function firstBranchArea(method: CheckoutMethod): Promise<BranchArea | undefined> {
  const [config, times, user] = [inject(Config), inject(QvDeliveryTimesService), inject(User)];
  const [areas, cart, chosen] = [inject(QvDeliveryAreasService), inject(Cart), inject(ChosenArea)];
  const [draft, origin] = [inject(OrderDraft), inject(DraftOrigin)];
  const [types, settings] = await Promise.all([
    times.types ?? times.init(),
    quietly(user.getUserSettings()),
    config.waitForInit(),
  ]).catch(() => []);
  // Only now it is known what the shopper has changed on another device.
  origin.forgetOutdated(method);
  if (!types) return undefined;
  const { isDeliveryWithinDaysByTag } = config.retailer!;
  const query = { cartId: cart.serverCartId, isDeliveryWithinDaysByTag };
  const ask = (type: DeliveryType, more: object = {}) => quietly(times.getTimes(type, { ...query, ...more }));
  if (method === CHECKOUT_METHODS.VALUES.PICKUP) return ask(PICKUP);

  const type = method === CHECKOUT_METHODS.VALUES.DELIVERY ? DELIVERY : DELIVERY_TYPES.PICK_AND_GO;
  if (!(type in types)) return undefined;
  if (draft.method === method && draft.timesDetails?.branchArea) return ask(type, slotQuery(draft, cart, config));
  const stored = storedAddress(settings?.addresses?.[0], areas, config);
  if (!stored?.text1?.trim() || !stored.street?.trim()) return ask(type, { areaId: chosen.branchAreaId });
  const { text1, street, houseNumber, entry, city, zipCode } = stored;
  return ask(type, { address: { text1, street, houseNumber, entry, city, zipCode }, languageId: config.language.id });
}
