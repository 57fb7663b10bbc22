import { DELIVERY_MODE_TOGGLE, DeliveryModeToggle } from '../areas/enums';
import type { Config } from '../frame/config/config';
import type { HeavyPackageLimit } from '../frame/config/types';
import { lineKey } from './line';
import { isUnitsWeighable } from '../product/sale-unit';
import type { Product } from '../product/product';
import type { CartLine, NewLine } from './types';

/** The lines as they would be, by line key. */
export type Planned = Record<string, Pick<CartLine, 'quantity'> & Partial<CartLine>>;

export interface LimitResult {
  isLimitPassed: boolean;
  maxQuantity: number | null;
  limit?: HeavyPackageLimit;
}

type Tables = Pick<
  Config,
  | 'retailerHeavyTagLimitations'
  | 'mapOfProductTagProducts'
  | 'mapOfRetailerProductTagProducts'
  | 'arrayOfProductTagProducts'
  | 'arrayOfRetailerProductTagProducts'
>;

const holds = (ids: readonly (number | string)[] | undefined, id: number | string | undefined): boolean =>
  id !== undefined && !!ids?.some(each => String(each) === String(id));

const isOfTag = (tables: Tables, tag: number, productId?: number | string, id?: number | string): boolean =>
  holds(tables.mapOfProductTagProducts[tag], productId) || holds(tables.mapOfRetailerProductTagProducts[tag], id);

/** Without a mode all limits hold. */
function isInPlay(limit: HeavyPackageLimit, mode?: DeliveryModeToggle): boolean {
  if (!mode) return true;
  return mode === DELIVERY_MODE_TOGGLE.EXPRESS_DELIVERY ? !!limit.supportExpressDelivery : !!limit.supportScheduled;
}

/** The key under which the limits look for a line. */
export const plannedKey = ({ id, product, isCase, isPseudo }: NewLine): string =>
  id ?? lineKey(product.id, !!product.branch?.case?.price && (isCase || product.isCaseMode), isPseudo);

/** Whether any limit counts the product of that line. */
export const isLimited = (tables: Tables, productId: number | undefined, key: string): boolean =>
  holds(tables.arrayOfProductTagProducts, productId) ||
  holds(tables.arrayOfRetailerProductTagProducts, key.slice(0, -1));

/**
 * Whether the planned cart holds too many of a limited tag's products. With a product, only when that one is limited:
 * others may be added to a cart that is over a limit already.
 */
export function checkLimits(
  tables: Tables,
  planned: Planned,
  mode?: DeliveryModeToggle,
  productId?: number,
  key = '',
): LimitResult {
  const none = { isLimitPassed: false, maxQuantity: null };
  if (productId && !isLimited(tables, productId, key)) return none;

  for (const limit of tables.retailerHeavyTagLimitations) {
    if (!isInPlay(limit, mode)) continue;
    const counted = Object.entries(planned).filter(([at, { product, isCase }]) => {
      if (product?.branch && !product.branch.isActive) return false;
      if (limit.excludeSingleProducts && product?.branch?.case?.price && !isCase) return false;
      return isOfTag(
        tables,
        limit.productTagId,
        product ? product.productId : productId,
        product?.id ?? at.slice(0, -1),
      );
    });
    const count = counted.reduce((sum, [, line]) => sum + countOf(line), 0);
    if (count > limit.maxQuantity) return { isLimitPassed: true, maxQuantity: limit.maxQuantity, limit };
  }
  return none;
}

/** Units of a product with a weight count by that. */
function countOf({ product, soldBy, quantity }: Planned[string]): number {
  return product && isUnitsWeighable(product) && soldBy !== 'Weight' ? quantity * product.weight! : quantity;
}

/** Lines that alone exceed a limit of that mode, each marked with the limit. */
export function linesOverLimit(tables: Tables, lines: CartLine[], mode?: DeliveryModeToggle): CartLine[] {
  const isOver = (limit: HeavyPackageLimit, { product, quantity }: { product: Product; quantity: number }) =>
    quantity > limit.maxQuantity && isOfTag(tables, limit.productTagId, product.productId, product.id);
  return tables.retailerHeavyTagLimitations
    .filter(limit => isInPlay(limit, mode))
    .flatMap(limit => {
      const over = lines.filter(line => isOver(limit, line));
      for (const line of over) line.overQuantityInfo = limit;
      return over;
    });
}
