import { Injectable, inject } from '@angular/core';
import { Api } from '../../frame/api/api';
import type { ByLanguage } from '../../frame/config/settings';
import { QvProductTags } from '../../product/product-tags';

/** A group of product tags in the dialog that filters the whole shop. */
export interface FilterGroup {
  productTags: { productTagId: number; isDisabled?: boolean }[];
  /** Name, description and icon. Only groups that the retailer has made have them. */
  languages?: ByLanguage<{ displayName?: string; description?: string; iconResourceUrl?: string }>;
  /** Whether the group belongs to "All filters", the last section of the dialog. */
  isAll?: boolean;
  isFirstAll?: boolean;
}

interface GroupsPage {
  total: number;
  permanentViewFilterGroups: FilterGroup[];
}

const VISIBLE_GROUPS = 4;
const GROUP_SIZE = 9;
/** The size of the first group in the section "All filters" if groups of the retailer stand above it. */
const FIRST_GROUP_SIZE = 7;

/**
 * Loads the tags that can filter the whole shop, in groups. First come the groups that the retailer has made. Below
 * them, the section "All filters" lists all tags, also in groups.
 */
@Injectable({ providedIn: 'root' })
export class PermanentFiltersGroups {
  private readonly api = inject(Api);
  private readonly tags = inject(QvProductTags);

  /** Resolves when the first groups and tags are loaded. The result's `get` loads the others when they are needed. */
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
    /** Returns how many tags the first `count` groups of the section "All filters" contain. */
    const countTagsBefore = (count: number) =>
      Math.min(Math.max(count * GROUP_SIZE - (GROUP_SIZE - firstSize), 0), tags.total);

    return {
      async get(from, size) {
        const end = Math.min(from + size, total);
        const [own, ids] = await Promise.all([
          takeOrLoadRange(groups.permanentViewFilterGroups, from, Math.min(end, groups.total), async (from, size) => {
            return (await getGroups(from, size)).permanentViewFilterGroups;
          }),
          takeOrLoadRange(
            tags.productTags,
            countTagsBefore(from - groups.total),
            countTagsBefore(end - groups.total),
            async (from, size) => (await getTags(from, size)).productTags,
          ),
        ]);
        const first = Math.max(from - groups.total, 0);
        const all: FilterGroup[] = [];
        for (let group = first; group < end - groups.total; group++) {
          const [start, stop] = [group, group + 1].map(count => countTagsBefore(count) - countTagsBefore(first));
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

/** Returns the entries from `start` to `end`. Takes as many as possible from `held`, and loads the others. */
async function takeOrLoadRange<T>(
  held: T[],
  start: number,
  end: number,
  load: (from: number, size: number) => Promise<T[]>,
): Promise<T[]> {
  const missing = Math.max(start, held.length);
  return [...held.slice(start, Math.max(start, end)), ...(missing < end ? await load(missing, end - missing) : [])];
}
