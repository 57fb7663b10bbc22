import { formatMoment } from '../frame/filters/dates';
import { name } from '../frame/filters/name';
import { display } from '../frame/filters/display';
import type { Special } from './special';

const arePricesWithoutDeposit = (): boolean => !!display.retailer?.settings?.showPriceWithoutBottleDeposit;

/** Returns the name of a special, such as "Soft drinks: 3 for $5". */
export const specialName = ({ names, description = '' }: Special): string =>
  (arePricesWithoutDeposit() && name(names, 'nameWithoutDeposit')) || name(names, 'name') || description;

/** Returns the short text of a special, such as "3 for $5". If the retailer has given it none, returns its name. */
export const specialTag = (special: Special): string =>
  (arePricesWithoutDeposit() && name(special.names, 'promotionTagWithoutDeposit')) ||
  name(special.names, 'promotionTag') ||
  specialName(special);

export const specialLimit = ({ names }: Special): string => name(names, 'limitText');

/** Returns who a special is for, such as "Club members". Empty if it is for everyone. */
export function specialAudience({ icons, loyaltyClubsIds }: Special): string {
  const texts = icons?.[loyaltyClubsIds?.[0] ?? 0];
  return texts?.[display.language.id]?.description || texts?.[2]?.description || '';
}

/** Returns the legal texts about the credit cards of the special's clubs. */
export const specialLegalTexts = ({ loyaltyClubsIds = [] }: Special): string[] =>
  loyaltyClubsIds.flatMap(id => {
    const legal = display.retailer?.loyaltyClubs?.[id]?.creditCardLegalText;
    return (legal?.isActive && legal.text?.[display.language.culture]) || [];
  });

/** Returns the last day of a special. It isn't converted to the device's time zone. */
export const specialEndDate = ({ endDate }: Pick<Special, 'endDate'>): string => formatMoment(endDate, 'date');
