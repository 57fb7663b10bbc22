import type { ChosenArea } from '../../areas/chosen-area';
import type { Address } from '../../account/types';
import type { AddressForm } from '../../areas/address-form/address-form';
import { toStoredAddress } from '../../areas/address-form/fields';
import { isMapMethod } from '../../areas/address-form/rules';
import { DELIVERY_CHOICES } from '../../areas/enums';
import type { ShippingOption, SlotDay } from '../../areas/types';
import type { Config } from '../../frame/config/config';
import type { OrderDraft } from '../order-draft';
import type { EbtCalculatedAmounts } from '../../payments/types';
import type { OrderAddress, OrderRequest } from './types';

/** Returns the data of an order for the back end, except its cart and its payments. */
export function orderRequest(
  draft: OrderDraft,
  form: AddressForm,
  config: Config,
  chosen: ChosenArea,
  ebt?: EbtCalculatedAmounts,
): Omit<OrderRequest, 'payments'> {
  const { timesDetails = {}, addressDetails = {}, paymentDetails } = draft;
  const { phone, friendlyName, lat, lng, externalPlaceId } = addressDetails;
  const { branchArea, deliveryTime, comments } = timesDetails;
  return {
    receiptOption: draft.receiptOption,
    address: draft.isDelivery ? deliveryAddress(draft, form, config) : undefined,
    deliveryMethod: branchArea?.area.deliveryTypeId,
    comments,
    areaId: branchArea?.area.id,
    friendlyName,
    substitutePreferences: draft.substitutePreference,
    phoneNumber: phone,
    languageId: config.language.id,
    geoCoordinates: { lat, lng },
    externalPlaceId,
    customPhoneValidation: !!config.retailer!.customPhoneValidation?.isActive,
    phoneNumberObject: { ...draft.mobilePhone, phoneNumber: phone },
    pickingBranchId: deliveryTime?.pickingBranchId,
    leaveByTheDoor: !!draft.leaveByTheDoor,
    ...slotOrCarrier(draft),
    invitePromotion: paymentDetails?.invitePromotion,
    taxSaved: ebt?.total.taxSaved ?? 0,
    ebtWeightDeposit: ebt?.total.deposit ?? 0,
    ...pickingStore(config, chosen),
  };
}

/** Returns the address of a delivery. Marks it if only a pin on the map tells where it is. */
function deliveryAddress(draft: OrderDraft, form: AddressForm, config: Config): OrderAddress {
  const address = orderAddress(draft, form, config);
  const isPin = isMapMethod(config.retailer!) && !!address.lat && !!address.lng && !address.externalPlaceId;
  return { ...address, isNewAddressVersion: true, ...(isPin && { isDropPinAddress: true }) };
}

/** Returns the address in the format of the back end. An address pinned on the map has no separate street. */
function orderAddress(draft: OrderDraft, form: AddressForm, config: Config): OrderAddress {
  const { addressDetails = {}, isDelivery } = draft;
  const address: Address = { id: addressDetails.addressId, ...toStoredAddress(addressDetails) };
  const { street, houseNumber, entry } = address;
  const isByMap = isMapMethod(config.retailer!);
  if (street && !isByMap) address.text1 = [street, houseNumber, entry].filter(Boolean).join(' ');
  if (isDelivery && isByMap && form.place.isDropPinAddress) {
    return { ...address, street: '', houseNumber: '', externalPlaceId: undefined };
  }
  return { ...address, externalPlaceId: address.externalPlaceId || null };
}

/** Returns the carrier of a shipped order, or the slot of any other order. */
function slotOrCarrier({ timesDetails = {} }: OrderDraft): Partial<OrderRequest> {
  const { deliveryChoice, deliveryDay, deliveryTime, asap, shippingCarrierCode } = timesDetails;
  if (deliveryChoice === DELIVERY_CHOICES.SHIPPING) {
    const { carrierCode, serviceCode } = (deliveryDay ?? {}) as Partial<ShippingOption>;
    return { shippingCarrierCode: carrierCode, shippingServiceCode: serviceCode };
  }
  const slot = deliveryTime && { deliveryTimeId: deliveryTime.id, deliveryTimeDate: (deliveryDay as SlotDay)?.date };
  return { ...slot, asapPreference: asap, shippingCarrierCode };
}

/** Returns the store that packs the order, if the branch leaves that to another store. */
function pickingStore({ retailer }: Config, { branch }: ChosenArea): Partial<OrderRequest> {
  const linked = retailer!.linkedStores?.find(({ id }) => id === branch?.id);
  if (!linked) return {};
  const store = retailer!.pickingStores?.find(({ id }) => id === linked.pickingBranchId);
  return { pickingRetailerId: store?.retailerId ?? null, pickingRetailerBranchId: store?.id ?? null };
}
