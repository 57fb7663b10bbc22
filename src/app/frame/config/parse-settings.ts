import { SWITCHES } from './settings';
import type { RetailerSettings } from './types';

/** Settings that the back end sends as JSON texts, and that the app reads as objects. */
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
] as const;

/**
 * A text without content. If a retailer deletes a formatted text, their editor may leave an empty paragraph, such as
 * "<p><br></p>".
 */
const EMPTY = /^(null|(\s|&nbsp;|<\/?(p|div|span|br|b|i|u|em|strong)( [^>]*)?\/?>)*)$/i;

/**
 * Converts the settings in a retailer's configuration to the types that the app expects. Changes the configuration in
 * place. A setting with invalid JSON is removed.
 */
export function parseSettings(retailer: RetailerSettings): RetailerSettings {
  const settings = (retailer.settings ??= {}) as Record<string, unknown>;
  for (const each of [settings, ...retailer.branches.map(branch => branch.settings)]) {
    removeEmptyAndStringify(each ?? {});
    parseSwitches(each ?? {});
    parseRecords(each ?? {});
    parseModes(each ?? {});
  }

  const drivers = retailer.loyaltyClubDrivers ?? [];
  for (const driver of drivers) (driver.clientConfig ||= {}).pointsDecimalRound ||= 1;
  retailer.loyaltyClubs = Object.assign({}, ...drivers.map(each => each.isActive && each.clientConfig!.loyaltyClubs));
  return retailer;
}

/**
 * Converts numbers to texts, because back ends write some settings as numbers. Removes empty settings, because an empty
 * setting of a branch would otherwise hide the retailer's.
 */
function removeEmptyAndStringify(settings: Record<string, unknown>): void {
  for (const [name, value] of Object.entries(settings)) {
    if (value === null || (typeof value === 'string' && EMPTY.test(value))) delete settings[name];
    else if (typeof value === 'number' && name !== 'deliveryMethodDefault') settings[name] = String(value);
  }
}

/** Converts switches from texts, mostly "true" and "false", to booleans. A switch that isn't set stays undefined. */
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

/** Converts the list of 3-D Secure modes, which may be written as "[1,2]", "1,2" or "2". */
function parseModes(settings: Record<string, unknown>): void {
  const modes = settings['creditCard3DSModes'];
  if (modes !== undefined && !Array.isArray(modes)) settings['creditCard3DSModes'] = String(modes).match(/\d+/g) ?? [];
}
