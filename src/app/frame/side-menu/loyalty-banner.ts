import type { UserSettings } from '../../account/types';
import type { Culture } from '../../translations/languages';
import type { RetailerSettings } from '../config/types';

type ByCulture = Partial<Record<Culture, string>>;

/** How a loyalty club greets its members in the side menu. */
export interface LoyaltyMenu {
  isActive?: boolean;
  backgroundColor?: string;
  textColor?: string;
  icon?: string;
  personalMessageText?: ByCulture;
  pointsAccumulationText?: { textZeroPoints?: ByCulture; textAccumulatedPoints?: ByCulture };
}

interface ClubConfig {
  pointsToCashback?: boolean;
  loyaltyPages?: { menu?: LoyaltyMenu };
}

/** The shopper's membership whose points are worth money, and its club's greeting. */
export function cashbackClub({ loyaltyClubs = [] }: UserSettings, retailer: RetailerSettings | undefined) {
  const { loyaltyClubDriver: driver, loyaltyClubDrivers = [] } = retailer ?? {};
  const configs = driver?.clientConfig?.loyaltyClubs as Record<number, ClubConfig> | undefined;
  const membership = loyaltyClubs.find(
    ({ loyaltyClubDriverId, loyaltyClubId }) =>
      loyaltyClubDriverId === driver?.loyaltyClubDriverId &&
      driver?.loyaltyClubIds?.includes(loyaltyClubId) &&
      configs?.[loyaltyClubId]?.pointsToCashback === true,
  );
  if (!membership) return undefined;
  const own = loyaltyClubDrivers.find(each => each.loyaltyClubDriverId === membership.loyaltyClubDriverId);
  const clubs = own?.clientConfig?.loyaltyClubs as Record<number, ClubConfig> | undefined;
  return { membership, menu: clubs?.[membership.loyaltyClubId]?.loyaltyPages?.menu };
}
