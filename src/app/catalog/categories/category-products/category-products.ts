import { Component, OnInit, inject, input } from '@angular/core';
import { CurrentCategory } from '../current-category';
import { User } from '../../../account/user';
import { DataLayer } from '../../../analytics/data-layer';
import { EVENTS } from '../../../analytics/enums';
import { Api } from '../../../frame/api/api';
import { Config } from '../../../frame/config/config';
import { FILTERS } from '../../../frame/filters/filters';
import { IMAGES_PATHS } from '../../../frame/images';
import { tryParseJson } from '../../../frame/json';
import { countAdConversions } from '../../lists/ad-conversions';
import type { Category } from '../category';
import { CATEGORIES_TYPES } from '../../../product/enums';
import { FilteredList } from '../../lists/filtered-list';
import { setProductIndexPosition } from '../../lists/index-position';
import { PagedProducts } from '../../lists/paged-products';
import { PAGE_SIZE } from '../../lists/list-pages';
import { ProductPages } from '../../lists/product-pages';
import { FilterOptions, ProductPage, SearchParams, SortBoost, stockFilters } from '../../lists/search-params';
import { ToolBar } from '../../filters/tool-bar/tool-bar';
import { actualType } from '../tree';

/** The products of a category. */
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

  /** The category, its parent and its grandparent, as far as there are any. */
  readonly categoryPath = input.required<Category[]>();
  protected readonly pages = new ProductPages(from => this.getPage(from));
  protected readonly missing = IMAGES_PATHS.MISSING_ICON;
  protected readonly sorterItems = [{ name: 'branch.regularPrice', title: 'Price' }];
  protected isCutDescription = true;

  constructor() {
    super();
    countAdConversions();
  }

  async ngOnInit(): Promise<void> {
    const [category] = this.categoryPath();
    this.current.category = category;
    this.destroyed.onDestroy(() => {
      if (this.current.category === category) this.current.category = undefined;
    });

    const options = this.api.request<FilterOptions>({ url: `${this.url}/filters` }, { fireAndForgot: true });
    await this.show([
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
    return image && appImage(image);
  }

  private get url(): string {
    return `/v2/retailers/:rid/branches/:bid/categories/${this.categoryPath()[0].id}/products`;
  }

  private async getPage(from: number): Promise<ProductPage> {
    const names = this.categoryPath().flatMap(category => Object.values(category.names));
    const params: SearchParams & Record<string, unknown> = {
      from,
      size: PAGE_SIZE,
      languageId: this.config.language.id,
      minScore: 0,
      filters: stockFilters(this.config.retailer?.settings),
      names,
    };
    for (const filter of this.filters) filter.parse(params);
    Object.assign(params, this.order(await this.boosts()));
    const before = this.pages.items.length;
    const page = await this.api.request<ProductPage>({ url: this.url, params }, { ownLoading: true });
    setProductIndexPosition(page.products);
    this.dataLayer.push(EVENTS.VIEW_ITEM_LIST, {
      products: page.products,
      data: { productsStartingPosition: before },
    });
    return page;
  }

  /** A menu keeps its families together. Else the shopper's own order wins over what the retailer puts first. */
  private order(boosts: SortBoost[]): { sort?: SearchParams['sort']; categorySort?: SortBoost[] } {
    const { name, isDesc } = this.orderProductsBy;
    const categorySort = boosts.length ? boosts : undefined;
    if (this.isMenu) {
      const families = { 'family.id': 'asc' };
      return { sort: categorySort ? [families] : [families, { 'localBarcode.raw': 'asc' }], categorySort };
    }
    return name ? { sort: [{ [name]: isDesc ? 'desc' : 'asc' }] } : { categorySort };
  }

  /** What comes first: what the retailer wants, what the shopper bought before, what has the selected tags. */
  private async boosts(): Promise<SortBoost[]> {
    const own = this.categoryPath().find(({ categorySort }) => categorySort?.length)?.categorySort ?? [];
    const boosts = [
      ...own.map(({ sortType, topPriority }) => ({ sortType, topPriority: idsOnly(topPriority) })),
      await this.user.getPurchasesSortBoost(),
      this.tagBoost,
    ];
    return boosts.filter(boost => !!boost) as SortBoost[];
  }
}

const idsOnly = (topPriority: string) =>
  topPriority && JSON.stringify(tryParseJson<{ id: number }[]>(topPriority, []).map(({ id }) => ({ id })));

/** The size made for the app, over the page's own protocol. */
const appImage = (url: string) =>
  (location.protocol === 'http:' ? 'http://' : 'https://') +
  url
    .replace('%20normal', '%20app')
    .replace('_normal', '_app')
    .replace(/^.*\/\//, '');
