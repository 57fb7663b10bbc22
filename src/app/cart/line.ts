import { PRODUCT_TAG_ID } from '../product/enums';
import { CART_LINE_TYPES } from './enums';
import type { SoldBy } from '../product/product';
import { isUnitsWeighable, isWeightQuantity } from '../product/sale-unit';
import type { CartLine, NewLine } from './types';

/** The fields of a line that determine its key. */
export type LineLike = Pick<NewLine, 'product' | 'isCase' | 'isPseudo'>;

/**
 * Returns the key of a line: the product's id, followed by 1 for cases or 0 for single units. A line with free text
 * (`isPseudo`) has the text as its id. A text that looks like a product's id gets a "~" in front.
 */
export const lineKey = (id: number | string | undefined, isCase?: boolean, isPseudo?: boolean): string =>
  (isPseudo && /^~*-?\d*$/.test(String(id)) ? '~' : '') + (id ?? '') + (isCase ? 1 : 0);

/** Returns the product's id from the key of a line. */
export const idInKey = (key: string): string => key.slice(0, -1);

export const keyByLine = ({ product, isCase, isPseudo }: LineLike): string => lineKey(product.id, isCase, isPseudo);

/** Returns the step in which a line's quantity changes: 1 for pieces and cases, but for example 0.1 for a weight. */
export function quantityInterval({ product, isCase }: LineLike, soldBy?: SoldBy | null): number {
  const byWeight = isWeightQuantity(product) || (isUnitsWeighable(product) && soldBy === 'Weight');
  return !isCase && byWeight ? product.unitResolution || 0.5 : 1;
}

/** Rounds a calculated quantity, because sums of fractions such as 0.1 + 0.2 aren't exact. */
export const roundQuantity = (quantity: number): number => Math.round(quantity * 1e5) / 1e5;

/** Whether the line is a product, not a fee, coupon or membership. A line without a type is a product. */
export const isProduct = ({ type }: Pick<NewLine, 'type'>): boolean =>
  (type ?? CART_LINE_TYPES.PRODUCT) === CART_LINE_TYPES.PRODUCT;

/** Whether the line is a delivery fee or a service fee. */
export const isFee = ({ type }: Pick<NewLine, 'type'>): boolean =>
  type === CART_LINE_TYPES.DELIVERY || type === CART_LINE_TYPES.SERVICE_FEE;

export const isCoupon = ({ type }: Pick<NewLine, 'type'>): boolean => type === CART_LINE_TYPES.COUPON;

/** Whether the line is a product that isn't marked as removed. */
export const isActiveProductLine = (line: CartLine): boolean => !line.removed && line.type === CART_LINE_TYPES.PRODUCT;

/** Whether express delivery accepts the line's product. */
export const isExpressProduct = ({ product }: Pick<CartLine, 'product'>): boolean =>
  !!product.productTags?.includes(PRODUCT_TAG_ID.EXPRESS_DELIVERY);

/**
 * Whether the line's price on the date in `Cart.timeTravel` differs from today's. For example, an offer may end before
 * the delivery. With `onlyCheaper`, returns true only if the line is cheaper on that date.
 */
export function isIrrelevantSale(line: CartLine, onlyCheaper?: boolean): boolean {
  // `then` is the price on that date. Compares it with today's price in `priced`, because the line's own
  // `finalPriceWithoutTax` contains a correction of the tax that `then` lacks.
  const { priced, finalPriceWithoutTaxPotential: then, type } = line;
  const now = priced.finalPriceWithoutTax;
  if (type !== CART_LINE_TYPES.PRODUCT && type !== CART_LINE_TYPES.DELIVERY) return false;
  return onlyCheaper ? then < now : then !== now;
}

/** Whether there are no lines, or only a delivery fee. False if `lines` is undefined. */
export function isEmptyObjectWithDelivery(lines?: Record<string, Pick<CartLine, 'type'>>): boolean {
  const all = lines && Object.values(lines);
  return !!all && (!all.length || (all.length === 1 && all[0].type === CART_LINE_TYPES.DELIVERY));
}
