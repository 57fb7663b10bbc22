import { formatDate } from '@angular/common';
import { Component, DestroyRef, OnInit, inject, input } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { Api } from '../../frame/api/api';
import { Config } from '../../frame/config/config';
import { Openers } from '../../frame/dialogs/openers';
import { Events } from '../../frame/events';
import { FILTERS } from '../../frame/filters/filters';
import { IMAGES_PATHS } from '../../frame/images';
import { Root } from '../../frame/root';
import { ErrSrc } from '../../frame/widgets/err-src';
import { countAdConversions } from '../ad-conversions';
import { PagedProducts } from '../paged-products/paged-products';
import { PAGE_SIZE, ProductPages } from '../product-pages';
import type { ProductTag } from '../product-tag';
import type { LandingPageBanner } from '../product-tag-page';
import { Products } from '../products';
import type { ProductPage, SpecialPage } from '../search-params';
import type { Special } from '../special';
import { ToolBar } from '../tool-bar/tool-bar';

/** The page of a product tag: its banner, its specials and its products. */
@Component({
  selector: 'qv-product-tag-products',
  imports: [ErrSrc, FILTERS, PagedProducts, ToolBar],
  templateUrl: './product-tag-products.html',
  styleUrls: ['../category-products/category-products.scss', './product-tag-products.scss'],
})
export class ProductTagProductsCtrl implements OnInit {
  private readonly api = inject(Api);
  private readonly config = inject(Config);
  private readonly openers = inject(Openers);
  private readonly products = inject(Products);
  private readonly root = inject(Root);
  private readonly state = inject(StateService);

  readonly productTag = input.required<ProductTag>();
  readonly productTagBanner = input<LandingPageBanner>();

  protected readonly missing = IMAGES_PATHS.MISSING_ICON;
  protected readonly poster = IMAGES_PATHS.SALES_POSTER;
  protected readonly pages = new ProductPages(from => this.getPage(from));
  protected readonly specials: Special[] = [];
  private isLoadingSpecials = false;

  constructor() {
    countAdConversions();
    inject(Events).on('vertical-scroll-end', () => void this.loadSpecials(), inject(DestroyRef));
  }

  ngOnInit(): void {
    void this.loadSpecials();
    void this.pages.start();
  }

  /** When a special ends, where the retailer shows it. */
  protected lastDay({ endDate }: Special): string | undefined {
    if (!this.config.retailer?.showSpecialsValidity || !endDate) return undefined;
    return formatDate(endDate, this.root.isUs ? 'MM/dd/yy' : 'dd/MM/yy', 'en', 'UTC');
  }

  protected goToOffer({ id, item }: Special, index: number): void {
    if (!item) return void this.state.go('app.specials.special', { ssid: id });
    const context = { index, source: 'Specials' };
    this.openers.goToProductDialog(item, null, null, false, context).catch(() => undefined);
  }

  private async loadSpecials(): Promise<void> {
    const { id, specialsCount } = this.productTag();
    if (!specialsCount || this.isLoadingSpecials) return;
    this.isLoadingSpecials = true;
    const now = new Date();
    const filters = {
      must: {
        lessThan: { startDate: now },
        greaterThan: { endDate: now },
        term: { displayOnMobile: true, productTags: [id] },
      },
    };
    const url = '/v2/retailers/:rid/branches/:bid/specials';
    const params = { from: this.specials.length, size: PAGE_SIZE, filters };
    try {
      const { specials } = await this.api.request<SpecialPage>({ url, params }, { ownLoading: true });
      this.specials.push(...specials);
    } catch {
      // The shopper has been told; the next scroll asks again.
    }
    this.isLoadingSpecials = false;
  }

  private async getPage(from: number): Promise<ProductPage> {
    const { total } = this.pages;
    if (from && from === total) return { total, products: [] };
    const { id, retailerId } = this.productTag();
    // Another retailer's tag marks the products of the catalogue that this one builds on.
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
    const url = '/v2/retailers/:rid/branches/:bid/products';
    return this.api.request({ url, params }, { ownLoading: true });
  }
}
