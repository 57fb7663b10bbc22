import type { Product, SoldBy } from './product';
import type { CartLine } from '../cart/types';
import { name } from '../frame/filters/name';
import { display } from '../frame/filters/display';
import { roundNumber } from '../frame/round-number';
import { translate } from '../frame/filters/translate';
import { getGroup } from './units/convert';
import { QV_UNITS, Unit } from './units/table';
import { PRODUCT_DISPLAY } from './enums';

/** Sold by unit and by weight. */
export const isUnitsWeighable = ({ isWeighable, weight }: Pick<Product, 'isWeighable' | 'weight'>): boolean =>
  !!isWeighable && !!weight;

/** Sold by weight only. */
export const isWeightQuantity = ({ isWeighable, weight }: Pick<Product, 'isWeighable' | 'weight'>): boolean =>
  !!isWeighable && !weight;

/** How many pieces are wanted of what was weighed once, and is sold by the piece alone by now. */
export const inPieces = (weight: number, units?: number): number => units || Math.ceil(weight);

/** The chosen way of selling, where a product can be sold both by unit and by weight. */
const productSoldBy = (product: Product, soldBy?: SoldBy | null): SoldBy | false =>
  (isUnitsWeighable(product) && soldBy) || false;

/** The unit in which a weighed quantity is shown, such as grams for small steps; none for what is counted. */
export function getProductUnit(product: Product, soldBy?: SoldBy | null): Unit | undefined {
  const mode = productSoldBy(product, soldBy);
  if (mode === 'Unit' || (!mode && !isWeightQuantity(product))) return undefined;
  const names = Object.values(display.defaultWeightUnitNames ?? {});
  const own = names.map(each => QV_UNITS.BY_NAME[each.toLowerCase()]).find(Boolean);
  if (!product.unitResolution || product.unitResolution > 0.2 || own?.group === 'us') return own;
  const units = getGroup()?.units.mass?.units ?? [];
  const large = units.findIndex(({ size }) => size >= 1000);
  return units[Math.max((large < 0 ? units.length - 1 : large) - 1, 0)];
}

/** The name of the unit that a line counts; no screen needs it so far. */
export function getProductUnitWithoutSoldBy({ product, quantity }: Pick<CartLine, 'product' | 'quantity'>): string {
  const names = product.unitOfMeasure?.names;
  return names ? name(names) : translate('units', quantity);
}

/** Sold by the unit and by weight, as the shopper likes. */
export const isSoldEitherWay = (product: Product): boolean =>
  !!display.retailer?.enableSwitchUnitWeight &&
  product.productDisplayModeId === PRODUCT_DISPLAY.WEIGHT_AND_UNIT.id &&
  isUnitsWeighable(product);

/** How lists that shoppers keep, which say only a number, count a product that is sold by unit and by weight. */
export const listedAs = ({ productDisplayModeId }: Pick<Product, 'productDisplayModeId'>): SoldBy =>
  productDisplayModeId === PRODUCT_DISPLAY.WEIGHT.id ? 'Weight' : 'Unit';

type Amount = Pick<CartLine, 'product'> & Partial<Pick<CartLine, 'quantity' | 'soldBy' | 'isCase'>>;

/**
 * How much a line holds when its product is sold that way: eight tomatoes of 150 g are 1.2 kg, and 1.2 kg are eight
 * tomatoes. Only what is sold by unit and by weight changes.
 */
export function amountAs(
  soldBy: SoldBy | null | undefined,
  { product, quantity = 0, isCase, ...line }: Amount,
): number {
  const before = line.soldBy || 'Unit';
  if (!quantity || !soldBy || soldBy === before || isCase || !isUnitsWeighable(product)) return quantity;
  if (soldBy === 'Weight') return roundNumber(quantity * product.weight!);
  return Math.max(Math.round(quantity / product.weight!), 1);
}

/** What so many pieces will weigh, about; nothing for what isn't sold by pieces and weighed. */
export function estimatedWeight(product: Product, quantity?: number): string {
  const { soldBy, isCaseMode, weight, branch } = product;
  if (!isUnitsWeighable(product)) return '';
  if (soldBy !== 'Unit' && (soldBy || isCaseMode || branch?.salePrice)) return '';
  return `${(weight! * (quantity || 1)).toFixed(2)} ${name(display.defaultWeightUnitNames)}`;
}
