import { inject } from '@angular/core';
import { ChosenArea } from '../../areas/chosen-area';
import { User } from '../../account/user';
import { QvDeliveryAreasService } from '../../areas/delivery-areas';
import { QvDeliveryTimesService } from '../../areas/delivery-times';
import { DELIVERY_TYPES, DeliveryType } from '../../areas/enums';
import { typedPlace } from '../../areas/typed-place';
import { Cart } from '../../cart/cart';
import { Config } from '../../frame/config/config';
import { quietly } from '../../frame/quietly';
import { CHECKOUT_METHODS, CheckoutMethod } from '../../areas/enums';
import type { BranchArea } from '../types';

const { DELIVERY, PICKUP } = DELIVERY_TYPES;

/** The area and slots with which a checkout begins: those of the shopper's address, or of the chosen area. */
export async function firstBranchArea(method: CheckoutMethod): Promise<BranchArea | undefined> {
  const [config, times, user] = [inject(Config), inject(QvDeliveryTimesService), inject(User)];
  const [areas, cart, chosen] = [inject(QvDeliveryAreasService), inject(Cart), inject(ChosenArea)];
  const [types, settings] = await Promise.all([
    times.types ?? times.init(),
    quietly(user.getUserSettings()),
    config.waitForInit(),
  ]).catch(() => []);
  if (!types) return undefined;
  const { isDeliveryWithinDaysByTag } = config.retailer!;
  const query = { cartId: cart.serverCartId, isDeliveryWithinDaysByTag };
  const ask = (type: DeliveryType, more: object = {}) => quietly(times.getTimes(type, { ...query, ...more }));
  if (method === CHECKOUT_METHODS.VALUES.PICKUP) return ask(PICKUP);

  const type = method === CHECKOUT_METHODS.VALUES.DELIVERY ? DELIVERY : DELIVERY_TYPES.PICK_AND_GO;
  if (!(type in types)) return undefined;
  const stored = settings?.addresses?.[0];
  const typed = typedPlace();
  const typedCity = typed.components ? areas.addressComponentsToQvAddress(typed.components).city : typed.area;
  if (typedCity && stored && stored.city !== typedCity && !config.retailer!.settings.autocompleteAddressField) {
    // The address step begins with these.
    stored.text1 ||= typed.address ?? '';
    stored.city ||= typedCity;
  }
  if (!stored?.text1?.trim() || !stored.street?.trim()) return ask(type, { areaId: chosen.branchAreaId });
  const { text1, street, houseNumber, entry, city, zipCode } = stored;
  return ask(type, { address: { text1, street, houseNumber, entry, city, zipCode }, languageId: config.language.id });
}
