import type { UserLoyaltyClub } from '../../account/types';
import type { LoyaltyDriver } from '../types';

export const LOYALTY_MODES = { LOOKUP: 1, REGISTER: 2 } as const;
export type LoyaltyMode = (typeof LOYALTY_MODES)[keyof typeof LOYALTY_MODES];

/** The `loyaltyVerificationStatus` of a member who still has to identify themselves with their card. */
const TO_IDENTIFY = 1;

export type Membership = UserLoyaltyClub & { isExpired: boolean };

/** The data that determines what a club's form shows. */
export interface ClubSituation {
  driver: LoyaltyDriver;
  membership?: Membership;
  mode: LoyaltyMode;
  joinClubActive?: boolean;
  connectClubActive?: boolean;
  isIdentificationFormShown?: boolean;
}

export interface ClubView {
  /** Whether the shopper has no valid card, and so needs the form. */
  entry: boolean;
  /** Whether the form offers to renew the shopper's expired membership. */
  renewal: boolean;
  modeSwitch: boolean;
  /**
   * Whether a picture asks the member to identify themselves with their card. A tap on it shows the fields for that,
   * unless the picture contains links.
   */
  banner: boolean;
  /** Whether the form searches for an existing membership. Otherwise, it registers a new member. */
  looksUp: boolean;
  lookupFields: boolean;
  registration: boolean;
  /** Whether the form has fields for a new member's data. Some providers ask for this data on a page of their own. */
  registrationFields: boolean;
  submit: boolean;
  captcha: boolean;
  /** Whether the button's usual label is "Join" instead of "Connect". */
  joins: boolean;
}

/** Returns what a club's form shows. */
export function clubView(situation: ClubSituation): ClubView {
  const { driver, membership, mode, joinClubActive, connectClubActive, isIdentificationFormShown } = situation;
  const { isLookupOnly, isRegisterOnly, clientConfig } = driver;
  const status = membership?.loyaltyVerificationStatus;
  const mayIdentify = status === TO_IDENTIFY;
  const entry = !membership?.loyaltyCardId || membership.isExpired;
  const renewal = !!membership?.isExpired && !isIdentificationFormShown && isRenewable(driver);
  // A shopper whose expired membership can't be renewed sees the same form as a new member.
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

/** Whether the shop sells renewals of the membership. */
const isRenewable = ({ clientConfig }: LoyaltyDriver): boolean =>
  !!clientConfig?.isRenewActive && !!clientConfig.product?.renewRetailerProductId;
