import { CART_LINE_TYPES } from './enums';
import type { Product } from '../product/product';
import type { CartLine } from './types';
import { display } from '../frame/filters/display';
import { TAG_DATE_CONFIGURATION_TYPE } from '../product/enums';
import type { ProductTagRelation } from '../product/product-tag';

/** A line of the cart, an order or a list, as far as its product's stock goes. */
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

/** The tags that say on which days a product is sold. */
const SELL_DATES = 9;

/** The branch offers it, for a case line by the case. */
export function isSellable({ product, isCase }: Stocked): boolean {
  const { branch, family } = product ?? {};
  const isOffered = !!branch?.isActive && !!branch.isVisible && !!family?.categoriesPaths?.length;
  return isOffered && (!isCase || !!branch.case?.price);
}

const isMissing = (line: Stocked): boolean =>
  line.type === CART_LINE_TYPES.PRODUCT &&
  !line.isPseudo &&
  (!isSellable(line) || !!line.product?.branch?.isOutOfStock);

/** The retailer keeps lines in the cart whose products are missing for a while. */
export const doNotRemoveTemporarilyMissingItems = (): boolean =>
  !!display.retailer?.settings?.doNotRemoveTemporarilyMissingItems;

export const isProductOutOfStock = (line: Stocked): boolean => !doNotRemoveTemporarilyMissingItems() && isMissing(line);

export const isNeedToShowOutOfStockLabel = (line: Stocked): boolean =>
  doNotRemoveTemporarilyMissingItems() && isMissing(line);

/** Marks lines that can't be had, as the two tests tell. Lists do so before they show them. */
export function markStock(lines: Iterable<Stocked>): void {
  for (const line of lines) {
    line.isProductOutOfStock = isProductOutOfStock(line);
    line.isNeedToShowOutOfStockLabel = isNeedToShowOutOfStockLabel(line);
  }
}

/**
 * Takes over from a newer record of the same product whether it is to be had, and answers whether that has changed. A record
 * that doesn't say whether the branch sells it says nothing about its stock.
 */
export function followStock(product: Product, { branch }: Product): boolean {
  const { branch: own } = product;
  if (!own || !branch || branch.isActive === undefined) return false;
  const { isActive, isVisible, isOutOfStock } = branch;
  const isSame = own.isActive === isActive && own.isVisible === isVisible && !own.isOutOfStock === !isOutOfStock;
  Object.assign(own, { isActive, isVisible, isOutOfStock });
  return !isSame;
}

/** Of a line it also counts how it was marked. */
export function isShowOutOfStock(from: Stocked | Product): boolean {
  const [line, product] = split(from);
  return (
    !!product?.branch?.isOutOfStock ||
    !!product?.showOutOfStock ||
    !!line?.isProductOutOfStock ||
    !!line?.isNeedToShowOutOfStockLabel
  );
}

export const isEligibleForReplacementSuggestions = (line: Stocked): boolean =>
  !!display.retailer?.settings?.enablePersonalReplacement && !!line.product?.id && isMissing(line);

/** The id of the first product offered in its place, if there is one. */
export const isEnableSuggestion = (from: Stocked | Product): Product['id'] | undefined =>
  split(from)[1]?._suggestions?.[0]?.id;

/** No record of a product holds a product itself, so it needn't be said which of the two is given. */
export const split = (from: Stocked | Product): [Stocked | undefined, Product | undefined] =>
  'product' in from ? [from, from.product] : [undefined, from as Product];

/** A line that is to be had on that day. */
export function isSellOnDate(line: Stocked, date = new Date(), weekday = date.getDay()): boolean {
  const { product, quantity, removed } = line;
  if (!quantity || removed) return true;
  const tags = product?.productTagsData?.filter(({ typeId, isActive }) => typeId === SELL_DATES && isActive) ?? [];
  return !tags.some(tag => forbids(tag, date, weekday));
}

function forbids(tag: ProductTagRelation, date: Date, weekday: number): boolean {
  const { sellDaysType, sellDaysUnavailableDateRange: range, sellDaysAvailableWeekdays: days } = tag;
  if (sellDaysType === TAG_DATE_CONFIGURATION_TYPE.DATE_RAGE && range?.start && range.end) {
    return new Date(range.start) <= date && date <= new Date(range.end);
  }
  return sellDaysType === TAG_DATE_CONFIGURATION_TYPE.WEEK_DAYS && !!days?.length && !days.includes(weekday);
}
