import { CART_LINE_TYPES } from '../enums';
import { roundQuantity, isProduct, lineKey } from '../line';
import { weightToPieces, isUnitsWeighable } from '../../product/sale-unit';
import type { Product, SoldBy } from '../../product/product';
import type { CartLine, DeletionLine, NewLine, RequestLine, RequestLines, ServerCartLine, ServerLine } from '../types';

/** Returns a line in the format in which it is sent to the back end. */
export function toServerLine(line: CartLine): ServerCartLine {
  const { quantity, soldBy, comments, isCase, metaData, adConversionUrl, adminComments, product, type } = line;
  const { productPropertyValue, areaId, deliveryTypeId } = line;
  return {
    quantity,
    soldBy,
    comments,
    isCase,
    metaData,
    adConversionUrl,
    adminComments: adminComments && decodeBase64(adminComments),
    productPropertyValueId: line.productPropertyValueId ?? productPropertyValue?.id,
    ...(line.isPseudo
      ? { isPseudo: true, text: String(product.id), categoryId: product.categories?.[0]?.id ?? null }
      : { retailerProductId: product.id, type }),
    ...(type === CART_LINE_TYPES.DELIVERY && { areaId, deliveryTypeId }),
    ...(type === CART_LINE_TYPES.COUPON && { isForAllUsers: !!product.isForAllUsers }),
  };
}

type Named = Pick<ServerCartLine, 'text' | 'retailerProductId' | 'isCase' | 'type'> & { isPseudo?: boolean };

/** Returns what to send to delete a line in the back end. */
export const toDeletionLine = ({ isPseudo, text = '', retailerProductId = '', isCase, type }: Named): DeletionLine =>
  isPseudo
    ? { delete: true, text, isPseudo }
    : { delete: true, retailerProductId, isCase: !!isCase, type: type ?? CART_LINE_TYPES.PRODUCT };

/** Returns the quantity in a line of a request, or 0 for a deletion. */
export const requestedQuantity = (line?: RequestLine): number => (line && 'quantity' in line ? line.quantity : 0);

/** Returns the line with another quantity, or its deletion if that is 0. */
export function withQuantity(line: RequestLine, quantity: number): RequestLine {
  if (!quantity) return toDeletionLine(line);
  const { delete: _, ...rest } = { delete: true, ...line };
  return { ...rest, quantity };
}

/** Returns the products of which `lines` has more than `quantities`, each with the difference. */
export function linesBeyondQuantities(
  quantities: Record<string, number>,
  lines: RequestLines,
): Record<string, ServerCartLine> {
  const beyond = Object.entries(lines).flatMap(([key, line]) => {
    const quantity = isProduct(line) ? roundQuantity(requestedQuantity(line) - (quantities[key] ?? 0)) : 0;
    return quantity > 0 ? [[key, withQuantity(line, quantity)]] : [];
  });
  return Object.fromEntries(beyond);
}

/** Returns the decoded text, or an empty string if it can't be decoded. */
function decodeBase64(text: string): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(Uint8Array.from(atob(text), sign => sign.charCodeAt(0)));
  } catch {
    return '';
  }
}

export const serverKey = ({ isPseudo, text, retailerProductId, isCase }: Omit<ServerLine, 'quantity'>): string =>
  lineKey(isPseudo ? text : retailerProductId, isCase, isPseudo);

export function toNewLine(line: ServerLine, languageId: number): NewLine {
  const { isCase, isPseudo, text = '', categoryId: id, categoryNames: names, retailerProductId } = line;
  if (!isPseudo) return { isCase, product: { ...line.product, id: retailerProductId! } };
  const product: Product = { id: text, name: text, names: { [languageId || 0]: { short: text, long: text } } };
  if (id) product.categories = [{ id, names }];
  return { isCase, isPseudo, product };
}

/** Whether the quantity is a fraction, and therefore still a weight, although the product is now sold by the piece. */
export const isOldWeight = ({ isCase, quantity }: Pick<ServerLine, 'isCase' | 'quantity'>, product: Product): boolean =>
  !isCase && !product.isWeighable && quantity % 1 > 0;

/**
 * Returns the quantity of a line from the back end. Converts a weight to units if the shopper buys the product by unit,
 * or if it is no longer sold by weight.
 */
export function serverQuantity(from: ServerLine, product: Product): number {
  const { isCase, weighableProductUnits, quantity } = from;
  if (isOldWeight(from, product)) return weightToPieces(quantity, weighableProductUnits);
  const inUnits = !isCase && isUnitsWeighable(product) && weighableProductUnits && quantity;
  return inUnits ? Math.max(Math.round(quantity / product.weight!), 1) : quantity;
}

/**
 * Returns the quantity of a line from the back end, in units or as a weight. If the shopper has changed the line on
 * this device (`isChanged`), their choice on this device counts, even if another device has chosen otherwise since.
 */
export function quantityInChosenUnit(
  from: ServerLine,
  here: Partial<CartLine> | undefined,
  isChanged: boolean,
): number {
  const product = from.product ?? here?.product;
  if (!product) return from.quantity;
  const soldBy = isChanged && isUnitsWeighable(product) && here?.soldBy;
  const weighableProductUnits = soldBy ? Number(soldBy === 'Unit') : from.weighableProductUnits;
  return serverQuantity({ ...from, weighableProductUnits }, product);
}

export function serverSoldBy({ weighableProductUnits = 0 }: ServerLine, product: Product): SoldBy | null {
  if (!product.productDisplayModeId || !isUnitsWeighable(product)) return null;
  return weighableProductUnits > 0 ? 'Unit' : 'Weight';
}
