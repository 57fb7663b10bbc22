import { Injectable, inject } from '@angular/core';
import { DELIVERY_MODE_TOGGLE, DeliveryModeToggle } from '../areas/enums';
import { Api } from '../frame/api/api';
import { atLast } from '../frame/api/at-last';
import { Config } from '../frame/config/config';
import { idle } from '../frame/later';
import type { Product } from '../product/product';
import { isUnitsWeighable } from '../product/sale-unit';
import { idInKey, lineKey } from './line';
import type { CartLine, HeavyPackageLimit, NewLine } from './types';

/** The lines as they would be, by line key. */
export type Planned = Record<string, Pick<CartLine, 'quantity'> & Partial<CartLine>>;

export interface LimitResult {
  isLimitPassed: boolean;
  maxQuantity: number | null;
  limit?: HeavyPackageLimit;
  /** The products that count. */
  products?: Product[];
}

type Id = number | string;
/** Product ids by the tag that they have. */
type IdsByTag = Partial<Record<number, readonly Id[]>>;

interface Answer {
  heavyPackageLimits?: HeavyPackageLimit[];
  mapOfProductTagProducts?: IdsByTag;
  mapOfRetailerProductTagProducts?: IdsByTag;
}

/** What the retailer says of heavy packages. Until it is loaded, and without it, there are no limits. */
@Injectable({ providedIn: 'root' })
export class HeavyLimits {
  private readonly api = inject(Api);
  private readonly config = inject(Config);
  private limits: HeavyPackageLimit[] = [];
  /** Of the branch's products and of the retailer's, which have ids of their own. */
  private byProductId: Record<string, Set<string>> = {};
  private byId: Record<string, Set<string>> = {};

  /** Asks the back end, once the shop has begun. */
  async load(): Promise<void> {
    await this.config.waitForInit();
    await idle();
    const url = '/v2/retailers/:rid/limit-configurations/limitations';
    this.take(await atLast(() => this.api.request<Answer>({ url }, { fireAndForgot: true })).catch(() => ({})));
  }

  take({ heavyPackageLimits, mapOfProductTagProducts, mapOfRetailerProductTagProducts }: Answer): void {
    this.limits = heavyPackageLimits ?? [];
    this.byProductId = asSets(mapOfProductTagProducts);
    this.byId = asSets(mapOfRetailerProductTagProducts);
  }

  /** Whether any limit counts the product of that line. */
  isLimited(productId: Id | undefined, key: string): boolean {
    const isIn = (tags: Record<string, Set<string>>, id: string) => Object.values(tags).some(ids => ids.has(id));
    return isIn(this.byProductId, String(productId)) || isIn(this.byId, idInKey(key));
  }

  /**
   * Whether the planned cart holds too many of a limited tag's products. With a product, only when that one is limited:
   * others may be added to a cart that is over a limit already.
   */
  check(planned: Planned, mode?: DeliveryModeToggle, productId?: number, key = ''): LimitResult {
    const none = { isLimitPassed: false, maxQuantity: null };
    if (productId && !this.isLimited(productId, key)) return none;

    for (const limit of this.limits) {
      if (!isInPlay(limit, mode)) continue;
      const counted = Object.entries(planned).filter(([at, { product, isCase }]) => {
        if (product?.branch && !product.branch.isActive) return false;
        if (limit.excludeSingleProducts && product?.branch?.case?.price && !isCase) return false;
        return this.isOfTag(limit, product ?? { productId, id: idInKey(at) });
      });
      const count = counted.reduce((sum, [, line]) => sum + countOf(line), 0);
      if (count <= limit.maxQuantity) continue;
      const products = counted.flatMap(([, { product }]) => product ?? []);
      return { isLimitPassed: true, maxQuantity: limit.maxQuantity, limit, products };
    }
    return none;
  }

  /** Lines that alone exceed a limit of that mode, each marked with the limit. */
  markLinesOver(lines: CartLine[], mode?: DeliveryModeToggle): CartLine[] {
    return this.limits
      .filter(limit => isInPlay(limit, mode))
      .flatMap(limit => {
        const over = lines.filter(
          ({ product, quantity }) => quantity > limit.maxQuantity && this.isOfTag(limit, product),
        );
        for (const line of over) line.overQuantityInfo = limit;
        return over;
      });
  }

  private isOfTag({ productTagId }: HeavyPackageLimit, { productId, id }: Pick<Product, 'productId' | 'id'>): boolean {
    return !!this.byProductId[productTagId]?.has(String(productId)) || !!this.byId[productTagId]?.has(String(id));
  }
}

/** The key under which the limits look for a line. */
export const plannedKey = ({ id, product, isCase, isPseudo }: NewLine): string =>
  id ?? lineKey(product.id, !!product.branch?.case?.price && (isCase || product.isCaseMode), isPseudo);

const asSets = (tags: IdsByTag = {}): Record<string, Set<string>> =>
  Object.fromEntries(Object.entries(tags).map(([tag, ids]) => [tag, new Set(ids?.map(String))]));

/** Without a mode all limits hold. */
function isInPlay(limit: HeavyPackageLimit, mode?: DeliveryModeToggle): boolean {
  if (!mode) return true;
  return mode === DELIVERY_MODE_TOGGLE.EXPRESS_DELIVERY ? !!limit.supportExpressDelivery : !!limit.supportScheduled;
}

/** Units of a product with a weight count by that. */
function countOf({ product, soldBy, quantity }: Planned[string]): number {
  return product && isUnitsWeighable(product) && soldBy !== 'Weight' ? quantity * product.weight! : quantity;
}
