/** The types of loyalty clubs' providers, which are also called "drivers". */
export const LOYALTY_CLUB_DRIVERS = {
  COMPANY: 1,
  RETALIX: 2,
  LOCAL_LOYALTY: 3,
  CLUB_365: 4,
  RETALIX_V2: 6,
  MAX: 7,
  COMAX: 8,
  SIMPLETEXT: 9,
  LOOPBACK: 10,
  ISRACARD: 11,
  BIRDZI: 12,
  ULDCOLLEAGUE: 13,
  ULDCOOP: 14,
  CHIPPER: 15,
  KELVORA_LOYALTY: 16,
  NCR_MULTIPASS_CASHBACK: 17,
  ACCUMULATED_POINTS: 18,
} as const;
export type LoyaltyClubDriver = (typeof LOYALTY_CLUB_DRIVERS)[keyof typeof LOYALTY_CLUB_DRIVERS];

export const USER_LOYALTY_TYPES = {
  ELIGIBLE_TO_REDEEM: 1,
  NOT_ELIGIBLE_TO_REDEEM: 2,
  NON_REGISTERED: 3,
  HAS_ZERO_POINT: 4,
} as const;
export type UserLoyaltyType = (typeof USER_LOYALTY_TYPES)[keyof typeof USER_LOYALTY_TYPES];

export const LOYALTY_PAGE_METHODS = { NON_LOYALTY_MEMBER: 0 } as const;
