export const DEBUGGING_PROVIDERS = { HOTJAR: 1 } as const;

/** The shop events that are reported to analytics. */
export const EVENTS = {
  VIEW_ITEM_LIST: 'productImpressions',
  VIEW_ITEM: 'productDetail',
  SELECT_ITEM: 'productClick',
  SEARCH: 'searchProduct',
  ADD_TO_CART: 'addToCart',
  REMOVE_FROM_CART: 'removeFromCart',
  CHECKOUT: 'checkout',
  PURCHASE: 'purchase',
  CLUB_MEMBER_USE: 'clubMembersUse',
  ADD_TO_WISH_LIST: 'addProductToWishlist',
  VIEW_LOGIN: 'loginView',
  LOGIN: 'loginSuccess',
  ERROR_LOGIN: 'loginFail',
  VIEW_SIGN_UP: 'registrationView',
  SIGN_UP: 'registrationSuccess',
  ERROR_SIGN_UP: 'registrationFail',
  VIEW_CONTACT_US: 'contactUsView',
  CONTACT_US: 'contactUsSuccess',
  ERROR_CONTACT_US: 'contactUsFail',
  VIEW_PROMOTION: 'promotionView',
  SELECT_PROMOTION: 'promotionClick',
  SELECT_CONTENT: 'selectContent',
  PAGE_VIEW: 'pageView',
} as const;
export type EventName = (typeof EVENTS)[keyof typeof EVENTS];

/**
 * An order waits at most this long for the analytics code, in milliseconds, and then as long again for the ids from
 * analytics.
 */
export const PARAMETERS_WITHIN = 500;
