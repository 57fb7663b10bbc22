import { Injectable, inject } from '@angular/core';
import { Config } from '../../frame/config/config';
import { PRODUCT_TAG_ID } from '../../product/enums';
import { PermanentFilters } from '../../product/permanent-filters';
import type { SearchParams, TagClause } from '../lists/search-params';

/** Adds the tags that filter the whole shop to requests for products and specials. */
@Injectable({ providedIn: 'root' })
export class TagClauses {
  private readonly config = inject(Config);
  private readonly permanent = inject(PermanentFilters);

  /** Limits a request to products with the tags that filter the whole shop. */
  async parsePermanentProductTags<T extends SearchParams>(params: T, isSpecials = false): Promise<T> {
    await this.config.waitForInit();
    if (this.config.retailer?.isPermanentViewFiltersActive) {
      addTagClauses(params, this.permanent.productTags, isSpecials);
    }
    return params;
  }
}

/**
 * Limits a request to products (or with `isSpecials` to specials) that have all of these tags. Leaves out products that
 * the retailer has excluded from the filter for a tag. The tag of express delivery has no such exclusions.
 */
export function addTagClauses(params: SearchParams, ids: readonly number[], isSpecials: boolean): void {
  if (!ids.length) return;
  const must = ((params.filters ??= {}).must ??= {});
  params.isExpressDeliveryMode = ids.includes(PRODUCT_TAG_ID.EXPRESS_DELIVERY);
  const createTagClause = (id: number): TagClause => {
    const own = isSpecials ? { 'branch.productsData.productTags.id': id } : { productTags: id, globalProductTags: id };
    const excluded = isSpecials ? 'branch.productsData.viewFilterProductTags' : 'viewFilterProductTags';
    const isExpress = id === PRODUCT_TAG_ID.EXPRESS_DELIVERY;
    return { should: { term: own, ...(!isExpress && { filters: [{ mustNot: { term: { [excluded]: id } } }] }) } };
  };
  must.filters = [...(must.filters ?? []), ...ids.map(createTagClause)];
}
