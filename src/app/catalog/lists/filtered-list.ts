import { DestroyRef, Directive, inject, viewChild } from '@angular/core';
import { RawParams, StateService, Transition } from '@uirouter/angular';
import { Places } from '../../frame/routing/places';
import { FiltersManager, Sorter } from '../filters/filters-manager';
import type { ListPages } from './list-pages';
import type { SortBoost } from './search-params';
import type { SideFilter } from '../filters/side-filter';
import { ToolBar } from '../filters/tool-bar/tool-bar';

/**
 * Base class of the screens whose list can be filtered in the tool bar. Keeps the list, its filters and the URL in
 * step.
 */
@Directive()
export abstract class FilteredList {
  protected readonly destroyed = inject(DestroyRef);
  protected readonly manager = inject(FiltersManager);
  protected readonly state = inject(StateService);

  protected abstract readonly pages: Pick<ListPages, 'start' | 'reset'>;
  private readonly toolBar = viewChild.required(ToolBar);
  protected filters: SideFilter[] = [];
  protected orderProductsBy: Sorter = this.state.params['sort'] ?? {};

  /** Other entries for the URL's `filters` parameter, which no filter of the tool bar manages. */
  protected readonly otherFilters: Record<string, unknown> = {};

  private readonly places = inject(Places);
  /** If the shopper has come back to this screen, the values that were selected in each filter when they left it. */
  private readonly kept = this.places.getKept(FilteredList) as number[][] | undefined;

  constructor() {
    this.places.keepOnLeave(FilteredList, () => this.filters.map(({ selected }) => selected), this.destroyed);
  }

  /** Selects the values that the URL names, and loads the list, unless it has been restored. */
  protected async startWithFilters(filters: SideFilter[]): Promise<void> {
    this.filters = filters;
    await this.manager.setFiltersFromUrl(filters, this.state.params['filters']);
    // The shopper may have left the screen meanwhile.
    if (this.destroyed.destroyed) return;
    this.destroyed.onDestroy(() => filters.forEach(filter => (filter.changed = undefined)));
    for (const filter of filters) filter.changed = () => this.resetProducts();
    const loading = this.pages.start();
    // If `start` returns undefined, the list has been restored as the shopper left it. So restores the filters that
    // were selected then. `setFiltersFromUrl` has also selected the shop-wide filters, which the restored list may not
    // use.
    if (!loading) this.kept?.forEach((selected, at) => (filters[at].selected = selected));
    await loading;
  }

  /**
   * Called when the URL's parameters change, but the screen stays. Reloads the list if "back" or a link has changed the
   * filters or the sort order.
   */
  async uiOnParamsChanged(changed: RawParams, transition: Transition): Promise<void> {
    if (this.manager.isOwnUrlChange(transition) || !('filters' in changed || 'sort' in changed)) return;
    const { filters, sort } = this.state.params;
    this.orderProductsBy = sort ?? {};
    await this.manager.setFiltersFromUrl(this.filters, filters);
    await this.scrollUpAndReload();
  }

  protected resetProducts(): Promise<void> {
    void this.manager.setFiltersToUrl(this.filters, this.orderProductsBy, this.otherFilters);
    return this.scrollUpAndReload();
  }

  private scrollUpAndReload(): Promise<void> {
    this.toolBar().scrollBackToList();
    return this.pages.reset();
  }

  /** The selected tags. Each product's tile shows the icon of one tag, if possible one of these. */
  protected get boostProductTags(): readonly number[] | undefined {
    return this.tagFilter?.selected;
  }

  protected get tagSortBoost(): SortBoost | undefined {
    return this.tagFilter && this.manager.getProductTagsSortBoost(this.tagFilter);
  }

  private get tagFilter(): SideFilter | undefined {
    return this.filters.find(({ name }) => name === 'productTag');
  }
}
