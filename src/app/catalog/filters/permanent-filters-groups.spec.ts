import { TestBed } from '@angular/core/testing';
import { Api } from '../../frame/api/api';
import { FilterGroup, PermanentFiltersGroups } from './permanent-filters-groups';

/** Mocks a back end that has this many groups and tags. */
function setUp(groups: number, tags: number) {
  const asked: string[] = [];
  const request = async ({ url, params: { from, size } }: { url: string; params: { from: number; size: number } }) => {
    const isGroups = url.endsWith('groups');
    const total = isGroups ? groups : tags;
    asked.push(`${isGroups ? 'groups' : 'tags'} ${from}+${size}`);
    const ids = Array.from({ length: Math.max(0, Math.min(size, total - from)) }, (_, at) => from + at);
    if (!isGroups) return { total, productTags: ids.map(id => ({ id, languages: {} })) };
    return { total, permanentViewFilterGroups: ids.map(id => ({ productTags: [{ productTagId: -1 - id }] })) };
  };
  TestBed.configureTestingModule({ providers: [{ provide: Api, useValue: { request } }] });
  return { asked, source: TestBed.inject(PermanentFiltersGroups).create() };
}

const idsOf = ({ productTags }: FilterGroup) => productTags.map(({ productTagId }) => productTagId);

it.each([
  { groups: 2, tags: 20, sizes: [1, 1, 7, 9, 4] },
  { groups: 0, tags: 9, sizes: [9] },
  { groups: 0, tags: 10, sizes: [9, 1] },
  { groups: 1, tags: 7, sizes: [1, 7] },
  { groups: 3, tags: 0, sizes: [1, 1, 1] },
  { groups: 0, tags: 0, sizes: [] },
  { groups: 10, tags: 60, sizes: [...Array(10).fill(1), 7, 9, 9, 9, 9, 9, 8] },
])('shows the retailer’s $groups groups first, and then all $tags filters', async ({ groups, tags, sizes }) => {
  const source = await setUp(groups, tags).source;
  for (const step of [1, 3, 4]) {
    const all: FilterGroup[] = [];
    for (let total = Infinity; all.length < total;) {
      const page = await source.get(all.length, step);
      total = page.total;
      expect(total).toBe(sizes.length);
      all.push(...page.groups);
    }
    expect(all.map(group => group.productTags.length)).toEqual(sizes);
    expect(all.slice(groups).flatMap(idsOf)).toEqual(Array.from({ length: tags }, (_, id) => id));
    expect(all.findIndex(({ isFirstAll }) => isFirstAll)).toBe(tags ? groups : -1);
  }
});

it('requests only filters that aren’t loaded yet', async () => {
  const { asked, source } = setUp(9, 60);
  const { get } = await source;
  expect(asked).toEqual(['groups 0+8', 'tags 0+36']);
  await get(0, 8);
  expect(asked).toHaveLength(2);
  await get(7, 3);
  expect(asked.splice(2)).toEqual(['groups 8+1']);
  // The fifth group of "All filters" contains the 35th to the 43rd tag. The first 36 tags are already loaded.
  await get(13, 1);
  expect(asked.splice(2)).toEqual(['tags 36+7']);
});
