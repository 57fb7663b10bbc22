import { Component, OnInit, inject, input } from '@angular/core';
import { CurrentCategory } from '../current-category';
import { User } from '../../../account/user';
import { DataLayer } from '../../../analytics/data-layer';
import { EVENTS } from '../../../analytics/enums';
import { Api } from '../../../frame/api/api';
import { retryOutages } from '../../../frame/api/at-last';
import { Config } from '../../../frame/config/config';
import { FILTERS } from '../../../frame/filters/filters';
import { IMAGES_PATHS } from '../../../frame/images';
import { trackAdConversions } from '../../lists/ad-conversions';
import { Category, actualType } from '../category';
import { CATEGORIES_TYPES } from '../../../product/enums';
import { FilteredList } from '../../lists/filtered-list';
import { PagedProducts } from '../../lists/paged-products';
import { ProductPages } from '../../lists/product-pages';
import type { FilterOptions, ProductPage } from '../../lists/search-params';
import { ToolBar } from '../../filters/tool-bar/tool-bar';
import { categorySortParams, categoryProductsParams, categoryProductsUrl } from './category-request';

/** The screen with the products of a category. */
@Component({
  selector: 'qv-category-products',
  imports: [FILTERS, PagedProducts, ToolBar],
  templateUrl: './category-products.html',
  styleUrl: './category-products.scss',
})
export class ProductsCtrl extends FilteredList implements OnInit {
  private readonly api = inject(Api);
  private readonly config = inject(Config);
  private readonly current = inject(CurrentCategory);
  private readonly dataLayer = inject(DataLayer);
  private readonly user = inject(User);

  /** The category, followed by its parent and grandparent, if it has them. */
  readonly categoryPath = input.required<Category[]>();
  protected readonly pages = new ProductPages(from => this.getPage(from));
  protected readonly missing = IMAGES_PATHS.MISSING_ICON;
  protected readonly sorterItems = [{ name: 'branch.regularPrice', title: 'Price' }];
  protected isCutDescription = true;

  constructor() {
    super();
    trackAdConversions();
  }

  async ngOnInit(): Promise<void> {
    const [category] = this.categoryPath();
    this.current.category = category;
    this.pages.listed = ({ products }, productsStartingPosition) =>
      this.dataLayer.push(EVENTS.VIEW_ITEM_LIST, { products, data: { productsStartingPosition } });
    this.destroyed.onDestroy(() => {
      if (this.current.category === category) this.current.category = undefined;
    });

    const http = { url: `${categoryProductsUrl(this.categoryPath())}/filters` };
    const options = retryOutages(
      () => this.api.request<FilterOptions>(http, { fireAndForgot: true }),
      () => !this.destroyed.destroyed,
    );
    await this.startWithFilters([
      this.manager.getProductTagsFilter(options, this.destroyed, { withCounts: true }),
      this.manager.getFamiliesFilter(options),
      this.manager.getBrandsFilter(options),
      ...(this.config.retailer?.allowSupervisionFilter ? [this.manager.getSupervisionsFilter(options)] : []),
    ]);
  }

  protected get type() {
    return actualType(this.categoryPath());
  }

  protected get isMenu(): boolean {
    return this.type === CATEGORIES_TYPES.MENU;
  }

  protected get isLargeItems(): boolean {
    return this.type === CATEGORIES_TYPES.LARGE_ITEMS;
  }

  protected get image(): string | undefined {
    const images = this.categoryPath().map(({ mobileImage, imageUrl }) => mobileImage || imageUrl);
    const image = images.find(Boolean);
    return image && appImageUrl(image);
  }

  private async getPage(from: number): Promise<ProductPage> {
    const path = this.categoryPath();
    const { language, retailer } = this.config;
    const params = categoryProductsParams(path, { from, languageId: language.id, settings: retailer?.settings });
    for (const filter of this.filters) filter.parse(params);
    // The products to list first: those that the shopper has bought before, and those with the selected tags.
    const boosts = [await this.user.getPurchasesSortBoost(), this.tagSortBoost];
    Object.assign(params, categorySortParams(path, boosts, this.orderProductsBy));
    return this.api.request({ url: categoryProductsUrl(path), params: { ...params } }, { ownLoading: true });
  }
}

/** Returns the URL of the picture's version for the app. Uses HTTPS, except for pictures from the page's own host. */
function appImageUrl(url: string): string {
  const appUrl = url.replace('%20normal', '%20app').replace('_normal', '_app');
  return appUrl.startsWith(`${location.origin}/`) ? appUrl : appUrl.replace(/^(.*\/\/)?/, 'https://');
}
