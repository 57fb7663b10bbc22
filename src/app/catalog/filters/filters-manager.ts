import { DestroyRef, Injectable, inject } from '@angular/core';
import { StateService, Transition } from '@uirouter/angular';
import { Session } from '../../account/session';
import { DeliveryMode } from '../../areas/delivery-mode';
import { Config } from '../../frame/config/config';
import { name } from '../../frame/filters/name';
import { translate } from '../../frame/filters/translate';
import { quietly } from '../../frame/quietly';
import { SEARCH_SORT_BOOST_TYPES } from '../../product/enums';
import { PermanentFilters } from '../../product/permanent-filters';
import { QvProductTags } from '../../product/product-tags';
import type { FilterOptions, SortBoost } from '../lists/search-params';
import type { FilterItem, SideFilter } from './side-filter';
import { addTagClauses } from './tag-clauses';
import { isTagLocked, isTagOffered } from './tag-rules';

/** The field by which a list is sorted, and the direction. */
export interface Sorter {
  name?: string;
  isDesc?: boolean;
}

export type UrlFilters = Record<string, unknown> | null | undefined;

type Options = Promise<FilterOptions>;

/** Creates the filters of lists, reads their selection from the URL, and writes it there. */
@Injectable({ providedIn: 'root' })
export class FiltersManager {
  private readonly config = inject(Config);
  private readonly delivery = inject(DeliveryMode);
  private readonly permanent = inject(PermanentFilters);
  private readonly state = inject(StateService);
  private readonly tags = inject(QvProductTags);
  private readonly session = inject(Session);

  getFamiliesFilter(options: Options): SideFilter {
    const items = ({ families = [] }: FilterOptions) =>
      families.map(({ id, names, count }) => ({ value: id, names, field: 'name', count }));
    return this.create('family', 'Type', 'family.id', options, items);
  }

  getBrandsFilter(options: Options, field = 'brand.id'): SideFilter {
    return this.create('brand', 'Brand', field, options, ({ brands }) => toFilterItems(brands));
  }

  getCategoriesFilter(options: Options, field = 'family.categoriesPaths.id'): SideFilter {
    return this.create('category', 'Category', field, options, this.getCategoriesFilterPlain);
  }

  getSupervisionsFilter(options: Options, field = 'supervisions.id'): SideFilter {
    return this.create('supervisions', 'Supervisions', field, options, ({ supervisions }) =>
      toFilterItems(supervisions),
    );
  }

  getTypesFilter(options: Options, field = 'types.id'): SideFilter {
    return this.create('types', 'Types', field, options, this.getTypesFilterPlain);
  }

  readonly getCategoriesFilterPlain = ({ categories }: FilterOptions): FilterItem[] => toFilterItems(categories);

  readonly getTypesFilterPlain = ({ tags = [] }: FilterOptions): FilterItem[] =>
    tags.map(({ id, name, count }) => ({
      value: id,
      count,
      get names() {
        return translate(name);
      },
    }));

  /**
   * Returns the filter for product tags. When the tags that filter the whole shop change, the filter selects the same
   * tags, until `until` is destroyed.
   */
  getProductTagsFilter(
    options: Options,
    until: DestroyRef,
    { isSpecials = false, withCounts = false } = {},
  ): SideFilter {
    const { config } = this;
    const filter: SideFilter = {
      name: 'productTag',
      title: () => {
        const { retailer, language } = config;
        return retailer?.permanentViewFiltersTexts?.[language.id]?.sideFiltersTitle || translate('Diet type');
      },
      items: [],
      selected: [],
      notInclusive: true,
      isLocked: id => isTagLocked(id, this.delivery),
      get isPermanent() {
        return !!config.retailer?.isPermanentViewFiltersActive;
      },
      parse: params => addTagClauses(params, filter.selected, isSpecials),
    };
    const createTagItem = async ({ id, count }: { id: number; count?: number }): Promise<FilterItem> => {
      const names = (await this.tags.getLocalProductTag(id))?.languages;
      return { value: id, names, field: 'displayName', icons: names, ...(withCounts && { count }) };
    };
    /** Adds the tags that filter the whole shop, even if no product of this list has them. */
    const addPermanentTags = async (items: FilterItem[]) => {
      const ids = filter.isPermanent ? this.permanent.productTags : [];
      const missing = ids.filter(id => !items.some(({ value }) => value === id));
      return [...items, ...(await Promise.all(missing.map(id => createTagItem({ id, count: 0 }))))];
    };
    void this.loadFilterItems(filter, options, async ({ productTags = [] }) => {
      await config.waitForInit();
      const offered = productTags.filter(({ id }) => isTagOffered(id, config.retailer, this.session));
      const items = await Promise.all(offered.map(createTagItem));
      return addPermanentTags(items.filter(({ names }) => name(names, 'displayName')));
    });
    const applyPermanentTags = async () => {
      const { productTags } = this.permanent;
      const isSame =
        productTags.length === filter.selected.length && productTags.every(id => filter.selected.includes(id));
      if (!filter.isPermanent || isSame) return;
      filter.selected = [...productTags];
      filter.items = await addPermanentTags(filter.items);
      await filter.changed?.();
    };
    this.permanent.subscribe(applyPermanentTags, until);
    return filter;
  }

  /** Returns the search parameters that put products with the selected tags first. */
  getProductTagsSortBoost({ selected }: SideFilter): SortBoost | undefined {
    if (!selected.length) return undefined;
    const topPriority = JSON.stringify(selected.map(id => ({ id })));
    return { sortType: SEARCH_SORT_BOOST_TYPES.PRODUCT_TAGS, topPriority };
  }

  /** Selects the values that the URL names, and the tags that filter the whole shop. */
  async setFiltersFromUrl(filters: readonly SideFilter[], url: UrlFilters): Promise<void> {
    await this.config.waitForInit();
    for (const filter of filters) {
      const toFilterValue = (text: unknown) =>
        filter.items.find(({ word }) => word && word === text)?.value ?? Number(text);
      const values = [url?.[filter.name] ?? []].flat().map(toFilterValue).filter(Number.isInteger);
      const stored = filter.isPermanent ? this.permanent.productTags : [];
      filter.selected = [...new Set([...values, ...stored])];
    }
  }

  /** Writes the selection into the URL, and also the sort order if `sorter` is given. */
  async setFiltersToUrl(
    filters: readonly SideFilter[],
    sorter?: Sorter,
    others: Record<string, unknown> = {},
  ): Promise<void> {
    const selection = Object.fromEntries(
      filters.map(({ name, selected, items, isLocked }) => {
        // Leaves out the tag that express delivery sets. Otherwise, the URL would select it in scheduled mode, too.
        const own = selected.filter(id => !isLocked?.(id));
        const values = own.map(id => items.find(({ value }) => value === id)?.word ?? id);
        return [name, values.length ? values : null];
      }),
    );
    const all = Object.entries({ ...this.state.params['filters'], ...others, ...selection }).filter(
      ([, value]) => value,
    );
    const params = {
      filters: all.length ? Object.fromEntries(all) : null,
      ...(sorter && { sort: sorter.name ? sorter : null }),
    };
    await this.state.go('.', params, { location: 'replace', custom: OWN });
  }

  /** Whether `setFiltersToUrl` has caused this change of the URL. If so, the list needn't be reloaded. */
  isOwnUrlChange(transition: Transition): boolean {
    return transition.options().custom === OWN;
  }

  private create(
    name: string,
    title: string,
    field: string,
    options: Options,
    items: (options: FilterOptions) => FilterItem[],
  ): SideFilter {
    const filter: SideFilter = {
      name,
      title: () => translate(title),
      items: [],
      selected: [],
      parse: params => {
        if (!filter.selected.length) return;
        const must = ((params.filters ??= {}).must ??= {});
        (must.term ??= {})[field] = [...filter.selected];
      },
    };
    void this.loadFilterItems(filter, options, items);
    return filter;
  }

  private async loadFilterItems(
    filter: SideFilter,
    options: Options,
    items: (options: FilterOptions) => FilterItem[] | Promise<FilterItem[]>,
  ): Promise<void> {
    const found = await quietly(options.then(items));
    if (found) this.offer(filter, found);
  }

  /**
   * Sets the values that the shopper can choose from. Deselects values that are no longer among them, except tags that
   * filter the whole shop. If any value was deselected, calls `filter.changed` to reload the list, and returns true.
   */
  offer(filter: SideFilter, items: FilterItem[]): boolean {
    filter.items = items;
    const isForWholeShop = (id: number) => !!filter.isPermanent && this.permanent.hasProductTagFilter(id);
    const known = filter.selected.filter(id => isForWholeShop(id) || filter.items.some(({ value }) => value === id));
    if (known.length === filter.selected.length) return false;
    filter.selected = known;
    void filter.changed?.();
    return true;
  }
}

const OWN = { isOwn: true };

const toFilterItems = (all: FilterOptions['brands'] = []): FilterItem[] =>
  all.map(({ id, names, count }) => ({ value: id, names, count }));
