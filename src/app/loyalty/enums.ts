/** Loyalty provider driver ids. */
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
export type LoyaltyPageMethod = (typeof LOYALTY_PAGE_METHODS)[keyof typeof LOYALTY_PAGE_METHODS];

/** The blocks of the configurable loyalty page. */
export const LOYALTY_PAGE_COMPONENT_TYPES = {
  BY_NAME: {
    MAIN_BANNER: 1,
    MARKETING_BANNER: 2,
    STORES_COMPONENT: 3,
    POINTS_TO_CASHBACK_CALCULATOR: 4,
    EXTERNAL_SERVICES_LIST: 5,
    POTENTIAL_PERSONAL_COUPONS: 6,
    LOYALTY_SPECIALS_CAROUSEL: 7,
    SIGN_IN_COMPONENT: 8,
    Q_AND_A_COMPONENT: 9,
    LEGAL_TEXT: 10,
    POINTS_ACCUMULATION_PROGRESS_BAR: 11,
    PERSONALIZED_COUPONS_CAROUSEL: 12,
    MEMBER_MAIN_BANNER: 13,
    ACCUMULATION_REDEMPTION: 14,
  },
  BY_VALUE: {
    1: {
      disabled: false,
      title: 'Main Banner',
      templateUrl: 'views/templates/loyalty-page-design-components/main-banner',
      isSortable: false,
      isMandatory: true,
    },
    2: {
      disabled: false,
      title: 'Marketing Banner',
      templateUrl: 'views/templates/loyalty-page-design-components/marketing-banner',
      isSortable: true,
      isMandatory: true,
    },
    3: {
      disabled: false,
      title: 'Stores component',
      templateUrl: 'views/templates/loyalty-page-design-components/stores-component',
      isSortable: true,
      isMandatory: true,
      isGeneral: true,
    },
    4: {
      disabled: false,
      title: 'Points to Cashback Calculator',
      templateUrl: 'views/templates/loyalty-page-design-components/points-to-cash-calculator',
      isSortable: true,
      isMandatory: false,
    },
    5: {
      disabled: false,
      title: 'External Services List',
      templateUrl: 'views/templates/loyalty-page-design-components/external-services-list',
      isSortable: true,
      isMandatory: false,
      isGeneral: true,
    },
    6: {
      disabled: false,
      title: 'Potential Personal Coupons - Ad image',
      templateUrl: 'views/templates/loyalty-page-design-components/potential-coupons-component',
      isSortable: true,
      isMandatory: true,
    },
    7: {
      disabled: false,
      title: 'Loyalty specials carousel',
      templateUrl: 'views/templates/loyalty-page-design-components/loyalty-specials-carousel',
      isSortable: true,
      isMandatory: true,
      isGeneral: true,
    },
    8: {
      disabled: false,
      title: 'Sign-in / Sign-up Component',
      templateUrl: 'views/templates/loyalty-page-design-components/sign-in-component',
      isSortable: false,
      isMandatory: true,
    },
    9: {
      disabled: false,
      title: 'Questions and Answers Component',
      templateUrl: 'views/templates/loyalty-page-design-components/q-and-a-component',
      isSortable: false,
      isMandatory: false,
      isGeneral: true,
    },
    10: {
      disabled: false,
      title: 'Legal Text',
      templateUrl: 'views/templates/loyalty-page-design-components/legal-text-component',
      isSortable: false,
      isMandatory: false,
      isGeneral: true,
    },
    11: {
      disabled: false,
      title: 'Points Accumulation Progress Bar',
      templateUrl: 'views/templates/loyalty-page-design-components/points-accumulation-progress-bar',
      isSortable: true,
      isMandatory: false,
    },
    12: {
      disabled: false,
      title: 'Personalized Coupons Component',
      templateUrl: 'views/templates/loyalty-page-design-components/personalized-coupons-component',
      isSortable: true,
      isMandatory: true,
    },
    13: {
      disabled: false,
      title: 'Main Banner (web only)',
      templateUrl: 'views/templates/loyalty-page-design-components/member-main-banner',
      isSortable: false,
      isMandatory: true,
    },
    14: {
      disabled: false,
      title: 'Accumulation And Redemption History',
      templateUrl: 'views/templates/loyalty-page-design-components/accumulation-redemption-history',
      isSortable: true,
      isMandatory: true,
    },
  },
} as const;

/** The event that triggers the retailer's promotion. */
export const RETAILER_PROMOTION_EVENTS = { REGISTER: 1, CHECKOUT: 2, ARRIVAL: 3 } as const;
export type RetailerPromotionEvent = (typeof RETAILER_PROMOTION_EVENTS)[keyof typeof RETAILER_PROMOTION_EVENTS];
