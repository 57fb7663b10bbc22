import { written } from '../frame/filters/dates';
import { name } from '../frame/filters/name';
import { display } from '../frame/filters/display';
import type { Special } from './special';

const isWithoutDeposit = (): boolean => !!display.retailer?.settings?.showPriceWithoutBottleDeposit;

/** What a special is called, such as "Soft drinks: 3 for $5". */
export const specialName = ({ names, description = '' }: Special): string =>
  (isWithoutDeposit() && name(names, 'nameWithoutDeposit')) || name(names, 'name') || description;

/** What it gives, in short, such as "3 for $5". */
export const specialTag = ({ names }: Special): string =>
  (isWithoutDeposit() && name(names, 'promotionTagWithoutDeposit')) || name(names, 'promotionTag');

export const specialLimit = ({ names }: Special): string => names?.[display.language.id]?.limitText ?? '';

/** For whom it is, such as "Club members"; nothing when for everyone. */
export function specialAudience({ icons, loyaltyClubsIds }: Special): string {
  const texts = icons?.[loyaltyClubsIds?.[0] ?? 0];
  return texts?.[display.language.id]?.description || texts?.[2]?.description || '';
}

/** What the credit companies behind its clubs want to be said. */
export const specialLegalTexts = ({ loyaltyClubsIds = [] }: Special): string[] =>
  loyaltyClubsIds.flatMap(id => {
    const legal = display.retailer?.loyaltyClubs?.[id]?.creditCardLegalText;
    return (legal?.isActive && legal.text?.[display.language.culture]) || [];
  });

/** The day on which it ends, as the retailer stores it. */
export const specialEnd = ({ endDate }: Pick<Special, 'endDate'>): string => written(endDate, 'date');
