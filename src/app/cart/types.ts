import type { ApiOptions } from '../frame/api/types';
import type { CartLineType } from './enums';
import type { PerLanguage, Product, ProductPropertyValue, SoldBy } from '../product/product';

/** The forms in which every amount is kept. "ForView" is what the shopper is shown; "Potential" knows no markup. */
export type AmountForm =
  'WithTax' | 'WithoutTax' | 'ForView' | 'WithTaxPotential' | 'WithoutTaxPotential' | 'ForViewPotential';

/** The six forms of one amount: `priceWithTax`, `priceWithoutTax` ... */
export type Amounts<Name extends string> = Record<`${Name}${AmountForm}`, number>;

/** A promotion granted on a line. */
export interface Gift {
  promotion: { id?: number; localId?: string; loyalty?: (number | string)[]; endDate?: string };
  discount: number;
  /** False: the discount doesn't lower the tax. */
  isTaxable?: boolean;
  isGlobal?: boolean;
  Description?: string;
}

/** The gift amounts as the server gives them. */
export interface GiftAmounts {
  totalGifts: number;
  totalClubsGifts: number;
  totalGiftsPotential: number;
  totalClubsGiftsPotential: number;
  /** What a club member would get. */
  totalSimulateClubsGifts?: number;
  totalSimulateClubsGiftsPotential?: number;
}

/** The forms of an amount and the retailer's markup on it. */
type WithMarkup<Name extends string> = Amounts<Name> & Record<`${Name}${'Markup' | 'MarkupPotential'}`, number>;

/** What pricing writes on a line. */
export interface LinePrices
  extends
    WithMarkup<'totalPrice'>,
    WithMarkup<'totalGifts'>,
    WithMarkup<'totalClubsGifts'>,
    WithMarkup<'totalSimulateClubsGifts'>,
    Amounts<'finalPrice'> {}

/** A line of the cart. Lists, dialogs and events all hold the same object. */
export interface CartLine extends GiftAmounts, LinePrices {
  /** The line key. */
  id: string;
  product: Product;
  type: CartLineType;
  /** Units, cases, or weight in the default weight unit; 0 while the line is only marked removed. */
  quantity: number;
  /** At the last add or change. */
  oldQuantity: number;
  /** What the shopper wanted last, and why the server didn't take it: `quantity` is what is in the cart all the same. */
  refused?: { quantity: number; reason: string };
  /** Its place in the order of adding. */
  sort: number;
  /** It counts cases of the product. */
  isCase?: boolean;
  /** A free text without a product of the catalogue. */
  isPseudo?: boolean;
  /** Still shown and sent, with quantity 0. */
  removed?: boolean;
  /** How a product is sold that can be sold by unit and by weight. */
  soldBy?: SoldBy | null;
  comments?: string;
  /** Base64, carried over from an order. */
  adminComments?: string;
  metaData?: unknown;
  adConversionUrl?: string;
  productPropertyValue?: ProductPropertyValue | null;
  productPropertyValueId?: number;
  /** It stands for the delivery itself. */
  deliveryProduct?: boolean;
  /** What the delivery line charges for. */
  areaId?: number;
  deliveryTypeId?: number;
  /** "true": the coupon itself costs nothing. */
  isCouponPriceZero?: string;
  source?: string;

  gifts: Gift[];
  finalPriceWithTaxForEbtEligibility?: number;
  /** As pricing left them; a calculation of the totals starts from these and writes over the line's own. */
  priced: Pick<LinePrices, 'finalPriceWithTax' | 'finalPriceWithoutTax' | 'totalPriceMarkup'>;
  productTagTypes?: Record<number, true>;

  // As the server says.
  /** The comments and the chosen property that it has: what is otherwise on the line was changed here. */
  wishesThere?: Pick<CartLine, 'comments' | 'productPropertyValueId'>;
  sellDates?: unknown;
  isHideFromCart?: boolean;
  isProductOutOfStock?: boolean;
  isCouponActive?: boolean;
  isAutoAddToCart?: boolean;

  // Set by screens.
  isNeedToShowOutOfStockLabel?: boolean;
  mainCategoryNames?: PerLanguage<string>;
  $key?: string;
  overQuantityInfo?: { maxQuantity: number };
}

/** What a line needs to enter the cart; the rest is filled in, on the same object. */
export type NewLine = Partial<CartLine> & Pick<CartLine, 'product'>;

/** Which kinds of product tag every product line carries; `none` when there is any such line. */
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
  /** With a quantity, coupons not counted. */
  lines: number;
  /** Those marked removed included. */
  actualLines: number;
  coupons: number;
  priceWithoutPromotionProductsForView: number;
  /** What each loyalty club gives. */
  loyaltyClubs?: Record<number | string, Amounts<'clubGifts'>>;
  multiPassGift: number;
  tax: number;
  markup: number;
}

/**
 * The cart's totals; every calculation makes a new record. What is charged is `finalPriceWithTax` of it, of its
 * `serviceFee` and of its `deliveryCost`.
 */
export interface CartTotals extends Totals {
  deliveryCost: Totals;
  serviceFee: Totals;
  calculating: boolean;
  /** Absent until first calculated. */
  crossProductTagTypes?: TagTypes;
  finalPriceForViewWithDeliveryFee?: number;
}

/** What the engine must know of the retailer, the shopper and the screen. */
export interface CartLocals {
  /** Shown prices include tax; as `isRegularPriceWithTax` when it isn't a boolean. */
  includeTaxInPrice?: boolean | null;
  /** The catalogue's prices include tax. */
  isRegularPriceWithTax?: boolean | null;
  loyaltyClubIds: number[] | null;
  userId: number | null;
  apiOptions?: ApiOptions;
  languageId: number;
  withDeliveryProduct?: boolean;
  /** Most product lines that the chosen area accepts. */
  deliveryItemsLimit?: number;
}

export interface TimeTravel {
  date: Date | string;
  override: boolean;
}

/** How far the cart is towards a special. */
export interface SpecialReminder {
  awarded?: boolean;
  /** The special's id at the retailer's own system. */
  localId?: string;
  showProductsFrom?: string;
  isUsedRemainder?: boolean;
  isBuyAndGetType?: boolean;
  purchaseType?: number;
  remaining?: number;
  names?: PerLanguage<string>;
  description?: string;
}

/** By special id. */
export interface SpecialReminders {
  inCart?: Record<number, SpecialReminder>;
  onProducts?: Record<number, SpecialReminder>;
  onCoupons?: Record<number, SpecialReminder>;
}

/** One changed line as it is sent. */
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

/** By line key. */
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

/** A line as the server holds it. */
export interface ServerLine extends Partial<GiftAmounts> {
  retailerProductId?: number;
  text?: string;
  isPseudo?: boolean;
  isCase?: boolean;
  quantity: number;
  /** Units of a product sold by unit and by weight; `quantity` is their weight then. */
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
  /** Per cent. */
  multiPassDiscount?: number;
  /** The most that it grants. */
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

/** A line that the server dropped, as its product is no longer sold. */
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

/** What the server says of a line that it refused. */
export interface LineError {
  param: string;
  msg: string;
  line?: CartLine;
  requestLine?: RequestLine;
}

/** How a send to the server is asked for. */
export interface SendOptions {
  paymentMethodId?: number;
  skipActiveProductsValidation?: boolean;
  /** Make a server cart even when there is nothing to send. */
  forceCreation?: boolean;
  /** The cart that the added lines came from. */
  originatedId?: number;
  source?: string;
  cartLinesAddAlreadyFired?: boolean;
  /** Another server cart, to be deleted. */
  cartToDelete?: number;
  /** Take over its lines. */
  mergeDeletedCart?: boolean;
  /**
   * The shopper has changed something, or orders: what the shop doesn't sell any more leaves the cart, which they are told. `save`
   * says so by itself; all else only reads.
   */
  isPress?: boolean;
}

export interface SaveOptions extends SendOptions {
  /** Lines that have changed: they are priced again and sent. */
  affectedLines?: CartLine[];
  locals?: CartLocals;
}

/** How much of a heavy tag's products one order may hold. */
export interface HeavyPackageLimit {
  productTagId: number;
  maxQuantity: number;
  excludeSingleProducts?: boolean;
  supportExpressDelivery?: boolean;
  supportScheduled?: boolean;
  languages?: PerLanguage<{ displayName?: string; iconResourceUrl?: string }>;
}
