import { Component, OnInit, inject, input } from '@angular/core';
import { Api } from '../../frame/api/api';
import { Config } from '../../frame/config/config';
import { FILTERS } from '../../frame/filters/filters';
import { IMAGES_PATHS } from '../../frame/images';
import { trackAdConversions } from '../lists/ad-conversions';
import { OfferPages } from '../lists/offer-pages';
import { PagedProducts } from '../lists/paged-products';
import { PagesEnd } from '../lists/pages-end/pages-end';
import { ProductPages } from '../lists/product-pages';
import type { ProductTag } from '../../product/product-tag';
import type { LandingPageBanner } from './product-tag-page';
import { Products } from '../lists/products';
import { PAGE_SIZE, PRODUCTS, ProductPage, SpecialPage } from '../lists/search-params';
import { SPECIALS } from '../specials/offers-request';
import { SpecialList } from '../specials/special-list/special-list';
import { ToolBar } from '../filters/tool-bar/tool-bar';

/** The screen of a product tag: its banner, its specials and its products. */
@Component({
  selector: 'qv-product-tag-products',
  imports: [FILTERS, PagedProducts, PagesEnd, SpecialList, ToolBar],
  templateUrl: './product-tag-products.html',
  styleUrls: ['../categories/category-products/category-products.scss', './product-tag-products.scss'],
})
export class ProductTagProductsCtrl implements OnInit {
  private readonly api = inject(Api);
  private readonly config = inject(Config);
  private readonly products = inject(Products);

  readonly productTag = input.required<ProductTag>();
  readonly productTagBanner = input<LandingPageBanner>();

  protected readonly poster = IMAGES_PATHS.SALES_POSTER;
  protected readonly pages = new ProductPages(from => this.getPage(from), true);
  protected readonly specials = new OfferPages(from => this.getSpecials(from));
  /**
   * How many specials are shown above the products. More would push the products down when they load, so the others
   * follow after the last product.
   */
  protected readonly specialsAbove = PAGE_SIZE;

  constructor() {
    trackAdConversions();
  }

  ngOnInit(): void {
    if (this.productTag().specialsCount) void this.specials.start();
    void this.pages.start();
  }

  private getSpecials(from: number): Promise<SpecialPage> {
    const now = new Date();
    const filters = {
      must: {
        lessThan: { startDate: now },
        greaterThan: { endDate: now },
        term: { displayOnMobile: true, productTags: [this.productTag().id] },
      },
    };
    return this.api.request({ url: SPECIALS, params: { from, size: PAGE_SIZE, filters } }, { ownLoading: true });
  }

  private async getPage(from: number): Promise<ProductPage> {
    const { id, retailerId } = this.productTag();
    // Products list their retailer's own tags in `productTags`, and tags of other retailers in `parentProductTags`.
    const field = retailerId && retailerId !== this.config.retailerId ? 'parentProductTags' : 'productTags';
    const params = await this.products.prepareSearchParams({
      from,
      size: PAGE_SIZE,
      filters: {
        must: {
          exists: ['family.id', 'family.categoriesPaths.id'],
          term: { 'branch.isActive': true, 'branch.isVisible': true, [field]: id },
        },
      },
    });
    return this.api.request({ url: PRODUCTS, params }, { ownLoading: true });
  }
}
