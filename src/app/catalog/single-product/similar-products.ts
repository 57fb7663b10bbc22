import { Injectable, inject } from '@angular/core';
import { Cart } from '../../cart/cart';
import type { Product } from '../../product/product';
import { Api } from '../../frame/api/api';
import { Config } from '../../frame/config/config';
import { Offers } from '../specials/offers';
import { PRODUCTS, ProductPage, SearchFilters, stockFilters } from '../lists/search-params';
import { specialName, specialTag } from '../../product/special-texts';

/** Value of `productPageCarouselContent`: the carousel shows the other products of the product's special. */
const OF_SPECIAL = 2;

export interface SimilarProducts extends ProductPage {
  /** Name or short text of the special to which the products belong. Empty for products of the same family. */
  title: string;
}

/** Finds other products of a product's family or special. */
@Injectable({ providedIn: 'root' })
export class SimilarProductsFinder {
  private readonly api = inject(Api);
  private readonly cart = inject(Cart);
  private readonly config = inject(Config);
  private readonly offers = inject(Offers);

  async find(product: Product): Promise<SimilarProducts> {
    const found = await this.requestSimilar(product);
    this.cart.getProductsWithReplacements(found.products);
    return found;
  }

  private async requestSimilar({ id, branch, family }: Product): Promise<SimilarProducts> {
    const { productPageCarouselContent, settings } = this.config.retailer ?? {};
    const isPriced = !settings?.showUnavailableProducts && { 'branch.regularPrice': 0 };
    const term = { 'branch.isActive': true, 'branch.isVisible': true };
    const createParams = (own?: object): { from: number; size: number; filters: SearchFilters } => ({
      from: 0,
      size: 15,
      filters: { must: { term: { ...term, ...own } }, ...stockFilters(settings, { id, ...isPriced }) },
    });

    const special = branch?.specials?.[0];
    if (productPageCarouselContent === OF_SPECIAL && special && !special.hasOneProduct) {
      const { products } = await this.offers.getOffer(special.id, createParams(), { fireAndForgot: true });
      const isNewDesign = settings?.isNewPromotionDesignEnabled;
      return { ...products, title: isNewDesign ? specialTag(special) : specialName(special) };
    }
    if (!family) return { total: 0, products: [], title: '' };
    const page = await this.api.request<ProductPage>(
      { url: PRODUCTS, params: createParams({ 'family.id': family.id }) },
      { fireAndForgot: true },
    );
    return { ...page, title: '' };
  }
}
