export const CART_LINE_TYPES = {
  PRODUCT: 1,
  DELIVERY: 2,
  COUPON: 3,
  REGISTER_LOYALTY: 4,
  SERVICE_FEE: 5,
  MARKETING: 6,
} as const;
export type CartLineType = (typeof CART_LINE_TYPES)[keyof typeof CART_LINE_TYPES];

/**
 * Which date decides whether a special is valid for an order: that of the delivery (`COLLECTION_TIME`) or that of the
 * checkout (both others). These are the values of the retailer's setting `specialsCalculationTime`.
 */
export const CHARGE_SPECIALS_CALCULATION_TIME = { COLLECTION_TIME: null, CHECKOUT_POS: '2', CHECKOUT_QV: '3' } as const;

/** Where added cart lines came from. */
export const SOURCES = {
  ORDER: 'order',
  ORDER_HISTORY: 'orderHistory',
  ORDERS: 'orders',
  CHECKOUT_SUMMARY: 'checkoutSummary',
  RECIPE: 'recipe',
  SHOP_LIST: 'shopList',
  SMART_LIST: 'smartList',
} as const;

export const PROMOTION_ID = { COLLEAGUE: 'colleague' } as const;
