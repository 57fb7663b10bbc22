import type { EventName } from '../enums';

/** One event as analytics takes it. */
export interface AnalyticsEvent {
  event: string;
  ecommerce?: Record<string, unknown>;
  [field: string]: unknown;
}

/** A product of an event, with the numbers that its value is made of. */
export interface Item {
  price: number;
  discount?: number;
  quantity?: number;
  [field: string]: unknown;
}

export interface EventProduct {
  id?: string;
  productName?: string;
  brandName?: string;
  category?: string;
  currentProductPosition?: number;
  coupon?: string;
  affiliation?: string;
  /** The list that the shopper added it from. */
  addedFrom?: string;
  isWeighable: boolean;
  unitResolution?: number;
  weight?: number;
  itemWeight?: number;
  price?: number;
  pricePerCartQuantity?: number;
  currentDiscount?: number;
  currentDiscountPrecent?: number;
  currentDiscountPerCartQuantity?: number;
  quantity?: number;
  /** By how much its line in the cart has just changed. */
  cartQuantity?: number;
}

export interface EventPromotion {
  id?: string;
  creativeName?: string;
  creativeUrl?: string;
  type?: string;
}

export interface WishListItem {
  name?: string;
  price?: number;
}

export interface PreparedData {
  event: EventName;
  location?: string;
  searchTerm?: string;
  resultsCount?: number;
  quantity?: number;
  step?: number;
  option?: string;
  clubMemberAmount?: number;
  email?: string;
  error?: string;
  type?: string;
  category?: string;
  action?: string;
  label?: string;
  productsStartingPosition: number;
  /** The cart that the shopper came with is there. */
  cartUpdateComplete: boolean;
  /** What the back end reports itself. */
  serverEvents: { purchase: boolean };
}

/** A shop event, checked and in one form, from which every format is made. */
export interface PreparedEvent {
  data: PreparedData;
  purchase?: {
    id?: string;
    revenue?: number;
    shippingTier?: string;
    tax?: number;
    shipping?: number;
    coupon?: string;
    paymentType?: string;
  };
  /** In the format's own form, as what follows. */
  wishListItem?: unknown;
  products?: Item[];
  promotion?: object;
  values?: { itemValue?: number; cartItemValue?: number; checkoutValue?: number };
}

/** Who the shopper is and where. */
export interface Enrichment {
  userEmail?: string;
  userId?: string;
  purchaseCounter?: number;
  foreignId?: string;
  currencyCode?: string;
  isFirst?: 'true' | 'false';
  branchId?: string;
  /** Some of it couldn't be found out. */
  withError?: boolean;
}

/** Nothing: the event lacks what it is about. `skip`: the format has no such event. */
export type Built = AnalyticsEvent | AnalyticsEvent[] | { skip: true } | undefined;

/** A format of analytics events. */
export interface EventBuilder extends Record<EventName, (prepared: PreparedEvent) => Built> {
  /** Fields that an event would take over from the one before. */
  CUSTOM_PARAMS: string[];
  prepareProduct(event: EventName, product: EventProduct): Item | undefined;
  preparePromotion(promotion: EventPromotion): object | undefined;
  prepareWishListItem(item: WishListItem): unknown;
  enrichEvents(events: AnalyticsEvent[], enrichment: Enrichment): void;
}
