import { LANGUAGES, LanguageId } from '../../translations/enums';
import { merged, tryParseJson } from '../json';
import type { ByLanguage } from './settings';
import type { RetailerSettings } from './types';

/** Texts and pictures by the situation of the dialog that they are for. */
type BySituation = Record<string, string | undefined>;

/** How the retailer wants the choose-area dialog, in one language. */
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

/** Those that arrive as JSON texts. */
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

/** The settings of every language; what the retailer left out is empty. */
export function advancedAreaSettings(retailer: RetailerSettings): ByLanguage<AdvancedAreaSettings> {
  const settings = retailer.advancedAreaAvailabilitySettings ?? [];
  return Object.fromEntries(
    Object.values(LANGUAGES).map(languageId => {
      const own = settings.findLast(each => each.languageId === languageId && each.id) ?? {};
      const given = merged({ ...defaults, retailerId: retailer.id, languageId }, own);
      return [languageId, { ...given, ...Object.fromEntries(RECORDS.map(name => [name, record(given[name])])) }];
    }),
  );
}

const record = (value: unknown) => (typeof value === 'string' ? tryParseJson(value, {}) : (value ?? {}));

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
