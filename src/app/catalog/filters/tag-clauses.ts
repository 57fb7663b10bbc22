import { Injectable, inject } from '@angular/core';
import { Config } from '../../frame/config/config';
import { PRODUCT_TAG_ID } from '../../product/enums';
import { PermanentFilters } from '../../product/permanent-filters';
import type { SearchParams, TagClause } from '../lists/search-params';

/** How a request asks for products by their tags. All lists need it, also those without filters of their own. */
@Injectable({ providedIn: 'root' })
export class TagClauses {
  private readonly config = inject(Config);
  private readonly permanent = inject(PermanentFilters);

  /** Narrows a request to the tags by which the whole shop is filtered. */
  async parsePermanentProductTags<T extends SearchParams>(params: T, isSpecials = false): Promise<T> {
    await this.config.waitForInit();
    if (this.config.retailer?.isPermanentViewFiltersActive) {
      addTagClauses(params, this.permanent.productTags, isSpecials);
    }
    return params;
  }
}

/** Products carry a tag themselves or from the global catalogue, and may be kept out of the shop's filters. */
export function addTagClauses(params: SearchParams, ids: readonly number[], isSpecials: boolean): void {
  if (!ids.length) return;
  const must = ((params.filters ??= {}).must ??= {});
  params.isExpressDeliveryMode = ids.includes(PRODUCT_TAG_ID.EXPRESS_DELIVERY);
  const clause = (id: number): TagClause => {
    const own = isSpecials ? { 'branch.productsData.productTags.id': id } : { productTags: id, globalProductTags: id };
    const excluded = isSpecials ? 'branch.productsData.viewFilterProductTags' : 'viewFilterProductTags';
    const isExpress = id === PRODUCT_TAG_ID.EXPRESS_DELIVERY;
    return { should: { term: own, ...(!isExpress && { filters: [{ mustNot: { term: { [excluded]: id } } }] }) } };
  };
  must.filters = [...(must.filters ?? []), ...ids.map(clause)];
}
