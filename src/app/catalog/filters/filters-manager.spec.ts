import { DestroyRef } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { StateService } from '@uirouter/angular';
import { ChosenArea } from '../../areas/chosen-area';
import { DeliveryMode } from '../../areas/delivery-mode';
import { Session } from '../../account/session';
import { Config } from '../../frame/config/config';
import { FiltersManager } from './filters-manager';
import { TagClauses } from './tag-clauses';
import { PermanentFilters } from '../../product/permanent-filters';
import { QvProductTags } from '../../product/product-tags';
import type { FilterOptions, SearchParams } from '../lists/search-params';

const settled = () => new Promise(resolve => setTimeout(resolve));

function setUp({ stored = [] as number[], isActive = true, eBTAllowedUsers = '' } = {}) {
  localStorage.clear();
  localStorage.setItem('zentaro-permanentFilters', JSON.stringify({ 1: stored }));
  const go = vi.fn(async () => undefined);
  const state = { params: {} as Record<string, unknown>, go };
  const retailer = { isPermanentViewFiltersActive: isActive, settings: { eBTAllowedUsers } };
  const tags = { getLocalProductTag: async (id: number) => ({ id, languages: { 2: { displayName: `tag ${id}` } } }) };
  TestBed.configureTestingModule({
    providers: [
      ...[ChosenArea, Config].map(provide => ({
        provide,
        useValue: { retailer, language: { id: 2 }, waitForInit: async () => true },
      })),
      { provide: StateService, useValue: state },
      { provide: QvProductTags, useValue: tags },
      { provide: Session, useValue: { getUserLoginData: () => ({ uid: 5 }) } },
    ],
  });
  const manager = TestBed.inject(FiltersManager);
  const tagFilter = (options: FilterOptions = {}, isSpecials = false) =>
    manager.getProductTagsFilter(Promise.resolve(options), TestBed.inject(DestroyRef), { isSpecials });
  return { manager, state, tagFilter, permanent: TestBed.inject(PermanentFilters) };
}

const productClause = (id: number) => ({ term: { productTags: id, globalProductTags: id } });
const specialClause = (id: number) => ({ term: { 'branch.productsData.productTags.id': id } });

it.each([
  [
    'products',
    {
      isSpecials: false,
      express: productClause(1088),
      other: { ...productClause(2), filters: [{ mustNot: { term: { viewFilterProductTags: 2 } } }] },
    },
  ],
  [
    'specials',
    {
      isSpecials: true,
      express: specialClause(1088),
      other: {
        ...specialClause(2),
        filters: [{ mustNot: { term: { 'branch.productsData.viewFilterProductTags': 2 } } }],
      },
    },
  ],
])('requests only %s with the selected tags', async (_, { isSpecials, express, other }) => {
  const { tagFilter } = setUp({ stored: [1088, 2] });
  const filter = tagFilter({}, isSpecials);
  const untouched: SearchParams = {};
  filter.parse(untouched);
  expect(untouched).toEqual({});
  filter.selected = [1088, 2];
  const expected = {
    isExpressDeliveryMode: true,
    filters: { must: { term: { a: 1 }, filters: [{ should: express }, { should: other }] } },
  };
  const params = (): SearchParams => ({ filters: { must: { term: { a: 1 } } } });
  const selected = params();
  filter.parse(selected);
  expect(selected).toEqual(expected);
  expect(await TestBed.inject(TagClauses).parsePermanentProductTags(params(), isSpecials)).toEqual(expected);
  filter.selected = [2];
  filter.parse(selected);
  expect(selected.isExpressDeliveryMode).toBe(false);
});

it('ignores stored filters for the whole shop if the retailer has disabled such filters', async () => {
  setUp({ stored: [2], isActive: false });
  expect(await TestBed.inject(TagClauses).parsePermanentProductTags({})).toEqual({});
});

it('a product list uses the filters in its URL and those for the whole shop', async () => {
  const { manager, tagFilter } = setUp({ stored: [5, 9] });
  const [tags, brands] = [tagFilter({ productTags: [] }), manager.getBrandsFilter(new Promise(() => undefined))];
  await manager.setFiltersFromUrl([tags, brands], { productTag: [9, 3], brand: 'x', other: 1 });
  expect(tags.selected).toEqual([9, 3, 5]);
  expect(brands.selected).toEqual([]);
  expect(manager.getProductTagsSortBoost(tags)).toEqual({ sortType: 9, topPriority: '[{"id":9},{"id":3},{"id":5}]' });
  expect(manager.getProductTagsSortBoost(brands)).toBeUndefined();
});

it('writes the selected filters and the sort order into the URL', async () => {
  const { manager, state } = setUp();
  const brands = manager.getBrandsFilter(new Promise(() => undefined));
  brands.selected = [4];
  state.params['filters'] = { queryInBrand: 'milk', brand: [1] };
  await manager.setFiltersToUrl([brands], { name: 'price', isDesc: true });
  brands.selected = [];
  state.params['filters'] = { brand: [4] };
  await manager.setFiltersToUrl([brands], {});
  expect(state.go.mock.calls.map(([, params]: unknown[]) => params)).toEqual([
    { filters: { queryInBrand: 'milk', brand: [4] }, sort: { name: 'price', isDesc: true } },
    { filters: null, sort: null },
  ]);
});

it('leaves the filter for express products out of the URL if express delivery is selected', async () => {
  const { manager, state, tagFilter } = setUp({ stored: [5] });
  const isExpress = vi.spyOn(TestBed.inject(DeliveryMode), 'isExpress', 'get').mockReturnValue(true);
  const tags = tagFilter();
  tags.selected = [3, 5, 1088];
  await manager.setFiltersToUrl([tags]);
  isExpress.mockReturnValue(false);
  await manager.setFiltersToUrl([tags]);
  expect(state.go.mock.calls.map(([, params]: unknown[]) => params)).toEqual([
    { filters: { productTag: [3, 5] } },
    { filters: { productTag: [3, 5, 1088] } },
  ]);
});

it('deselects a filter from the URL if no product in the list matches it', async () => {
  const { manager, tagFilter } = setUp({ stored: [7] });
  const filter = tagFilter({ productTags: [{ id: 3 }] });
  filter.changed = vi.fn();
  await manager.setFiltersFromUrl([filter], { productTag: [3, 99] });
  await settled();
  expect(filter.selected).toEqual([3, 7]);
  expect(filter.items.map(({ value }) => value)).toEqual([3, 7]);
  expect(filter.changed).toHaveBeenCalledTimes(1);
});

it.each([
  [
    'shows the EBT filters to everybody if the retailer hasn’t restricted them',
    { eBTAllowedUsers: '', offered: [1, 2560, 5364] },
  ],
  [
    'shows the EBT filters to everybody if the retailer’s list of shoppers is empty',
    { eBTAllowedUsers: '[]', offered: [1, 2560, 5364] },
  ],
  ['hides the EBT filters from a shopper who isn’t on the retailer’s list', { eBTAllowedUsers: '[8]', offered: [1] }],
  ['shows a shopper on the retailer’s list no filter for EBT cash', { eBTAllowedUsers: '[5,8]', offered: [1, 2560] }],
])('%s', async (_, { offered, ...settings }) => {
  const filter = setUp(settings).tagFilter({ productTags: [{ id: 1 }, { id: 2560 }, { id: 5364 }] });
  await settled();
  expect(filter.items.map(({ value }) => value)).toEqual(offered);
});

it('adding a filter for the whole shop reloads the open product list', async () => {
  const { tagFilter, permanent } = setUp({ stored: [1] });
  const filter = tagFilter({ productTags: [{ id: 1 }] });
  filter.selected = [1, 4];
  let loaded = false;
  filter.changed = async () => {
    await settled();
    loaded = true;
  };
  await permanent.addProductTagFilter(2);
  expect(loaded).toBe(true);
  expect(filter.selected).toEqual([1, 2]);
  expect(filter.items.map(({ value }) => value)).toEqual([1, 2]);
});
