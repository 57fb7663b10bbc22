import type { UserSettings } from '../../account/types';
import type { RetailerSettings } from '../../frame/config/types';

/**
 * Returns the shopper's membership in a club whose points are worth money, and what the side menu shows to the club's
 * members. Returns undefined if the shopper isn't in such a club.
 */
export function cashbackClub({ loyaltyClubs = [] }: UserSettings, retailer: RetailerSettings | undefined) {
  const { loyaltyClubDriver: driver, loyaltyClubDrivers = [] } = retailer ?? {};
  const membership = loyaltyClubs.find(
    ({ loyaltyClubDriverId, loyaltyClubId }) =>
      loyaltyClubDriverId === driver?.loyaltyClubDriverId &&
      driver?.loyaltyClubIds?.includes(loyaltyClubId) &&
      driver.clientConfig?.loyaltyClubs?.[loyaltyClubId]?.pointsToCashback === true,
  );
  if (!membership) return undefined;
  const own = loyaltyClubDrivers.find(each => each.loyaltyClubDriverId === membership.loyaltyClubDriverId);
  const club = own?.clientConfig?.loyaltyClubs?.[membership.loyaltyClubId];
  return { membership, menu: club?.loyaltyPages?.menu };
}
