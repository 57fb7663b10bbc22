import type { RetailerSettings } from '../../frame/config/types';
import { tryParseJson } from '../../frame/json';
import type { AddressFormSettings } from '../address-service';
import { DELIVERY_AREA_METHODS, DELIVERY_AREA_METHODS_PRECISION, FILTER_ADDRESS_MODE } from '../enums';
import type { FormAddress } from './types';

const { POLYGON, GOOGLE_MAPS } = DELIVERY_AREA_METHODS;
const { PRECISE_LOCATION, CITY, CITY_STREET_NOT_REQUIRED } = DELIVERY_AREA_METHODS_PRECISION;

/** The retailer's own form as its settings hold it, if they do in full. */
export function formSettingsOf({ settings }: RetailerSettings): AddressFormSettings | undefined {
  const { addressFormSettings, enableAddressFiltering, addressFiltering } = settings;
  const given = [addressFormSettings, String(enableAddressFiltering ?? ''), addressFiltering];
  if (!given.every(text => text?.trim())) return undefined;
  return {
    settings: tryParseJson(addressFormSettings, {}),
    mode: enableAddressFiltering ? (Number(addressFiltering) as AddressFormSettings['mode']) : 0,
  };
}

/** A stored place counts for something only where addresses are checked against the maps service. */
export function dropUncheckedPlace(address: FormAddress, { settings }: RetailerSettings): void {
  if (settings.isAddressVerificationEnabled) return;
  delete address.externalPlaceId;
  delete address.lat;
  delete address.lng;
}

/** The maps service finds the area, by an address in one line; else it is found by its city and street. */
export const isMapMethod = ({ deliveryAreaMethod }: RetailerSettings): boolean =>
  deliveryAreaMethod === POLYGON || deliveryAreaMethod === GOOGLE_MAPS;

/** What a retailer asks of an address. Its own form is absent until it is known. */
export function addressRules(
  retailer: RetailerSettings,
  isEnabledAddressSettings: boolean,
  ownForm?: AddressFormSettings,
) {
  const { deliveryAreaMethod, deliveryAreaPrecision, settings } = retailer;
  const provider = settings.activeZipProvider;
  const isOn = (name: 'isGoogleMapDropPinAllow' | 'isGoogleMapDropPinValidateHouseNumAndStreet') =>
    isRetailersForm && !!settings[name];

  const isUseGMapDeliveryMethod = isMapMethod(retailer);
  /** The shopper chooses among the addresses of a zip code. */
  const isZipCodeLookup = !!settings.autocompleteAddressField;
  const isGMapWithZipCodeProvider = isZipCodeLookup && provider?.name === 'Get Address';
  /** The retailer says which fields there are, instead of the app. */
  const isRetailersForm = isEnabledAddressSettings && isUseGMapDeliveryMethod && !isGMapWithZipCodeProvider;

  const isByProvider = isEnabledAddressSettings && isUseGMapDeliveryMethod && isGMapWithZipCodeProvider;
  const precision = isByProvider ? Number(settings.addressPrecision) : deliveryAreaPrecision;
  /** A street, or an address line, has to be given; a city may say otherwise. */
  const streetIsRequire = isRetailersForm || precision !== CITY_STREET_NOT_REQUIRED;

  return {
    deliveryAreaMethod,
    isUseGMapDeliveryMethod,
    isEnabledAddressSettings,
    isZipCodeLookup,
    isGMapWithZipCodeProvider,
    isRetailersForm,
    streetIsRequire,
    /** Only what the maps service knows is taken. */
    isAddressVerificationEnabled: isUseGMapDeliveryMethod && !!settings.isAddressVerificationEnabled,
    isLockedAddress: isZipCodeLookup && !!provider?.isLockedAddress,
    isGoogleMapDropPinAllow: isOn('isGoogleMapDropPinAllow'),
    isGoogleMapDropPinValidateHouseNumAndStreet: isOn('isGoogleMapDropPinValidateHouseNumAndStreet'),
    enableFloorApartment: !!retailer.enableFloorApartment,
    enableDefaultCountry: !!settings.enableDefaultCountry && !isRetailersForm,
    zipCodeLimitLength: retailer.currencyCode === 'USD' ? 5 : undefined,
    addressFormSettings: ownForm?.settings ?? {},
    addressFiltering: ownForm?.mode || undefined,
    isAddressFilteringCityMode: ownForm?.mode === FILTER_ADDRESS_MODE.CITY,
    isAddressFilteringZipCodeMode: ownForm?.mode === FILTER_ADDRESS_MODE.ZIP_CODE,
    /** A checkout asks about an address line without a house number. */
    needsHouseNumber: isEnabledAddressSettings
      ? isUseGMapDeliveryMethod && streetIsRequire
      : deliveryAreaPrecision === PRECISE_LOCATION || deliveryAreaPrecision === CITY,
  };
}

export type AddressRules = ReturnType<typeof addressRules>;
