import { ORGANIZATION_TYPES } from './enums';
import type { NewLoginData, UserLoginData } from './types';

/** Only a full e-mail address; anything else that a shopper logs in with is a phone number. */
export const EMAIL =
  /^([^<>()[\]\\.,;:@"\s]+(\.[^<>()[\]\\.,;:@"\s]+)*|".+")@(\[\d{1,3}(\.\d{1,3}){3}\]|([a-z\d-]+\.)+[a-z]{2,})$/i;

/** What is kept of a login. An organisation of the simple type counts as none. */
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

/** Whether the shopper's organisation or what it allows changed: much of what the app holds is wrong then. */
export function hasOtherOrganization(before: Partial<UserLoginData>, after: Partial<UserLoginData>): boolean {
  const organization = ({ organizationBranches = [], ...login }: Partial<UserLoginData>) =>
    [login.branchKeyOrganization, login.organizationRoleId, ...organizationBranches.map(String).sort()].join();
  return organization(before) !== organization(after);
}

/** The link that logged the shopper in says the card as a text, as may what the device has kept. */
export const hasOtherCard = (before: Partial<UserLoginData>, after: Partial<UserLoginData>): boolean =>
  String(before.loyaltyClubCardId ?? '') !== String(after.loyaltyClubCardId ?? '');
