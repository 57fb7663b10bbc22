import type { UserLoyaltyClub } from '../../account/types';
import type { LoyaltyDriver } from '../types';

export const LOYALTY_MODES = { LOOKUP: 1, REGISTER: 2 } as const;
export type LoyaltyMode = (typeof LOYALTY_MODES)[keyof typeof LOYALTY_MODES];

/** The status of a member who still has to identify with the card. */
const TO_IDENTIFY = 1;

export type Membership = UserLoyaltyClub & { isExpired: boolean };

/** What decides how the form of a chosen club looks. */
export interface ClubSituation {
  driver: LoyaltyDriver;
  membership?: Membership;
  mode: LoyaltyMode;
  joinClubActive?: boolean;
  connectClubActive?: boolean;
  isIdentificationFormShown?: boolean;
}

export interface ClubView {
  /** There is something to do: without it, the shopper is a member in good standing. */
  entry: boolean;
  /** The membership has run out, and the shop sells another year of it. */
  renewal: boolean;
  modeSwitch: boolean;
  /** A picture that invites to identify with the card; its fields come after a tap. */
  banner: boolean;
  /** The form finds who is a member already, and makes nobody one. */
  looksUp: boolean;
  lookupFields: boolean;
  registration: boolean;
  /** Without them, the provider's own page asks. */
  registrationFields: boolean;
  submit: boolean;
  captcha: boolean;
  /** The button says that it joins, not that it connects. */
  joins: boolean;
}

/** What the form of a chosen club shows. */
export function clubView(situation: ClubSituation): ClubView {
  const { driver, membership, mode, joinClubActive, connectClubActive, isIdentificationFormShown } = situation;
  const { isLookupOnly, isRegisterOnly, clientConfig } = driver;
  const status = membership?.loyaltyVerificationStatus;
  const mayIdentify = status === TO_IDENTIFY;
  const entry = !membership?.loyaltyCardId || membership.isExpired;
  const renewal = !!membership?.isExpired && !isIdentificationFormShown && isRenewable(driver);
  // Whoever was a member once begins like a newcomer.
  const isNew = !renewal && !mayIdentify && (status == null || entry);
  const hasBanner = !!clientConfig?.banners?.mobileConnectToCardMembership;
  const hasNoSwitch = !joinClubActive && !connectClubActive;
  const registers = mode === LOYALTY_MODES.REGISTER;

  const onlyConnects = !!isLookupOnly || (!!connectClubActive && !joinClubActive);
  const looksUp = mayIdentify || (!isRegisterOnly && (onlyConnects || !registers));
  const isOpen = isNew || (!renewal && mayIdentify && (!!isIdentificationFormShown || !hasBanner));
  const registration = !looksUp && isNew;
  return {
    entry,
    renewal,
    modeSwitch: !isLookupOnly && !isRegisterOnly && isNew && hasNoSwitch,
    banner: !renewal && mayIdentify && hasBanner && !isIdentificationFormShown,
    looksUp,
    lookupFields: looksUp && isOpen,
    registration,
    registrationFields: registration && !clientConfig?.url?.registrationUrl,
    submit: isOpen,
    captcha: !!connectClubActive || mayIdentify || (!registers && hasNoSwitch),
    joins: !looksUp && (!!joinClubActive || hasNoSwitch),
  };
}

/** The shop sells another year of the membership. */
const isRenewable = ({ clientConfig }: LoyaltyDriver): boolean =>
  !!clientConfig?.isRenewActive && !!clientConfig.product?.renewRetailerProductId;
