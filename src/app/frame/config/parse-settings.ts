import type { RetailerSettings } from './types';

/** Settings that arrive as JSON texts and are read as records. */
const RECORDS = [
  'specialNameReplacement',
  'creditCardTextReplacement',
  'specificAddressDetails',
  'joinConnectTextReplacement',
  'cvvTextReplacement',
  'giftCardNamesSettings',
  'cvvDescriptionTextReplacement',
  'disclaimerOnProductPages',
  'disclaimerOnCartPages',
  'changeTimeSlot',
  'activeZipProvider',
  'availableSubstitutePreferences',
  'creditCard3DSModes',
] as const;

/** Switches that are read as booleans; all others stay the texts "true" and "false". */
const SWITCHES = [
  'useDeliveryAddressAsBilling',
  'addSpecificAddressDetails',
  'enableDefaultCountry',
  'autocompleteAddressField',
  'showPriceWithoutBottleDeposit',
  'showCouponsSpecials',
  'enablePersonalReplacement',
] as const;

/** Makes a retailer configuration as it arrives what the app reads. A text that doesn't parse counts as empty. */
export function parseSettings(retailer: RetailerSettings): RetailerSettings {
  const settings = (retailer.settings ??= {}) as Record<string, unknown>;
  for (const each of [settings, ...(retailer.branches ?? []).map(branch => branch.settings)]) parseRecords(each ?? {});
  for (const name of SWITCHES) settings[name] = String(settings[name]) === 'true';

  const drivers = retailer.loyaltyClubDrivers ?? [];
  for (const driver of drivers) (driver.clientConfig ??= {}).pointsDecimalRound ||= 1;
  retailer.loyaltyClubs = Object.assign({}, ...drivers.map(each => each.isActive && each.clientConfig!.loyaltyClubs));
  return retailer;
}

function parseRecords(settings: Record<string, unknown>): void {
  for (const name of RECORDS) {
    const text = settings[name];
    if (typeof text !== 'string') continue;
    delete settings[name];
    try {
      if (text) settings[name] = JSON.parse(text);
    } catch {
      console.error(`The retailer's setting ${name} isn't JSON: ${text}`);
    }
  }
}
