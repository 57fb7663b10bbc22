import { PRODUCT_TAG_ID } from '../product/enums';
import { CART_LINE_TYPES } from './enums';
import type { SoldBy } from '../product/product';
import { isUnitsWeighable, isWeightQuantity } from '../product/sale-unit';
import type { CartLine, NewLine } from './types';

/** A line, or as much of it as these questions need. */
export type LineLike = Pick<NewLine, 'product' | 'isCase' | 'isPseudo'>;

/**
 * The product's id and whether cases are counted. A free text that could be an id, or that looks like one so marked,
 * gets a mark, so that it never shares a line with a product.
 */
export const lineKey = (id: number | string | undefined, isCase?: boolean, isPseudo?: boolean): string =>
  (isPseudo && /^~*-?\d*$/.test(String(id)) ? '~' : '') + (id ?? '') + (isCase ? 1 : 0);

/** The product's id within such a key. */
export const idInKey = (key: string): string => key.slice(0, -1);

export const keyByLine = ({ product, isCase, isPseudo }: LineLike): string => lineKey(product.id, isCase, isPseudo);

/** What one tap on "+" adds. */
export function quantityInterval({ product, isCase }: LineLike, soldBy?: SoldBy | null): number {
  const byWeight = isWeightQuantity(product) || (isUnitsWeighable(product) && soldBy === 'Weight');
  return !isCase && byWeight ? product.unitResolution || 0.5 : 1;
}

/** Sums of weights without the noise of binary fractions. */
export const cleanQuantity = (quantity: number): number => Math.round(quantity * 1e5) / 1e5;

/** A line that the shopper put in for its own sake; one without a type is. */
export const isProduct = ({ type }: Pick<NewLine, 'type'>): boolean =>
  (type ?? CART_LINE_TYPES.PRODUCT) === CART_LINE_TYPES.PRODUCT;

/** A line that charges for an order's way to the shopper. */
export const isFee = ({ type }: Pick<NewLine, 'type'>): boolean =>
  type === CART_LINE_TYPES.DELIVERY || type === CART_LINE_TYPES.SERVICE_FEE;

/** A line that takes something off what the others cost, and mostly costs nothing itself. */
export const isCoupon = ({ type }: Pick<NewLine, 'type'>): boolean => type === CART_LINE_TYPES.COUPON;

/** A line of a product that is in the cart and not only marked removed. */
export const isActiveProductLine = (line: CartLine): boolean => !line.removed && line.type === CART_LINE_TYPES.PRODUCT;

/** Express delivery takes its product. */
export const isExpress = ({ product }: Pick<CartLine, 'product'>): boolean =>
  !!product.productTags?.includes(PRODUCT_TAG_ID.EXPRESS_DELIVERY);

/** Its price isn't the same on the day that the cart is priced for; `onlyCheaper`: it is lower then. */
export function isIrrelevantSale(line: CartLine, onlyCheaper?: boolean): boolean {
  // Only today's price has a markup, and knows what isn't taxed.
  const { priced, finalPriceWithoutTaxPotential: then, type } = line;
  const now = priced.finalPriceWithoutTax;
  if (type !== CART_LINE_TYPES.PRODUCT && type !== CART_LINE_TYPES.DELIVERY) return false;
  return onlyCheaper ? then < now : then !== now;
}

/** No lines, or the delivery line alone; false when it isn't known. */
export function isEmptyObjectWithDelivery(lines?: Record<string, Pick<CartLine, 'type'>>): boolean {
  const all = lines && Object.values(lines);
  return !!all && (!all.length || (all.length === 1 && all[0].type === CART_LINE_TYPES.DELIVERY));
}
