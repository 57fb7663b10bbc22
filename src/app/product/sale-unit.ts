import type { Product, SoldBy } from './product';
import type { CartLine } from '../cart/types';
import { name } from '../frame/filters/name';
import { display } from '../frame/filters/display';
import { roundNumber } from '../frame/round-number';
import { translate } from '../frame/filters/translate';
import { getGroup, retailerWeightUnit } from './units/convert';
import type { Unit } from './units/table';
import { PRODUCT_DISPLAY } from './enums';

/**
 * Whether the product is weighed, and the weight of one unit is known. Such a product can be sold by unit and by
 * weight.
 */
export const isUnitsWeighable = ({ isWeighable, weight }: Pick<Product, 'isWeighable' | 'weight'>): boolean =>
  !!isWeighable && !!weight;

/** Whether the product is sold only by weight. */
export const isWeightQuantity = ({ isWeighable, weight }: Pick<Product, 'isWeighable' | 'weight'>): boolean =>
  !!isWeighable && !weight;

/**
 * Returns the number of pieces for a quantity that may have been stored as a weight: `units` if it is known, otherwise
 * the quantity, rounded up.
 */
export const weightToPieces = (weight: number, units?: number): number => units || Math.ceil(weight);

/** Returns `soldBy` if the product is sold both by unit and by weight, otherwise false. */
const productSoldBy = (product: Product, soldBy?: SoldBy | null): SoldBy | false =>
  (isUnitsWeighable(product) && soldBy) || false;

/**
 * Returns the unit in which a weighed quantity is shown. This is the retailer's weight unit, but grams instead of
 * kilograms if the quantity changes in steps of 200 g or less. Undefined if the product is counted.
 */
export function getProductUnit(product: Product, soldBy?: SoldBy | null): Unit | undefined {
  const mode = productSoldBy(product, soldBy);
  if (mode === 'Unit' || (!mode && !isWeightQuantity(product))) return undefined;
  const own = retailerWeightUnit();
  if (!product.unitResolution || product.unitResolution > 0.2 || own?.group === 'us') return own;
  const units = getGroup()?.units.mass?.units ?? [];
  const large = units.findIndex(({ size }) => size >= 1000);
  return units[Math.max((large < 0 ? units.length - 1 : large) - 1, 0)];
}

/** Returns the name of the unit in which a line is counted. No screen uses this yet. */
export function getProductUnitWithoutSoldBy({ product, quantity }: Pick<CartLine, 'product' | 'quantity'>): string {
  const names = product.unitOfMeasure?.names;
  return names ? name(names) : translate('units', quantity);
}

/** Whether the shopper can choose to buy the product by unit or by weight. */
export const isSoldEitherWay = (product: Product): boolean =>
  !!display.retailer?.enableSwitchUnitWeight &&
  product.productDisplayModeId === PRODUCT_DISPLAY.WEIGHT_AND_UNIT.id &&
  isUnitsWeighable(product);

/**
 * Returns whether the quantities in shopping lists are units or weights for this product. The lists contain only the
 * numbers.
 */
export const soldByInLists = ({ productDisplayModeId }: Pick<Product, 'productDisplayModeId'>): SoldBy =>
  productDisplayModeId === PRODUCT_DISPLAY.WEIGHT.id ? 'Weight' : 'Unit';

type Amount = Pick<CartLine, 'product'> & Partial<Pick<CartLine, 'quantity' | 'soldBy' | 'isCase'>>;

/**
 * Converts a line's quantity to units or to weight: eight tomatoes of 150 g are 1.2 kg, and the other way round. The
 * quantity stays the same if the product isn't sold in both ways.
 */
export function convertQuantity(
  soldBy: SoldBy | null | undefined,
  { product, quantity = 0, isCase, ...line }: Amount,
): number {
  const before = line.soldBy || 'Unit';
  if (!quantity || !soldBy || soldBy === before || isCase || !isUnitsWeighable(product)) return quantity;
  if (soldBy === 'Weight') return roundNumber(quantity * product.weight!);
  return Math.max(Math.round(quantity / product.weight!), 1);
}

/**
 * Returns the estimated weight of some pieces, such as "0.60 kg". Empty if there is nothing to estimate, for example
 * because the product is bought by weight or by the case.
 */
export function estimatedWeight(product: Product, quantity?: number): string {
  const { soldBy, isCaseMode, weight, branch } = product;
  if (isCaseMode || !isUnitsWeighable(product)) return '';
  if (soldBy !== 'Unit' && (soldBy || branch?.salePrice)) return '';
  return `${(weight! * (quantity || 1)).toFixed(2)} ${name(display.defaultWeightUnitNames)}`;
}
