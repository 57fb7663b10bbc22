import type { RetailerSettings } from '../../frame/config/types';
import { tryParseJson } from '../../frame/json';
import type { AddressFormSettings } from '../address-service';
import { DELIVERY_AREA_METHODS, DELIVERY_AREA_METHODS_PRECISION, FILTER_ADDRESS_MODE } from '../enums';
import type { FormAddress } from './types';

const { POLYGON, GOOGLE_MAPS } = DELIVERY_AREA_METHODS;
const { PRECISE_LOCATION, CITY, CITY_STREET_NOT_REQUIRED } = DELIVERY_AREA_METHODS_PRECISION;

/** Returns the retailer's own address form from the settings, or undefined if they don't contain all of it. */
export function formSettingsOf({ settings }: RetailerSettings): AddressFormSettings | undefined {
  const { addressFormSettings, enableAddressFiltering, addressFiltering } = settings;
  const given = [addressFormSettings, String(enableAddressFiltering ?? ''), addressFiltering];
  if (!given.every(text => text?.trim())) return undefined;
  return {
    settings: tryParseJson(addressFormSettings, {}),
    mode: enableAddressFiltering ? (Number(addressFiltering) as AddressFormSettings['mode']) : 0,
  };
}

/** Removes the coordinates and the place id, unless the retailer checks addresses with the maps service. */
export function dropUncheckedPlace(address: FormAddress, { settings }: RetailerSettings): void {
  if (settings.isAddressVerificationEnabled) return;
  delete address.externalPlaceId;
  delete address.lat;
  delete address.lng;
}

/**
 * Whether the retailer's areas are found on the map, and not by city or zip code. If so, the form usually has an
 * address line. Otherwise, it has separate fields for street and house number.
 */
export const isMapMethod = ({ deliveryAreaMethod }: RetailerSettings): boolean =>
  deliveryAreaMethod === POLYGON || deliveryAreaMethod === GOOGLE_MAPS;

/** Returns the retailer's rules for addresses. Some of them come from `ownForm`, the retailer's own address form. */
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
  /** Whether the app's standard form begins with a zip code, and then offers its addresses to choose from. */
  const isZipCodeLookup = !!settings.autocompleteAddressField;
  const isGMapWithZipCodeProvider = isZipCodeLookup && provider?.name === 'Get Address';
  /** Whether to show the retailer's own form, and not the app's standard form. */
  const isRetailersForm = isEnabledAddressSettings && isUseGMapDeliveryMethod && !isGMapWithZipCodeProvider;

  const isByProvider = isEnabledAddressSettings && isUseGMapDeliveryMethod && isGMapWithZipCodeProvider;
  const precision = isByProvider ? Number(settings.addressPrecision) : deliveryAreaPrecision;
  /**
   * Whether the checkout requires a street or an address line. If the back end's list contains the typed city,
   * `AddressForm` decides anew.
   */
  const streetIsRequire = isRetailersForm || precision !== CITY_STREET_NOT_REQUIRED;

  return {
    deliveryAreaMethod,
    isUseGMapDeliveryMethod,
    isEnabledAddressSettings,
    isZipCodeLookup,
    isGMapWithZipCodeProvider,
    isRetailersForm,
    streetIsRequire,
    /** Whether to check typed addresses with the maps service. */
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
    /** Whether the checkout asks for a house number if the address line has none. */
    needsHouseNumber: isEnabledAddressSettings
      ? isUseGMapDeliveryMethod && streetIsRequire
      : deliveryAreaPrecision === PRECISE_LOCATION || deliveryAreaPrecision === CITY,
  };
}

export type AddressRules = ReturnType<typeof addressRules>;
