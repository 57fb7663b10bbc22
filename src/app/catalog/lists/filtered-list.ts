import { DestroyRef, Directive, inject, viewChild } from '@angular/core';
import { RawParams, StateService, Transition } from '@uirouter/angular';
import { Places } from '../../frame/routing/places';
import { FiltersManager, Sorter } from '../filters/filters-manager';
import type { ListPages } from './list-pages';
import type { SortBoost } from './search-params';
import type { SideFilter } from '../filters/side-filter';
import { ToolBar } from '../filters/tool-bar/tool-bar';

/** What the screens share that show a list under a tool bar: the list, the filters and the address in step. */
@Directive()
export abstract class FilteredList {
  protected readonly destroyed = inject(DestroyRef);
  protected readonly manager = inject(FiltersManager);
  protected readonly state = inject(StateService);

  protected abstract readonly pages: Pick<ListPages, 'start' | 'reset'>;
  private readonly toolBar = viewChild.required(ToolBar);
  protected filters: SideFilter[] = [];
  protected orderProductsBy: Sorter = this.state.params['sort'] ?? {};

  /** What else the address keeps among the filters. */
  protected readonly otherFilters: Record<string, unknown> = {};

  private readonly places = inject(Places);
  /** What was selected in the list to which the shopper came back. */
  private readonly kept = this.places.kept(FilteredList) as number[][] | undefined;

  constructor() {
    this.places.keep(FilteredList, () => this.filters.map(({ selected }) => selected), this.destroyed);
  }

  /** Loads the list as the address wants it. */
  protected async show(filters: SideFilter[]): Promise<void> {
    this.filters = filters;
    await this.manager.setFiltersFromUrl(filters, this.state.params['filters']);
    // The shopper may have left while the screen waited.
    if (this.destroyed.destroyed) return;
    this.destroyed.onDestroy(() => filters.forEach(filter => (filter.changed = undefined)));
    for (const filter of filters) filter.changed = () => this.resetProducts();
    const loading = this.pages.start();
    // It may be without what the whole shop is filtered by.
    if (!loading) this.kept?.forEach((selected, at) => (filters[at].selected = selected));
    await loading;
  }

  /** "Back" and links may change only the filters or the order. */
  async uiOnParamsChanged(changed: RawParams, transition: Transition): Promise<void> {
    if (this.manager.isOwnChange(transition) || !('filters' in changed || 'sort' in changed)) return;
    const { filters, sort } = this.state.params;
    this.orderProductsBy = sort ?? {};
    await this.manager.setFiltersFromUrl(this.filters, filters);
    await this.reload();
  }

  protected resetProducts(): Promise<void> {
    void this.manager.setFiltersToUrl(this.filters, this.orderProductsBy, this.otherFilters);
    return this.reload();
  }

  private reload(): Promise<void> {
    this.toolBar().scrollToList();
    return this.pages.reset();
  }

  /** The tags whose products come first, and whose icons the tiles show. */
  protected get boostProductTags(): readonly number[] | undefined {
    return this.tags?.selected;
  }

  protected get tagBoost(): SortBoost | undefined {
    return this.tags && this.manager.getProductTagsSortBoost(this.tags);
  }

  private get tags(): SideFilter | undefined {
    return this.filters.find(({ name }) => name === 'productTag');
  }
}
