import type { ApiOptions } from '../frame/api/types';
import type { CartLineType } from './enums';
import type { PerLanguage, Product, ProductPropertyValue, SoldBy } from '../product/product';

/**
 * The variants of every amount. "ForView" is the one that the shopper sees. The "Potential" ones are for the date in
 * `Cart.timeTravel`, such as that of the delivery. They never include the retailer's surcharge (`markupPercentage`).
 */
export type AmountForm =
  'WithTax' | 'WithoutTax' | 'ForView' | 'WithTaxPotential' | 'WithoutTaxPotential' | 'ForViewPotential';

/** The six variants of one amount: `priceWithTax`, `priceWithoutTax` ... */
export type Amounts<Name extends string> = Record<`${Name}${AmountForm}`, number>;

/** A promotion granted on a line. */
export interface Gift {
  promotion: { id?: number; localId?: string; loyalty?: (number | string)[]; endDate?: string };
  discount: number;
  /** If false, the discount doesn't reduce the tax. */
  isTaxable?: boolean;
  isGlobal?: boolean;
  Description?: string;
}

/** The sums of the discounts that promotions grant on a line, as the back end sends them. */
export interface GiftAmounts {
  totalGifts: number;
  totalClubsGifts: number;
  totalGiftsPotential: number;
  totalClubsGiftsPotential: number;
  /** The discount that the shopper would get as a club member. */
  totalSimulateClubsGifts?: number;
  totalSimulateClubsGiftsPotential?: number;
}

/** The six variants of an amount (see `AmountForm`), and the retailer's markup on it. */
type WithMarkup<Name extends string> = Amounts<Name> & Record<`${Name}${'Markup' | 'MarkupPotential'}`, number>;

/** The prices that `priceLine` sets on a line. */
export interface LinePrices
  extends
    WithMarkup<'totalPrice'>,
    WithMarkup<'totalGifts'>,
    WithMarkup<'totalClubsGifts'>,
    WithMarkup<'totalSimulateClubsGifts'>,
    Amounts<'finalPrice'> {}

/** A line of the cart. Lists, dialogs and events share the same object. */
export interface CartLine extends GiftAmounts, LinePrices {
  /** The line's key (see `lineKey`). */
  id: string;
  product: Product;
  type: CartLineType;
  /** The number of units or cases, or the weight in the default weight unit. 0 while the line is marked as removed. */
  quantity: number;
  /** The quantity before the change that the shopper is making, so that analytics can report the difference. */
  oldQuantity: number;
  /**
   * The quantity that the back end has refused, and the reason. The line itself returns to the quantity in the back
   * end.
   */
  refused?: { quantity: number; reason: string };
  /** The number of the line, in the order in which lines were added. */
  sort: number;
  /** Whether `quantity` counts cases of the product. */
  isCase?: boolean;
  /** Whether the line is a free text that the shopper has entered, not a product of the catalogue. */
  isPseudo?: boolean;
  /** Whether the line is marked as removed. It is still shown, and sent with quantity 0. */
  removed?: boolean;
  /** Whether the shopper buys by unit or by weight, if the product is sold both ways. */
  soldBy?: SoldBy | null;
  comments?: string;
  /** Comments of the order line from which this line was copied, in Base64. */
  adminComments?: string;
  metaData?: unknown;
  adConversionUrl?: string;
  productPropertyValue?: ProductPropertyValue | null;
  productPropertyValueId?: number;
  /**
   * Set on a delivery fee that `Fees` has added in the checkout, or for the new slot of an order being edited. Not set
   * on the fee that a cart gets with its first product.
   */
  deliveryProduct?: boolean;
  /** The area for which a delivery fee is charged. */
  areaId?: number;
  deliveryTypeId?: number;
  /** "true" if the coupon itself is free of charge. */
  isCouponPriceZero?: string;
  source?: string;

  gifts: Gift[];
  finalPriceWithTaxForEbtEligibility?: number;
  /**
   * The prices as `priceLine` has calculated them. `updateLinesAndCalculateTotals` starts from these, because it
   * changes the prices on the line itself.
   */
  priced: Pick<LinePrices, 'finalPriceWithTax' | 'finalPriceWithoutTax' | 'totalPriceMarkup'>;
  productTagTypes?: Record<number, true>;

  // The following fields mostly come from the back end.
  /**
   * The comments and the product property in the back end. If the line has different ones, the shopper has changed them
   * on this device.
   */
  wishesThere?: Pick<CartLine, 'comments' | 'productPropertyValueId'>;
  sellDates?: unknown;
  isHideFromCart?: boolean;
  isProductOutOfStock?: boolean;
  isCouponActive?: boolean;
  isAutoAddToCart?: boolean;

  // The following fields are mostly for showing the line.
  isNeedToShowOutOfStockLabel?: boolean;
  mainCategoryNames?: PerLanguage<string>;
  $key?: string;
  overQuantityInfo?: { maxQuantity: number };
}

/** A line to add to the cart. If the cart has no such line yet, this object itself becomes the cart's line. */
export type NewLine = Partial<CartLine> & Pick<CartLine, 'product'>;

/**
 * The types of product tags that all product lines have in common. Each type's id is both the key and the value. If the
 * cart has any product lines, `none` is set as well, so that products without a common type can be told from an empty
 * cart.
 */
export interface TagTypes {
  [typeId: number]: number;
  none?: true;
}

export interface Totals
  extends
    Amounts<'price'>,
    Amounts<'gifts'>,
    Amounts<'clubsGifts'>,
    Amounts<'simulateClubsGifts'>,
    Amounts<'finalPrice'>,
    Partial<Amounts<'colleague'>> {
  /** The number of lines whose quantity isn't 0. Coupons don't count, and fees count only in their own totals. */
  lines: number;
  /** Like `lines`, but also counts lines that are marked as removed. */
  actualLines: number;
  coupons: number;
  priceWithoutPromotionProductsForView: number;
  /** The discounts of each loyalty club. */
  loyaltyClubs?: Record<number | string, Amounts<'clubGifts'>>;
  multiPassGift: number;
  tax: number;
  markup: number;
}

/**
 * The cart's totals. Every calculation creates a new object. The amount to charge is the sum of `finalPriceWithTax`
 * here, in `serviceFee` and in `deliveryCost` (see `orderTotal`).
 */
export interface CartTotals extends Totals {
  deliveryCost: Totals;
  serviceFee: Totals;
  calculating: boolean;
  /** Undefined until the totals are calculated for the first time. */
  crossProductTagTypes?: TagTypes;
  finalPriceForViewWithDeliveryFee?: number;
}

/** What the cart has to know about the retailer, the shopper and the current screen. */
export interface CartLocals {
  /** Whether the prices shown include tax. If this isn't a boolean, `isRegularPriceWithTax` applies. */
  includeTaxInPrice?: boolean | null;
  /** Whether the prices in the catalogue include tax. */
  isRegularPriceWithTax?: boolean | null;
  loyaltyClubIds: number[] | null;
  userId: number | null;
  apiOptions?: ApiOptions;
  languageId: number;
  withDeliveryProduct?: boolean;
  /** The maximum number of product lines that the chosen area accepts. */
  deliveryItemsLimit?: number;
}

export interface TimeTravel {
  date: Date | string;
  override: boolean;
}

/** A special that the cart has earned (`awarded`) or can still earn, and how much is missing for it (`remaining`). */
export interface SpecialReminder {
  awarded?: boolean;
  /** The special's id in the retailer's own system. */
  localId?: string;
  showProductsFrom?: string;
  isUsedRemainder?: boolean;
  isBuyAndGetType?: boolean;
  purchaseType?: number;
  remaining?: number;
  names?: PerLanguage<string>;
  description?: string;
}

/** Reminders of specials that the cart has earned or can still earn. The keys are the ids of the specials. */
export interface SpecialReminders {
  inCart?: Record<number, SpecialReminder>;
  onProducts?: Record<number, SpecialReminder>;
  onCoupons?: Record<number, SpecialReminder>;
}

/** A line in the format in which it is sent to the back end. */
export interface ServerCartLine {
  quantity: number;
  soldBy?: SoldBy | null;
  comments?: string;
  isCase?: boolean;
  metaData?: unknown;
  adConversionUrl?: string;
  adminComments?: string;
  isPseudo?: true;
  text?: string;
  categoryId?: number | null;
  retailerProductId?: number | string;
  type?: CartLineType;
  areaId?: number;
  deliveryTypeId?: number;
  productPropertyValueId?: number;
  isForAllUsers?: boolean;
}

export type DeletionLine =
  | { delete: true; text: string; isPseudo: true; type?: undefined }
  | { delete: true; retailerProductId: number | string; isCase: boolean; type: CartLineType };

export type RequestLine = ServerCartLine | DeletionLine;

/** The lines of a request, by line key. */
export type RequestLines = Record<string, RequestLine>;

export interface ServerCartRequest {
  lines: RequestLine[];
  deleteCart?: number;
  merge?: boolean;
  paymentMethodId?: number;
  skipActiveProductsValidation?: true;
  excludeCouponValidation?: true;
  originatedId?: number;
  timeTravel?: TimeTravel;
  trafficParams?: Record<string, string | undefined>;
  source?: string;
  deliveryProduct?: true;
  deliveryProduct_Id?: number;
  deliveryType?: number;
  couponRedemptions?: Record<number, number>;
}

/** A line of the back end's cart. */
export interface ServerLine extends Partial<GiftAmounts> {
  retailerProductId?: number;
  text?: string;
  isPseudo?: boolean;
  isCase?: boolean;
  quantity: number;
  /** The number of units, if the shopper buys a weighed product by unit. `quantity` is then their weight. */
  weighableProductUnits?: number;
  comments?: string;
  metaData?: unknown;
  product?: Product;
  type?: CartLineType;
  categoryId?: number;
  categoryNames?: PerLanguage<string>;
  massCouponId?: number;
  isForAllUsers?: boolean;
  sellDates?: unknown;
  isHideFromCart?: boolean;
  isProductOutOfStock?: boolean;
  isCouponActive?: boolean;
  isAutoAddToCart?: boolean;
  productPropertyValue?: ProductPropertyValue | null;
  gifts?: Gift[];
}

export interface ServerCart {
  id: number;
  lines: ServerLine[];
  specialReminders?: SpecialReminders;
  /** A discount that is shown as employee savings, in percent. */
  multiPassDiscount?: number;
  /** The maximum amount of this discount. */
  multiPassObligo?: number;
  multiPassNoDiscountDepartments?: number[];
  cartMetaData?: CartMetaData;
  tipsWasRemoved?: boolean;
  editOrderId?: number | null;
}

export interface CartMetaData {
  utm_source?: string;
  utm_campaign_id?: string;
}

export interface OtherCart {
  id: number;
  linesCount: number;
}

/** A line that the back end has removed, because its product is no longer sold. */
export interface InactiveLine {
  productId?: number;
  name?: string;
  product?: Product;
  isCase?: boolean;
  isPseudo?: boolean;
}

export interface ServerCartAnswer {
  cart?: ServerCart;
  otherCart?: OtherCart;
  inactiveLines?: {
    retailerProductId?: number;
    isCase?: boolean;
    text?: string;
    product?: Product;
    isPseudo?: boolean;
    isTipLine?: boolean;
  }[];
  loyaltyPointsInfo?: unknown;
}

/** Why the back end has refused a line. */
export interface LineError {
  param: string;
  msg: string;
  line?: CartLine;
  requestLine?: RequestLine;
}

/** Options for a request to the back end's cart. */
export interface SendOptions {
  paymentMethodId?: number;
  skipActiveProductsValidation?: boolean;
  /** Whether to create a cart in the back end even if there is nothing to send. */
  forceCreation?: boolean;
  /** The id of the cart from which the added lines come. */
  originatedId?: number;
  source?: string;
  cartLinesAddAlreadyFired?: boolean;
  /** The id of another cart in the back end that is to be deleted. */
  cartToDelete?: number;
  /** Whether to take over the lines of `cartToDelete`. */
  mergeDeletedCart?: boolean;
  /**
   * Whether the shopper has changed something, or is placing an order. The back end may then remove products that are
   * no longer sold, and an alert tells the shopper. `save` sets this by default.
   */
  isPress?: boolean;
}

export interface SaveOptions extends SendOptions {
  /** The changed lines, which are priced again and sent. */
  affectedLines?: CartLine[];
  locals?: CartLocals;
}

/** The maximum quantity of products with a certain tag in one order. */
export interface HeavyPackageLimit {
  productTagId: number;
  maxQuantity: number;
  excludeSingleProducts?: boolean;
  supportExpressDelivery?: boolean;
  supportScheduled?: boolean;
  languages?: PerLanguage<{ displayName?: string; iconResourceUrl?: string }>;
}
