import { Injectable, inject } from '@angular/core';
import { Api } from '../../frame/api/api';
import type { ByLanguage } from '../../frame/config/settings';
import { QvProductTags } from '../../product/product-tags';

/** Product tags that stand on one page of the dialog for filtering the whole shop. */
export interface FilterGroup {
  productTags: { productTagId: number; isDisabled?: boolean }[];
  /** Of a group that the retailer made. */
  languages?: ByLanguage<{ displayName?: string; description?: string; iconResourceUrl?: string }>;
  /** One of the groups that follow and hold every tag; the first of them has a heading. */
  isAll?: boolean;
  isFirstAll?: boolean;
}

interface GroupsPage {
  total: number;
  permanentViewFilterGroups: FilterGroup[];
}

const VISIBLE_GROUPS = 4;
const GROUP_SIZE = 9;
/** Leaves room for the heading. */
const FIRST_GROUP_SIZE = 7;

/** The retailer's groups of tags by which the whole shop can be filtered, and after them all such tags. */
@Injectable({ providedIn: 'root' })
export class PermanentFiltersGroups {
  private readonly api = inject(Api);
  private readonly tags = inject(QvProductTags);

  /** Settles with the first pages at hand. */
  async create(): Promise<PagedGroups> {
    const getGroups = (from: number, size: number) =>
      this.api.request<GroupsPage>({
        url: '/v2/retailers/:rid/permanent-view-filters/groups',
        params: { from, size },
      });
    const getTags = (from: number, size: number) =>
      this.tags.getProductTags({ from, size, isViewFilter: true, isViewFilterActive: true, isActive: true });
    const [groups, tags] = await Promise.all([
      getGroups(0, 2 * VISIBLE_GROUPS),
      getTags(0, GROUP_SIZE * VISIBLE_GROUPS),
    ]);
    const firstSize = groups.total ? FIRST_GROUP_SIZE : GROUP_SIZE;
    const total = groups.total + (tags.total ? 1 + Math.ceil(Math.max(tags.total - firstSize, 0) / GROUP_SIZE) : 0);
    /** The tags that stand in the first so many groups. */
    const tagsBefore = (count: number) =>
      Math.min(Math.max(count * GROUP_SIZE - (GROUP_SIZE - firstSize), 0), tags.total);

    return {
      async get(from, size) {
        const end = Math.min(from + size, total);
        const [own, ids] = await Promise.all([
          range(groups.permanentViewFilterGroups, from, Math.min(end, groups.total), async (from, size) => {
            return (await getGroups(from, size)).permanentViewFilterGroups;
          }),
          range(
            tags.productTags,
            tagsBefore(from - groups.total),
            tagsBefore(end - groups.total),
            async (from, size) => (await getTags(from, size)).productTags,
          ),
        ]);
        const first = Math.max(from - groups.total, 0);
        const all: FilterGroup[] = [];
        for (let group = first; group < end - groups.total; group++) {
          const [start, stop] = [group, group + 1].map(count => tagsBefore(count) - tagsBefore(first));
          const productTags = ids.slice(start, stop).map(({ id }) => ({ productTagId: id }));
          all.push({ productTags, isAll: true, isFirstAll: !group });
        }
        return { total, groups: [...own, ...all] };
      },
    };
  }
}

export interface PagedGroups {
  get(from: number, size: number): Promise<{ total: number; groups: FilterGroup[] }>;
}

/** What lies from `start` to `end`, as far as possible out of the first page. */
async function range<T>(
  held: T[],
  start: number,
  end: number,
  load: (from: number, size: number) => Promise<T[]>,
): Promise<T[]> {
  const missing = Math.max(start, held.length);
  return [...held.slice(start, Math.max(start, end)), ...(missing < end ? await load(missing, end - missing) : [])];
}
