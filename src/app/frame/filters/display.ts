import { EnLanguage } from '../../translations/languages';
import type { Config } from '../config/config';
import type { RetailerSettings } from '../config/types';

/**
 * The data that the filters read from `Config`. They read it on each call, so that all texts change as soon as the
 * language does.
 */
export interface Display extends Pick<Config, 'language' | 'retailerCulture'> {
  retailerLanguage?: Config['retailerLanguage'];
  defaultWeightUnitNames?: Config['defaultWeightUnitNames'];
  /** The currency symbol of the build. The format of dates depends on it. Prices have the symbol in `retailer`. */
  currencySymbol?: string;
  /** The retailer's configuration. It may not be loaded yet. */
  retailer?: Partial<RetailerSettings>;
}

export let display: Display = { language: EnLanguage, retailerCulture: 'en' };

/** Sets the object that the filters read. `Config` passes itself when it is created. Tests pass only what they need. */
export const setDisplay = (source: Display): void => void (display = source);
