export const SUBSTITUTE_PREFERENCES = { ALLOW: 1, CALL_ME: 2, DO_NOT_ALLOW: 3, SEND_SMS: 4, WHATSAPP: 5 } as const;
export type SubstitutePreference = (typeof SUBSTITUTE_PREFERENCES)[keyof typeof SUBSTITUTE_PREFERENCES];

export const RECEIPT_TYPE_ID = { DIGITAL: 1, BOTH: 2, PHYSICAL: 3 } as const;
export type ReceiptTypeId = (typeof RECEIPT_TYPE_ID)[keyof typeof RECEIPT_TYPE_ID];

/** Which receipt option checkout preselects after the first order. */
export const DEFAULT_AFTER_FIRST_ORDER = { DEFAULT: 1, CUSTOMER_LAST_CHOICE: 2 } as const;

export const CHECKOUT_METHODS = {
  VALUES: { DELIVERY: 'delivery', PICKUP: 'pickup', PICK_AND_GO: 'pickAndGo' },
  /** By delivery type. */
  BY_DELIVERY_TYPE: { 1: 'delivery', 2: 'pickup', 3: 'pickAndGo', 4: 'delivery', 5: 'delivery' },
} as const;
export type CheckoutMethod = 'delivery' | 'pickup' | 'pickAndGo';

export const CREDIT_CARD_MODES = { ONE_TIME: 'ONE_TIME', REMEMBER_CARDS: 'TOKEN' } as const;

export const CREDIT_CARD_3DS_MODES = { ON_ADD_CARD: 1, ON_PAYMENT: 2, ON_UPDATE: 3 } as const;

export const CREDIT_CARD_TYPES = { REGULAR: 0, TOURIST_CARD: 1, DIRECT: 3, GIFT_CARD: 4 } as const;

/** Card gateways. */
export const CREDIT_CARD_PROVIDERS = {
  MERCURY: 'Mercury',
  PELE_CARD: 'PeleCard',
  FIRST_DATA: 'FirstData',
  FIDELITY: 'Fidelity',
  AUTHORIZE_DOT_NET: 'AuthorizeDotNet',
  CREDIT_GUARD: 'CreditGuard',
  CREDIT_GUARD_3DS: 'CreditGuard3DS',
  CREDIT_GUARD_3DS_V2: 'CreditGuard3DSV2',
  STRIPE: 'Stripe',
  COMAX: 'Comax',
} as const;

export const LAST_MINUTE_RECOMMENDATIONS = {
  SECTIONS_TYPES: { OFFERS: 1, TIP_DONATION: 2, COUPONS: 3, PRODUCTS_USUALLY: 4, PRODUCTS_COMPLEMENTARY: 5 },
  ITEMS_TYPES: { SPECIALS: 1, PRODUCTS: 2 },
} as const;
