import { SWITCHES } from './settings';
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

/** Makes a retailer configuration as it arrives what the app reads. A text that doesn't parse counts as empty. */
export function parseSettings(retailer: RetailerSettings): RetailerSettings {
  const settings = (retailer.settings ??= {}) as Record<string, unknown>;
  for (const each of [settings, ...retailer.branches.map(branch => branch.settings)]) {
    parseTexts(each ?? {});
    parseSwitches(each ?? {});
    parseRecords(each ?? {});
  }

  const drivers = retailer.loyaltyClubDrivers ?? [];
  for (const driver of drivers) (driver.clientConfig ??= {}).pointsDecimalRound ||= 1;
  retailer.loyaltyClubs = Object.assign({}, ...drivers.map(each => each.isActive && each.clientConfig!.loyaltyClubs));
  return retailer;
}

/** Settings are texts, whichever of them a back end writes as numbers. An empty one isn't set, nor hides the retailer's. */
function parseTexts(settings: Record<string, unknown>): void {
  for (const [name, value] of Object.entries(settings)) {
    if (value === null || value === '') delete settings[name];
    else if (typeof value === 'number' && name !== 'deliveryMethodDefault') settings[name] = String(value);
  }
}

/** Switches arrive as texts, mostly "true" and "false". One that isn't there stays undefined. */
export function parseSwitches(settings: object): void {
  for (const [name, value] of Object.entries(settings)) {
    const isSwitch = (value === 'true' || value === 'false') && name !== 'setCartNameToBasket';
    if (isSwitch) Object.assign(settings, { [name]: value === 'true' });
  }
  const known = settings as Record<string, unknown>;
  for (const name of SWITCHES) {
    const value = known[name];
    if (value && typeof value === 'string') known[name] = /^(true|1)$/i.test(value);
  }
}

function parseRecords(settings: Record<string, unknown>): void {
  for (const name of RECORDS) {
    const text = settings[name];
    if (typeof text !== 'string') continue;
    delete settings[name];
    try {
      settings[name] = JSON.parse(text);
    } catch {
      console.error(`The retailer's setting ${name} isn't JSON: ${text}`);
    }
  }
}
