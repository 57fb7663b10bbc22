type Trait = 'isSortable' | 'isMandatory' | 'isGeneral';

/**
 * Creates a type of component. A mandatory one is usually shown even if the retailer hasn't switched it on. A general
 * one usually shows members the same content as non-members.
 */
const componentType = (title: string, view: string, ...traits: Trait[]) => ({
  title,
  templateUrl: `views/templates/loyalty-page-design-components/${view}`,
  disabled: false,
  isSortable: traits.includes('isSortable'),
  isMandatory: traits.includes('isMandatory'),
  isGeneral: traits.includes('isGeneral'),
});

/** The types of components on a club's premium page. */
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
    1: componentType('Main Banner', 'main-banner', 'isMandatory'),
    2: componentType('Marketing Banner', 'marketing-banner', 'isSortable', 'isMandatory'),
    3: componentType('Stores component', 'stores-component', 'isSortable', 'isMandatory', 'isGeneral'),
    4: componentType('Points to Cashback Calculator', 'points-to-cash-calculator', 'isSortable'),
    5: componentType('External Services List', 'external-services-list', 'isSortable', 'isGeneral'),
    6: componentType(
      'Potential Personal Coupons - Ad image',
      'potential-coupons-component',
      'isSortable',
      'isMandatory',
    ),
    7: componentType(
      'Loyalty specials carousel',
      'loyalty-specials-carousel',
      'isSortable',
      'isMandatory',
      'isGeneral',
    ),
    8: componentType('Sign-in / Sign-up Component', 'sign-in-component', 'isMandatory'),
    9: componentType('Questions and Answers Component', 'q-and-a-component', 'isGeneral'),
    10: componentType('Legal Text', 'legal-text-component', 'isGeneral'),
    11: componentType('Points Accumulation Progress Bar', 'points-accumulation-progress-bar', 'isSortable'),
    12: componentType('Personalized Coupons Component', 'personalized-coupons-component', 'isSortable', 'isMandatory'),
    13: componentType('Main Banner (web only)', 'member-main-banner', 'isMandatory'),
    14: componentType(
      'Accumulation And Redemption History',
      'accumulation-redemption-history',
      'isSortable',
      'isMandatory',
    ),
  } as Record<number, ReturnType<typeof componentType> | undefined>,
} as const;
