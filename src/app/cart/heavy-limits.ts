import { Injectable, inject } from '@angular/core';
import { DELIVERY_MODE_TOGGLE, DeliveryModeToggle } from '../areas/enums';
import { Api } from '../frame/api/api';
import { retryOutages } from '../frame/api/at-last';
import { Config } from '../frame/config/config';
import { idle } from '../frame/later';
import type { Product } from '../product/product';
import { isUnitsWeighable } from '../product/sale-unit';
import { idInKey, lineKey } from './line';
import type { CartLine, HeavyPackageLimit, NewLine } from './types';

/** The cart as it would be after a change: its lines by their keys. */
export type Planned = Record<string, Pick<CartLine, 'quantity'> & Partial<CartLine>>;

export interface LimitResult {
  isLimitPassed: boolean;
  maxQuantity: number | null;
  limit?: HeavyPackageLimit;
  /** The products that count towards the exceeded limit. */
  products?: Product[];
}

type Id = number | string;
/** The ids of products, by the id of their tag. */
type IdsByTag = Partial<Record<number, readonly Id[]>>;

interface Answer {
  heavyPackageLimits?: HeavyPackageLimit[];
  mapOfProductTagProducts?: IdsByTag;
  mapOfRetailerProductTagProducts?: IdsByTag;
}

/** The retailer's limits for heavy packages. As long as they aren't loaded, there are no limits. */
@Injectable({ providedIn: 'root' })
export class HeavyLimits {
  private readonly api = inject(Api);
  private readonly config = inject(Config);
  private limits: HeavyPackageLimit[] = [];
  /** The limited products, by the id of their tag. Each product is listed by its `productId`, the catalogue-wide id. */
  private byProductId: Record<string, Set<string>> = {};
  /** Like `byProductId`, but each product is listed by its `id`, which is the retailer's own. */
  private byId: Record<string, Set<string>> = {};

  /** Loads the limits once the app has started and is idle. */
  async loadWhenIdle(): Promise<void> {
    await this.config.waitForInit();
    await idle();
    const url = '/v2/retailers/:rid/limit-configurations/limitations';
    this.setLimits(
      await retryOutages(() => this.api.request<Answer>({ url }, { fireAndForgot: true })).catch(() => ({})),
    );
  }

  setLimits({ heavyPackageLimits, mapOfProductTagProducts, mapOfRetailerProductTagProducts }: Answer): void {
    this.limits = heavyPackageLimits ?? [];
    this.byProductId = asSets(mapOfProductTagProducts);
    this.byId = asSets(mapOfRetailerProductTagProducts);
  }

  /** Whether a limit applies to the product, or to the line with this key. */
  isLimited(productId: Id | undefined, key: string): boolean {
    const isIn = (tags: Record<string, Set<string>>, id: string) => Object.values(tags).some(ids => ids.has(id));
    return isIn(this.byProductId, String(productId)) || isIn(this.byId, idInKey(key));
  }

  /**
   * Checks whether the planned cart exceeds a limit. Skips the check if `productId` belongs to a product without a
   * limit, because such a product may always be added.
   */
  checkLimits(planned: Planned, mode?: DeliveryModeToggle, productId?: number, key = ''): LimitResult {
    const none = { isLimitPassed: false, maxQuantity: null };
    if (productId && !this.isLimited(productId, key)) return none;

    for (const limit of this.limits) {
      if (!appliesInMode(limit, mode)) continue;
      const counted = Object.entries(planned).filter(([at, { product, isCase }]) => {
        if (product?.branch && !product.branch.isActive) return false;
        if (limit.excludeSingleProducts && product?.branch?.case?.price && !isCase) return false;
        return this.hasLimitedTag(limit, product ?? { productId, id: idInKey(at) });
      });
      const count = counted.reduce((sum, [, line]) => sum + countTowardsLimit(line), 0);
      if (count <= limit.maxQuantity) continue;
      const products = counted.flatMap(([, { product }]) => product ?? []);
      return { isLimitPassed: true, maxQuantity: limit.maxQuantity, limit, products };
    }
    return none;
  }

  /** Returns the lines that exceed a limit of this delivery mode on their own, and stores the limit on each of them. */
  markLinesOver(lines: CartLine[], mode?: DeliveryModeToggle): CartLine[] {
    return this.limits
      .filter(limit => appliesInMode(limit, mode))
      .flatMap(limit => {
        const over = lines.filter(
          ({ product, quantity }) => quantity > limit.maxQuantity && this.hasLimitedTag(limit, product),
        );
        for (const line of over) line.overQuantityInfo = limit;
        return over;
      });
  }

  private hasLimitedTag(
    { productTagId }: HeavyPackageLimit,
    { productId, id }: Pick<Product, 'productId' | 'id'>,
  ): boolean {
    return !!this.byProductId[productTagId]?.has(String(productId)) || !!this.byId[productTagId]?.has(String(id));
  }
}

/** Returns the key that a line has in the cart, or will have once it is added. */
export const plannedKey = ({ id, product, isCase, isPseudo }: NewLine): string =>
  id ?? lineKey(product.id, !!product.branch?.case?.price && (isCase || product.isCaseMode), isPseudo);

const asSets = (tags: IdsByTag = {}): Record<string, Set<string>> =>
  Object.fromEntries(Object.entries(tags).map(([tag, ids]) => [tag, new Set(ids?.map(String))]));

/** Whether the limit applies in this delivery mode. Without a mode, all limits apply. */
function appliesInMode(limit: HeavyPackageLimit, mode?: DeliveryModeToggle): boolean {
  if (!mode) return true;
  return mode === DELIVERY_MODE_TOGGLE.EXPRESS_DELIVERY ? !!limit.supportExpressDelivery : !!limit.supportScheduled;
}

/** Returns how much a line counts towards a limit. Units of a weighed product count by their weight. */
function countTowardsLimit({ product, soldBy, quantity }: Planned[string]): number {
  return product && isUnitsWeighable(product) && soldBy !== 'Weight' ? quantity * product.weight! : quantity;
}
