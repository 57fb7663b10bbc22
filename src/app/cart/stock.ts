import { CART_LINE_TYPES } from './enums';
import type { Product } from '../product/product';
import type { CartLine } from './types';
import { display } from '../frame/filters/display';
import { TAG_DATE_CONFIGURATION_TYPE } from '../product/enums';
import type { ProductTagRelation } from '../product/product-tag';

/**
 * The fields of a line that say whether its product is available, and how much of it the shopper wants. The line may be
 * from the cart, an order or a list.
 */
export type Stocked = Partial<
  Pick<
    CartLine,
    | 'type'
    | 'product'
    | 'quantity'
    | 'soldBy'
    | 'isCase'
    | 'isPseudo'
    | 'removed'
    | 'isProductOutOfStock'
    | 'isNeedToShowOutOfStockLabel'
  >
>;

/** The type of tags that say on which days a product is sold. */
const SELL_DATES = 9;

/** Whether the branch sells the product. For a line that counts cases, whether it sells the product by the case. */
export function isSellable({ product, isCase }: Stocked): boolean {
  const { branch, family } = product ?? {};
  const isOffered = !!branch?.isActive && !!branch.isVisible && !!family?.categoriesPaths?.length;
  return isOffered && (!isCase || !!branch.case?.price);
}

const isUnavailable = (line: Stocked): boolean =>
  line.type === CART_LINE_TYPES.PRODUCT &&
  !line.isPseudo &&
  (!isSellable(line) || !!line.product?.branch?.isOutOfStock);

/** Whether the retailer keeps lines in the cart while their products are out of stock. */
export const doNotRemoveTemporarilyMissingItems = (): boolean =>
  !!display.retailer?.settings?.doNotRemoveTemporarilyMissingItems;

export const isProductOutOfStock = (line: Stocked): boolean =>
  !doNotRemoveTemporarilyMissingItems() && isUnavailable(line);

export const isNeedToShowOutOfStockLabel = (line: Stocked): boolean =>
  doNotRemoveTemporarilyMissingItems() && isUnavailable(line);

/** Marks the lines whose products aren't available. Call this before showing a list. */
export function markStock(lines: Iterable<Stocked>): void {
  for (const line of lines) {
    line.isProductOutOfStock = isProductOutOfStock(line);
    line.isNeedToShowOutOfStockLabel = isNeedToShowOutOfStockLabel(line);
  }
}

/**
 * Updates the availability of a product from newer data. Returns whether it has changed. Data that doesn't say whether
 * the branch sells the product is ignored.
 */
export function updateAvailability(product: Product, { branch }: Product): boolean {
  const { branch: own } = product;
  if (!own || !branch || branch.isActive === undefined) return false;
  const { isActive, isVisible, isOutOfStock } = branch;
  const isSame = own.isActive === isActive && own.isVisible === isVisible && !own.isOutOfStock === !isOutOfStock;
  Object.assign(own, { isActive, isVisible, isOutOfStock });
  return !isSame;
}

/** Whether to show the product as out of stock. For a line, the marks of `markStock` count as well. */
export function isShowOutOfStock(from: Stocked | Product): boolean {
  const [line, product] = lineAndProduct(from);
  return (
    !!product?.branch?.isOutOfStock ||
    !!product?.showOutOfStock ||
    !!line?.isProductOutOfStock ||
    !!line?.isNeedToShowOutOfStockLabel
  );
}

export const isEligibleForReplacementSuggestions = (line: Stocked): boolean =>
  !!display.retailer?.settings?.enablePersonalReplacement && !!line.product?.id && isUnavailable(line);

/** Returns the id of the first replacement for the product, if replacements have been loaded. */
export const isEnableSuggestion = (from: Stocked | Product): Product['id'] | undefined =>
  lineAndProduct(from)[1]?._suggestions?.[0]?.id;

/**
 * Returns the line, if one is given, and its product. Only lines have a `product` field, so the two can be told apart.
 */
export const lineAndProduct = (from: Stocked | Product): [Stocked | undefined, Product | undefined] =>
  'product' in from ? [from, from.product] : [undefined, from as Product];

/** Whether the line's product is sold on that day. Always true for a line that is removed or has no quantity. */
export function isSellOnDate(line: Stocked, date = new Date(), weekday = date.getDay()): boolean {
  const { product, quantity, removed } = line;
  if (!quantity || removed) return true;
  const tags = product?.productTagsData?.filter(({ typeId, isActive }) => typeId === SELL_DATES && isActive) ?? [];
  return !tags.some(tag => isSaleForbidden(tag, date, weekday));
}

function isSaleForbidden(tag: ProductTagRelation, date: Date, weekday: number): boolean {
  const { sellDaysType, sellDaysUnavailableDateRange: range, sellDaysAvailableWeekdays: days } = tag;
  if (sellDaysType === TAG_DATE_CONFIGURATION_TYPE.DATE_RAGE && range?.start && range.end) {
    return new Date(range.start) <= date && date <= new Date(range.end);
  }
  return sellDaysType === TAG_DATE_CONFIGURATION_TYPE.WEEK_DAYS && !!days?.length && !days.includes(weekday);
}
