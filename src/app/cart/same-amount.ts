import { name } from '../frame/filters/name';
import { unitNames } from '../product/filters';
import type { Product } from '../product/product';
import { isUnitsWeighable, isWeightQuantity } from '../product/sale-unit';
import { convert, retailerWeightUnit } from '../product/units/convert';
import { QV_UNITS } from '../product/units/table';
import { roundQuantity, quantityInterval } from './line';
import type { CartLine } from './types';

type Sale = Pick<CartLine, 'product'> & Partial<Pick<CartLine, 'soldBy' | 'isCase'>>;

const isWeighed = ({ product, soldBy, isCase }: Sale): boolean =>
  isCase ? !!product.isWeighable : isWeightQuantity(product) || (isUnitsWeighable(product) && soldBy === 'Weight');

/** Returns the number of pieces in a case, or the weight of a case if the product is weighed. */
const piecesPerUnit = ({ product, isCase }: Sale): number => (isCase && product.branch?.case?.items) || 1;

/**
 * Returns the weight of one piece in the retailer's weight unit. For example, a pack of 2×250 g is one piece that
 * weighs 0.5 kg. Returns undefined if the weight isn't known.
 */
function weightPerPiece(product: Product): number | undefined {
  const { isWeighable, numberOfItems, weight } = product;
  if (isWeighable || !weight) return weight;
  const unit = QV_UNITS.BY_NAME[name(unitNames(product)).toLowerCase()];
  const to = retailerWeightUnit();
  return to && unit?.type === 'mass' ? convert(weight * (numberOfItems || 1), unit, { to }).value : undefined;
}

/**
 * Returns the quantity of the `other` product that comes closest to the quantity of the line. For example, two cases of
 * six are twelve pieces, and six apples of 200 g are 1.2 kg. Returns undefined if the line has no quantity, or if this
 * needs an unknown weight.
 */
export function equivalentQuantity(line: Sale & { quantity?: number }, other: Sale): number | undefined {
  let amount: number | undefined = (line.quantity ?? 0) * piecesPerUnit(line);
  if (isWeighed(line) && !isWeighed(other)) {
    const weight = weightPerPiece(other.product) || weightPerPiece(line.product);
    amount = weight && amount / weight;
  } else if (!isWeighed(line) && isWeighed(other)) {
    const weight = weightPerPiece(line.product) || weightPerPiece(other.product);
    amount = weight && amount * weight;
  }
  if (!amount) return undefined;
  const step = quantityInterval(other, other.soldBy);
  return roundQuantity(Math.max(Math.round(roundQuantity(amount / piecesPerUnit(other) / step)), 1) * step);
}
