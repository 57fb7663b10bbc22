import { LANGUAGES, LanguageId } from '../../translations/enums';
import { merged, tryParseJson } from '../json';
import type { ByLanguage } from './settings';
import type { RetailerSettings } from './types';

/** Texts, or URLs of pictures. The key is the situation in which the choose-area dialog shows them. */
type BySituation = Record<string, string | undefined>;

/** The retailer's own texts, pictures and colours for the choose-area dialog, in one language. */
export interface AdvancedAreaSettings extends Record<(typeof RECORDS)[number], BySituation> {
  id?: number;
  retailerId: number;
  languageId: LanguageId;
  scenarioId: number;
  firstDefaultTab: number;
  searchMessageMode: number;
  storeIcon?: string;
  deliveryTabName: string;
  pickupTabName: string;
  tabsAndButtonsTextColor: string;
  tabsAndButtonsBgColor: string;
  isUseMarketingMessage: boolean;
  expressDeliveryMarketingMessage: string;
  scheduledDeliveryButtonText: string;
  expressDeliveryButtonText: string;
}

/** Fields that the back end sends as JSON texts. */
const RECORDS = [
  'popupTitle',
  'popupSubTitle',
  'popupSecondSubTitle',
  'deliverySubTitle',
  'resultsPopupTitle',
  'resultsPopupSubTitle',
  'continueShoppingTextButton',
  'deliveryImage',
  'resultsImage',
  'contactDetails',
] as const;

/** Returns the settings for each language. Fields that the retailer hasn't set get default values. */
export function advancedAreaSettings(retailer: RetailerSettings): ByLanguage<AdvancedAreaSettings> {
  const settings = retailer.advancedAreaAvailabilitySettings ?? [];
  return Object.fromEntries(
    Object.values(LANGUAGES).map(languageId => {
      const own = settings.findLast(each => each.languageId === languageId && each.id) ?? {};
      const given = merged({ ...defaults, retailerId: retailer.id, languageId }, own);
      return [languageId, { ...given, ...Object.fromEntries(RECORDS.map(name => [name, parseRecord(given[name])])) }];
    }),
  );
}

const parseRecord = (value: unknown) => (typeof value === 'string' ? tryParseJson(value, {}) : (value ?? {}));

const defaults = {
  scenarioId: 0,
  firstDefaultTab: 0,
  searchMessageMode: 0,
  deliveryTabName: '',
  pickupTabName: '',
  tabsAndButtonsTextColor: '',
  tabsAndButtonsBgColor: '',
  isUseMarketingMessage: false,
  expressDeliveryMarketingMessage: '',
  scheduledDeliveryButtonText: '',
  expressDeliveryButtonText: '',
};
