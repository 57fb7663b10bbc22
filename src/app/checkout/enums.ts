export const SUBSTITUTE_PREFERENCES = { ALLOW: 1, CALL_ME: 2, DO_NOT_ALLOW: 3, SEND_SMS: 4, WHATSAPP: 5 } as const;
export type SubstitutePreference = (typeof SUBSTITUTE_PREFERENCES)[keyof typeof SUBSTITUTE_PREFERENCES];

export const RECEIPT_TYPE_ID = { DIGITAL: 1, BOTH: 2, PHYSICAL: 3 } as const;
export type ReceiptTypeId = (typeof RECEIPT_TYPE_ID)[keyof typeof RECEIPT_TYPE_ID];

/** Which kind of receipt the checkout preselects for shoppers who have ordered before. */
export const DEFAULT_AFTER_FIRST_ORDER = { DEFAULT: 1, CUSTOMER_LAST_CHOICE: 2 } as const;

export const LAST_MINUTE_RECOMMENDATIONS = {
  SECTIONS_TYPES: { OFFERS: 1, TIP_DONATION: 2, COUPONS: 3, PRODUCTS_USUALLY: 4, PRODUCTS_COMPLEMENTARY: 5 },
  ITEMS_TYPES: { SPECIALS: 1, PRODUCTS: 2 },
} as const;
