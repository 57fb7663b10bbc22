import { CART_LINE_TYPES } from '../enums';
import { cleanQuantity, isProduct, lineKey } from '../line';
import { inPieces, isUnitsWeighable } from '../../product/sale-unit';
import type { Product, SoldBy } from '../../product/product';
import type { CartLine, DeletionLine, NewLine, RequestLine, RequestLines, ServerCartLine, ServerLine } from '../types';

/** A changed line as the server wants it. */
export function serverLine(line: CartLine): ServerCartLine {
  const { quantity, soldBy, comments, isCase, metaData, adConversionUrl, adminComments, product, type } = line;
  const { productPropertyValue, areaId, deliveryTypeId } = line;
  return {
    quantity,
    soldBy,
    comments,
    isCase,
    metaData,
    adConversionUrl,
    adminComments: adminComments && fromBase64(adminComments),
    productPropertyValueId: line.productPropertyValueId ?? productPropertyValue?.id,
    ...(line.isPseudo
      ? { isPseudo: true, text: String(product.id), categoryId: product.categories?.[0]?.id ?? null }
      : { retailerProductId: product.id, type }),
    ...(type === CART_LINE_TYPES.DELIVERY && { areaId, deliveryTypeId }),
    ...(type === CART_LINE_TYPES.COUPON && { isForAllUsers: !!product.isForAllUsers }),
  };
}

type Named = Pick<ServerCartLine, 'text' | 'retailerProductId' | 'isCase' | 'type'> & { isPseudo?: boolean };

/** What takes a line out that the server has, or was told of. */
export const deletionOf = ({ isPseudo, text = '', retailerProductId = '', isCase, type }: Named): DeletionLine =>
  isPseudo
    ? { delete: true, text, isPseudo }
    : { delete: true, retailerProductId, isCase: !!isCase, type: type ?? CART_LINE_TYPES.PRODUCT };

/** How much of the line a request wants. */
export const amountIn = (line?: RequestLine): number => (line && 'quantity' in line ? line.quantity : 0);

/** The same line in another quantity. */
export function withAmount(line: RequestLine, quantity: number): RequestLine {
  if (!quantity) return deletionOf(line);
  const { delete: _, ...rest } = { delete: true, ...line };
  return { ...rest, quantity };
}

/** Of products that were put in what is beyond those quantities. */
export function additionsBeyond(
  quantities: Record<string, number>,
  lines: RequestLines,
): Record<string, ServerCartLine> {
  const beyond = Object.entries(lines).flatMap(([key, line]) => {
    const quantity = isProduct(line) ? cleanQuantity(amountIn(line) - (quantities[key] ?? 0)) : 0;
    return quantity > 0 ? [[key, withAmount(line, quantity)]] : [];
  });
  return Object.fromEntries(beyond);
}

/** The text, or nothing when it isn't Base64 of one. */
function fromBase64(text: string): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(Uint8Array.from(atob(text), sign => sign.charCodeAt(0)));
  } catch {
    return '';
  }
}

export const serverKey = ({ isPseudo, text, retailerProductId, isCase }: Omit<ServerLine, 'quantity'>): string =>
  lineKey(isPseudo ? text : retailerProductId, isCase, isPseudo);

/** A line that only the server has, as the device holds it. */
export function toNewLine(line: ServerLine, languageId: number): NewLine {
  const { isCase, isPseudo, text = '', categoryId: id, categoryNames: names, retailerProductId } = line;
  if (!isPseudo) return { isCase, product: { ...line.product, id: retailerProductId! } };
  const product: Product = { id: text, name: text, names: { [languageId || 0]: { short: text, long: text } } };
  if (id) product.categories = [{ id, names }];
  return { isCase, isPseudo, product };
}

/** It was weighed once, and is sold by the piece by now. */
export const isOldWeight = ({ isCase, quantity }: Pick<ServerLine, 'isCase' | 'quantity'>, product: Product): boolean =>
  !isCase && !product.isWeighable && quantity % 1 > 0;

/** Units where the shopper chose units, and whole pieces of what was weighed once; else what the server counts. */
export function serverQuantity(from: ServerLine, product: Product): number {
  const { isCase, weighableProductUnits, quantity } = from;
  if (isOldWeight(from, product)) return inPieces(quantity, weighableProductUnits);
  const inUnits = !isCase && isUnitsWeighable(product) && weighableProductUnits && quantity;
  return inUnits ? Math.max(Math.round(quantity / product.weight!), 1) : quantity;
}

/** The same for a line that may be here already, or wait to be sent, as it is sold here if `isChanged`. */
export function amountOf(from: ServerLine, here: Partial<CartLine> | undefined, isChanged: boolean): number {
  const product = from.product ?? here?.product;
  if (!product) return from.quantity;
  const soldBy = isChanged && isUnitsWeighable(product) && here?.soldBy;
  // Another device may have gone over to the other way.
  const weighableProductUnits = soldBy ? Number(soldBy === 'Unit') : from.weighableProductUnits;
  return serverQuantity({ ...from, weighableProductUnits }, product);
}

export function serverSoldBy({ weighableProductUnits = 0 }: ServerLine, product: Product): SoldBy | null {
  if (!product.productDisplayModeId || !isUnitsWeighable(product)) return null;
  return weighableProductUnits > 0 ? 'Unit' : 'Weight';
}
