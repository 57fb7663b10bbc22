import { ORGANIZATION_TYPES } from './enums';
import type { NewLoginData, UserLoginData } from './types';

/** Matches a complete e-mail address. In a login with a one-time code, anything else counts as a phone number. */
export const EMAIL =
  /^([^<>()[\]\\.,;:@"\s]+(\.[^<>()[\]\\.,;:@"\s]+)*|".+")@(\[\d{1,3}(\.\d{1,3}){3}\]|([a-z\d-]+\.)+[a-z]{2,})$/i;

/** Returns the part of a login that is stored. Organisations of the type SIMPLE are left out. */
export function toLoginData(data: NewLoginData): Partial<UserLoginData> {
  const { uid, email = '', token, organizationId, organizationTypeId, organizationRoleId, loyaltyClubCardId } = data;
  return {
    uid,
    email,
    token,
    ...(organizationId &&
      organizationTypeId !== ORGANIZATION_TYPES.SIMPLE && {
        branchKeyOrganization: organizationId,
        organizationRoleId,
        organizationTypeId,
        organizationBranches: data.organizationBranches?.map(({ id }) => id),
      }),
    ...(loyaltyClubCardId && { loyaltyClubCardId }),
  };
}

/**
 * Whether the shopper's organisation, role or branches have changed. If so, much of the loaded data is no longer valid.
 */
export function hasOtherOrganization(before: Partial<UserLoginData>, after: Partial<UserLoginData>): boolean {
  const organization = ({ organizationBranches = [], ...login }: Partial<UserLoginData>) =>
    [login.branchKeyOrganization, login.organizationRoleId, ...organizationBranches.map(String).sort()].join();
  return organization(before) !== organization(after);
}

/**
 * Whether the shopper has another loyalty card than before. The numbers are compared as texts, because links and stored
 * logins may contain them as texts.
 */
export const hasOtherCard = (before: Partial<UserLoginData>, after: Partial<UserLoginData>): boolean =>
  String(before.loyaltyClubCardId ?? '') !== String(after.loyaltyClubCardId ?? '');
