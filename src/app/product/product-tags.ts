import { Injectable, Pipe, PipeTransform, inject } from '@angular/core';
import type { Product } from './product';
import { Api } from '../frame/api/api';
import type { ApiOptions } from '../frame/api/types';
import { QvLocalCache, RETRY_MS } from '../frame/local-cache';
import { PRODUCT_TAG_TYPES, ProductTagType } from './enums';
import { ProductTag, isProductTagRelationActive } from './product-tag';

export interface ProductTagsQuery {
  from?: number;
  size?: number;
  id?: number[];
  productTagTypeId?: ProductTagType;
  isViewFilter?: boolean;
  isViewFilterActive?: boolean;
  isActive?: boolean;
}

/** The tag whose icon a product's tile shows, if one was found. */
interface MainTag {
  tag?: ProductTag;
  /** After this time, the tag is looked for again. */
  until: number;
}

/** Loads product tags, and caches them. */
@Injectable({ providedIn: 'root' })
export class QvProductTags {
  private readonly api = inject(Api);
  private readonly cache = new QvLocalCache<ProductTag>(async id => {
    const { productTags } = await this.getProductTags({ from: 0, size: id.length, id }, { fireAndForgot: true });
    return productTags;
  });
  private withinDays?: Promise<ProductTag | undefined>;
  /**
   * The tags whose icons the tiles show. A key consists of the product's id and the ids of the tags whose icons are
   * preferred, such as those by which the shopper filters the shop.
   */
  private readonly mainTags = new Map<string, MainTag>();

  async getProductTags(
    params: ProductTagsQuery,
    options?: ApiOptions,
  ): Promise<{ productTags: ProductTag[]; total: number }> {
    const url = '/v2/retailers/:rid/product-tags';
    const answer = await this.api.request<{ productTags: ProductTag[]; total: number }>(
      { url, params: { ...params } },
      options,
    );
    for (const tag of answer.productTags) this.cache.setLocalData(tag);
    return answer;
  }

  /** Returns the tag of products that are delivered within some days, if there is one. */
  getDeliveryWithinDaysTag(): Promise<ProductTag | undefined> {
    const query = { from: 0, size: 1, productTagTypeId: PRODUCT_TAG_TYPES.DELIVERY_WITHIN_DAYS };
    return (this.withinDays ??= this.getProductTags(query, { fireAndForgot: true }).then(
      ({ productTags }) => productTags[0],
      () => (this.withinDays = undefined),
    ));
  }

  getLocalProductTag(id: number): Promise<ProductTag | null> {
    return this.cache.getLocalData(id);
  }

  /** Returns the tag if it is cached. Otherwise, begins to load it, so that a template finds it at a later check. */
  productTag(id: number): ProductTag | undefined {
    return this.cache.getOrStartLoading(id);
  }

  /**
   * Returns the tag whose icon the product's tile shows. Tags in `preferred` come first. Undefined while the tags are
   * being loaded, or if none has an icon.
   */
  productMainTag(product: Product, preferred: readonly number[] = []): ProductTag | undefined {
    const key = [product.id, ...preferred].join('-');
    let main = this.mainTags.get(key);
    if (!main || Date.now() > main.until) {
      const looked: MainTag = (main = { until: Infinity });
      this.mainTags.set(key, looked);
      void this.findTagWithIcon(product, preferred).then(tag => {
        if (tag) looked.tag = tag;
        // Stores the time for the next try instead of starting a timer. Some products have tags that no longer exist,
        // and would always keep a timer running.
        else if (tag === null) looked.until = Date.now() + RETRY_MS;
      });
    }
    return main.tag;
  }

  /**
   * Returns the first tag that has an icon. If there is none, returns undefined, or null if some tags couldn't be
   * loaded.
   */
  private async findTagWithIcon({ productTagsData = [] }: Product, preferred: readonly number[]) {
    const candidates = productTagsData.filter(
      relation =>
        isProductTagRelationActive(relation) &&
        !relation.showIconOnProductPageOnly &&
        relation.typeId !== PRODUCT_TAG_TYPES.LANDING_PAGE,
    );
    const isPreferred = ({ id }: { id: number }) => preferred.includes(id);
    const inOrder = [...candidates.filter(isPreferred), ...candidates.filter(each => !isPreferred(each))];
    let isWhole = true;
    for (let from = 0; from < inOrder.length; from += 5) {
      const tags = await Promise.all(inOrder.slice(from, from + 5).map(({ id }) => this.getLocalProductTag(id)));
      const found = tags.find(tag => Object.values(tag?.languages ?? {}).some(each => each.iconResourceUrl));
      if (found) return found;
      isWhole &&= !tags.includes(null);
    }
    return isWhole ? undefined : null;
  }
}

@Pipe({ name: 'productTag', pure: false })
export class ProductTagPipe implements PipeTransform {
  private readonly tags = inject(QvProductTags);
  readonly transform = (id: number) => this.tags.productTag(id);
}

@Pipe({ name: 'productMainTag', pure: false })
export class ProductMainTagPipe implements PipeTransform {
  private readonly tags = inject(QvProductTags);
  readonly transform = (product: Product, preferred?: readonly number[]) =>
    this.tags.productMainTag(product, preferred);
}
