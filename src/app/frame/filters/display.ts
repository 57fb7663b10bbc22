import { EnLanguage } from '../../translations/languages';
import type { Config } from '../config/config';
import type { RetailerSettings } from '../config/types';

/** What the display filters read of `Config` each time they run, so that every text follows a change at once. */
export interface Display extends Pick<Config, 'language' | 'retailerCulture'> {
  retailerLanguage?: Config['retailerLanguage'];
  defaultWeightUnitNames?: Config['defaultWeightUnitNames'];
  /** Of the build; prices take the retailer's own. */
  currencySymbol?: string;
  /** Absent until the retailer configuration has arrived. */
  retailer?: Partial<RetailerSettings>;
}

export let display: Display = { language: EnLanguage, retailerCulture: 'en' };

/** `Config` hands itself over when it is created; tests hand in what they need. */
export const useDisplay = (source: Display): void => void (display = source);
