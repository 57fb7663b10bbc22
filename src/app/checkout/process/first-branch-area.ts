import { inject } from '@angular/core';
import { ChosenArea } from '../../areas/chosen-area';
import { User } from '../../account/user';
import { QvDeliveryTimesService, type SlotQuery } from '../../areas/delivery-times';
import { type CheckoutMethod, DELIVERY_TYPES } from '../../areas/enums';
import { Cart } from '../../cart/cart';
import { Config } from '../../frame/config/config';
import { quietly } from '../../frame/quietly';
import { completeStoredAddress } from '../address/stored-address';
import { DraftOrigin } from '../draft-origin';
import { OrderDraft } from '../order-draft';
import type { BranchArea } from '../types';
import { AREA_TYPES, slotQuery } from './slot-query';

/**
 * Loads the area and slots with which the checkout opens. A delivery uses the address of the unfinished order,
 * otherwise the address in the shopper's account, otherwise the shopper's current area.
 */
export async function resetOldDraftAndLoadArea(method: CheckoutMethod): Promise<BranchArea | undefined> {
  const [config, times, user] = [inject(Config), inject(QvDeliveryTimesService), inject(User)];
  const [cart, chosen] = [inject(Cart), inject(ChosenArea)];
  const [draft, origin] = [inject(OrderDraft), inject(DraftOrigin)];
  const [types, settings] = await Promise.all([
    times.types ?? times.init(),
    quietly(user.getUserSettings()),
    config.waitForInit(),
  ]).catch(() => []);
  // Drops an unfinished order that is out of date. Does so only after the shopper's account was loaded above, because
  // the account shows whether their address, phones or cards have changed.
  origin.resetOutdatedDraft(method);
  if (!types) return undefined;
  const { isDeliveryWithinDaysByTag } = config.retailer!;
  const query = { cartId: cart.serverCartId, isDeliveryWithinDaysByTag };
  const type = AREA_TYPES[method];
  const loadTimes = (more: SlotQuery = {}) => quietly(times.getTimes(type, { ...query, ...more }));
  if (type === DELIVERY_TYPES.PICKUP) return loadTimes();
  if (!(type in types)) return undefined;
  if (draft.method === method && draft.timesDetails?.branchArea) return loadTimes(slotQuery(draft, cart, config));
  const stored = completeStoredAddress(settings?.addresses?.[0], config);
  if (!stored?.text1?.trim() || !stored.street?.trim()) return loadTimes({ areaId: chosen.branchAreaId });
  const { text1, street, houseNumber, entry, city, zipCode } = stored;
  return loadTimes({ address: { text1, street, houseNumber, entry, city, zipCode }, languageId: config.language.id });
}
