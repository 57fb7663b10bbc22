import type { EventName } from '../enums';

/** An event in the form in which it is sent to analytics. */
export interface AnalyticsEvent {
  event: string;
  ecommerce?: Record<string, unknown>;
  [field: string]: unknown;
}

/** A product in an analytics event. The event's value in money is calculated from its price, discount and quantity. */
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
  /**
   * The name of the list to which analytics assigns the product. It is only set if the back end has sent it with the
   * product's data.
   */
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
  /** By how much the product's quantity in the cart has just changed. For a weighed product, this is 1. */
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
  /**
   * Whether the cart has been synchronised with the back end. Earlier changes of the cart aren't reported, because they
   * may only restore products that were already in it.
   */
  cartUpdateComplete: boolean;
  /** The events that the back end itself reports to analytics. */
  serverEvents: { purchase: boolean };
}

/** A shop event, prepared for the `EventBuilder` that builds the analytics event. */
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
  /** Already converted by the `EventBuilder`, like `products` and `promotion`. */
  wishListItem?: unknown;
  products?: Item[];
  promotion?: object;
  values?: { itemValue?: number; cartItemValue?: number; checkoutValue?: number };
}

/** Data about the shopper, the branch and the currency. `enrichEvents` adds it to the analytics events. */
export interface Enrichment {
  userEmail?: string;
  userId?: string;
  purchaseCounter?: number;
  foreignId?: string;
  currencyCode?: string;
  isFirst?: 'true' | 'false';
  branchId?: string;
  /** Whether some of this data couldn't be read. */
  withError?: boolean;
}

/**
 * The result of building an event. Undefined means that the event can't be built, for example because data is missing.
 * `skip` means that this format intentionally leaves the event out.
 */
export type Built = AnalyticsEvent | AnalyticsEvent[] | { skip: true } | undefined;

/** Builds analytics events in one format. */
export interface EventBuilder extends Record<EventName, (prepared: PreparedEvent) => Built> {
  /** Fields that are reset before each event, because the tag manager would otherwise reuse their previous values. */
  CUSTOM_PARAMS: string[];
  prepareProduct(event: EventName, product: EventProduct): Item | undefined;
  preparePromotion(promotion: EventPromotion): object | undefined;
  prepareWishListItem(item: WishListItem): unknown;
  enrichEvents(events: AnalyticsEvent[], enrichment: Enrichment): void;
}
