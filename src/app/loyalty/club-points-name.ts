import { display } from '../frame/filters/display';
import type { Culture } from '../translations/languages';
import type { LoyaltyClubConfig } from './types';

/**
 * Returns the club's own name for its points, in the current language or else in the retailer's. Undefined or empty if
 * there is none.
 */
export function clubPointsName(club?: LoyaltyClubConfig): string | undefined {
  const names = club?.loyaltyPages?.purchaseSummary;
  const { language, retailerCulture } = display;
  return names?.[language.culture]?.cashbackLabel || names?.[retailerCulture as Culture]?.cashbackLabel;
}
