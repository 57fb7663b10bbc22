import { Component, OnInit, inject } from '@angular/core';
import { RawParams, Transition } from '@uirouter/angular';
import { User } from '../../account/user';
import { DataLayer } from '../../analytics/data-layer';
import { EVENTS } from '../../analytics/enums';
import type { Product } from '../../product/product';
import { Api } from '../../frame/api/api';
import { retryOutages } from '../../frame/api/at-last';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { FILTERS } from '../../frame/filters/filters';
import { name } from '../../frame/filters/name';
import { translate } from '../../frame/filters/translate';
import { IMAGES_PATHS } from '../../frame/images';
import { quietly } from '../../frame/quietly';
import { FilteredList } from '../lists/filtered-list';
import { PagedProducts } from '../lists/paged-products';
import { ProductPages } from '../lists/product-pages';
import { FilterOptions, PAGE_SIZE, ProductPage, SearchParams, searchRequest } from '../lists/search-params';
import type { SideFilter } from '../filters/side-filter';
import { ToolBar } from '../filters/tool-bar/tool-bar';

declare module '../../frame/events' {
  interface AppEvents {
    /**
     * A page of search results is loaded. Contains the ids of its first products and the names of the selected filters.
     */
    productSearch: {
      query: string;
      productIds: Product['id'][];
      filters: Record<'productTags' | 'categoryFilters' | 'brandFilters', string[]>;
    };
  }
}

const SHORTEST = 3;

/** The screen with the results of a search. */
@Component({
  selector: 'qv-search',
  imports: [FILTERS, PagedProducts, ToolBar],
  templateUrl: './search.html',
  styleUrl: '../categories/category-products/category-products.scss',
  host: { '(click)': 'removeKeyboardFocus()' },
})
export class SearchCtrl extends FilteredList implements OnInit {
  private readonly api = inject(Api);
  private readonly config = inject(Config);
  private readonly dataLayer = inject(DataLayer);
  private readonly events = inject(Events);
  private readonly mDesign = inject(MDesign);
  private readonly user = inject(User);

  protected readonly pages = new ProductPages(from => this.getPage(from));
  protected readonly poster = IMAGES_PATHS.SEARCH_POSTER;
  /** The search text in the URL. If it is empty, the tool bar offers a search within the list. */
  protected readonly givenQuery: string = this.state.params['query'] ?? '';
  protected query: string = this.queryFromUrl;

  async ngOnInit(): Promise<void> {
    this.pages.listed = (page, from) => this.reportSearch(page, from);
    await this.config.waitForInit();
    const { url, params } = this.request();
    const http = { url: `${url}/filters`, params: { ...params } };
    const options = retryOutages(
      () => this.api.request<FilterOptions>(http, { fireAndForgot: true }),
      () => !this.destroyed.destroyed,
    );
    await this.startWithFilters([
      this.manager.getProductTagsFilter(options, this.destroyed),
      this.manager.getCategoriesFilter(options),
      this.manager.getBrandsFilter(options),
    ]);
  }

  protected get heading(): string {
    const title = this.query || this.state.params['title'] || '';
    return title ? translate('Result for “{title}”').replace('{title}', () => title) : translate('All results');
  }

  /**
   * Returns the search text from the URL. If the shopper chose a brand among the suggestions, the typed text is stored
   * among the URL's filters.
   */
  private get queryFromUrl(): string {
    return this.givenQuery || (this.state.params['filters']?.queryInBrand ?? '');
  }

  /** Also updates the search text, because the new filters in the URL may contain another one (see `queryFromUrl`). */
  override uiOnParamsChanged(changed: RawParams, transition: Transition): Promise<void> {
    if (!this.manager.isOwnUrlChange(transition)) {
      delete this.otherFilters['queryInBrand'];
      this.query = this.queryFromUrl;
    }
    return super.uiOnParamsChanged(changed, transition);
  }

  /** Searches within the list. A text that is too short ends that search. */
  protected searchWithin(text: string): void {
    const query = text.length < SHORTEST ? '' : text;
    if (!query && !this.query) return;
    this.query = this.otherFilters['queryInBrand'] = query;
    void this.resetProducts();
  }

  protected missingProductPopup(): void {
    const load = () => import('./missing-product/missing-product').then(m => m.MissingProduct);
    quietly(this.mDesign.dialog({ load, inputs: { query: this.query } }));
  }

  /** Closes the phone's keyboard when the shopper taps the results. */
  protected removeKeyboardFocus(): void {
    const { activeElement } = document;
    if (activeElement?.matches('#search input')) (activeElement as HTMLElement).blur();
  }

  private async getPage(from: number): Promise<ProductPage> {
    const { url, params: search } = this.request();
    const params: SearchParams = { ...search, from, size: PAGE_SIZE };
    for (const filter of this.filters) filter.parse(params);
    const boosts = [await this.user.getPurchasesSortBoost(), this.tagSortBoost].filter(boost => !!boost);
    if (boosts.length) params.sortBoosts = boosts;
    return this.api.request<ProductPage>({ url, params: { ...params } }, { ownLoading: true });
  }

  private reportSearch({ products, total }: ProductPage, from: number): void {
    const { query } = this;
    if (!from) this.dataLayer.push(EVENTS.SEARCH, { data: { query, results: total } });
    const [productTags, categoryFilters, brandFilters] = this.filters.map(selectedNames);
    this.events.emit('productSearch', {
      query,
      productIds: products.slice(0, 6).map(({ id }) => id),
      filters: { productTags, categoryFilters, brandFilters },
    });
  }

  /** Returns the URL and the parameters that all requests of this search have in common. */
  private request() {
    const { language, retailer } = this.config;
    const request = searchRequest(this.query, { languageId: language.id, settings: retailer?.settings });
    const { must } = request.params.filters;
    const { filter } = this.state.params;
    if (filter === 'specials') must!.exists!.push('branch.specials');
    else if (filter && filter !== 'all') must!.term!['family.categoriesPaths.id'] = filter;
    return request;
  }
}

const selectedNames = ({ items, selected }: SideFilter): string[] =>
  selected.flatMap(id => items.find(({ value }) => value === id) ?? []).map(item => name(item.names, item.field));
