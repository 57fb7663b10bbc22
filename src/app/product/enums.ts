/** How a product is sold. The `soldBy` of a cart line is the name "Weight" or "Unit". */
export const PRODUCT_DISPLAY = {
  WEIGHT: { id: 1, name: 'Weight' },
  UNIT: { id: 2, name: 'Unit' },
  WEIGHT_AND_UNIT: { id: 3, name: 'Weight and Unit' },
} as const;

/** Ids of product tags that are the same for all retailers. */
export const PRODUCT_TAG_ID = { EXPRESS_DELIVERY: 1088, EBT_ELIGIBLE: 2560, EBT_CASH_ELIGIBLE: 5364 } as const;

export const PRODUCT_TAG_TYPES = {
  SIMPLE: 1,
  LANDING_PAGE: 2,
  EXPRESS_DELIVERY: 3,
  DELIVERY_WITHIN_DAYS: 4,
  EBT_ELIGIBLE: 5,
  EBT_CASH_ELIGIBLE: 6,
} as const;
export type ProductTagType = (typeof PRODUCT_TAG_TYPES)[keyof typeof PRODUCT_TAG_TYPES];

/** How a product tag says on which days the product is sold. */
export const TAG_DATE_CONFIGURATION_TYPE = { WEEK_DAYS: 1, DATE_RAGE: 2 } as const;

export const CATEGORIES_TYPES = { INHERIT: 1, REGULAR: 2, MENU: 3, LARGE_ITEMS: 4 } as const;
export type CategoriesType = (typeof CATEGORIES_TYPES)[keyof typeof CATEGORIES_TYPES];

export const PROMOTION_TYPES = {
  BUY_X_GET_Y_IN_PROMOTION: 1,
  BUY_X_IN_Y_PROMOTION: 2,
  TOTAL_GET_Y_IN_PROMOTION: 3,
  BUY_X_GET_Y_DISCOUNT_PROMOTION: 4,
  BUY_X_GET_Y_FIXED_DISCOUNT_PROMOTION: 5,
  DISCOUNT_TOTAL_PROMOTION: 6,
  BUY_X_GET_FIXED_DISCOUNT_PROMOTION: 7,
  BUY_X_GET_DISCOUNT_PROMOTION: 8,
  FIXED_DISCOUNT_TOTAL_PROMOTION: 9,
  TOTAL_GET_Y_DISCOUNT_PROMOTION: 10,
} as const;

export const SEARCH_SORT_BOOST_TYPES = {
  A_B: 1,
  BRAND: 2,
  SUB_SUB_CATEGORY: 3,
  SUPPLIER: 4,
  POS_SOLD_QUANTITY: 5,
  PRICE: 6,
  HAS_SPECIAL: 7,
  USER_LAST_PURCHASED_PRODUCTS: 8,
  PRODUCT_TAGS: 9,
} as const;
export type SearchSortBoostType = (typeof SEARCH_SORT_BOOST_TYPES)[keyof typeof SEARCH_SORT_BOOST_TYPES];

/** Names of kashrut tags, by id. No screen uses them yet. */
export const SUPERVISION_TAGS: Readonly<Record<number, string>> = {
  1: 'Chametz',
  2: 'PassoverKosher',
  3: 'PassoverKosherTemporarily',
  4: 'PassoverKitniyotKosher',
  5: 'PassoverKitniyotKosherTemporarily',
  6: 'Meat',
  7: 'Milky',
  8: 'Pareve',
  9: 'IsraelMilk',
  10: 'IsraelCooking',
  11: 'SabbathObservingFactory',
  12: 'NoShviitConcern',
  13: 'NoOrlaConcern',
  14: 'NoTevelConcern',
  15: 'NoOvernightConcern',
  16: 'NoGeniza',
};

export const IMAGE_TYPES = { IMAGE: 1, IMAGE360: 2 } as const;

export const IMAGE_ZOOM_MODES = { NONE: 1, MAGNIFYING_GLASS: 2, ZOOM_CONTROLS: 3 } as const;
export type ImageZoomMode = (typeof IMAGE_ZOOM_MODES)[keyof typeof IMAGE_ZOOM_MODES];

/** The factors by which the zoom buttons enlarge a picture, one for each step. */
export const ZOOM_CONTROLS_ZOOM_OPTIONS: readonly number[] = [1, 3, 6, 9];

/** The unit in which a special says how much the shopper has to buy. */
export const PURCHASE_TYPES = { UNITS: 1, AMOUNT: 2, MEASURE: 3 } as const;

/** If only such a small part of a unit is missing for a coupon, the app doesn't show the number. */
export const COUPON_MEANINGLESS_REMAINING_VALUES: readonly number[] = [0.1, 0.01, 0.001];

export const QV_HOME_PAGE_COMPONENT_TYPES = {
  SPECIALS_CAROUSEL: 1,
  PRODUCTS_CAROUSEL: 2,
  LARGE_PRODUCTS_CAROUSEL: 3,
  POSTERS: 4,
  LINKS: 5,
  LINKS_CAROUSEL: 6,
  MOBILE_CAROUSEL: 7,
} as const;

export const HOME_PAGE_CAROUSEL_DISPLAY_TYPES = { PROMOTIONS: 1, PRODUCTS: 2 } as const;
export type HomePageCarouselDisplayType =
  (typeof HOME_PAGE_CAROUSEL_DISPLAY_TYPES)[keyof typeof HOME_PAGE_CAROUSEL_DISPLAY_TYPES];

export const BANNER_HEIGHT = { LARGE: 375, MEDIUM: 275, SMALL: 195 } as const;

/** The kinds of advertisements. No screen uses them yet. */
export const ADVERTISEMENT_AD_TYPE = {
  BANNER: 1,
  VIDEO: 2,
  RECIPE: 3,
  PLASMA: 4,
  LANDING_PAGES: 5,
  CHECKOUT_SUGGESTIONS: 6,
} as const;

export const ADVERTISEMENT_GROUP_TYPE = { BANNERS: 1, PRODUCTS: 2, FILLERS: 3, PLASMA: 4 } as const;

export const ADVERTISEMENT_CONVERSION_TYPE = { CHARGE: 2, ADD_TO_CART: 800 } as const;

/** The places in the app with links to the retailer's own pages. */
export const WEB_PAGE_LOCATIONS = { HEADER: 1, FOOTER: 2 } as const;
