import type { Banner } from '../../frame/config/types';

const compareBySort = (a: Banner, b: Banner) => (a.sort ?? 0) - (b.sort ?? 0);

/**
 * Returns the banners that are active now, in the retailer's order. If there are none, returns the first of all
 * banners, so that the carousel isn't empty.
 */
export function activeBannersOrFirst(all: readonly Banner[] = [], now = new Date()): Banner[] {
  const sorted = [...all].sort(compareBySort);
  const current = sorted.filter(({ activeStartDate: from, activeEndDate: to, isActive }) =>
    from && to ? new Date(from) <= now && now < new Date(to) : !from && !to && isActive,
  );
  return current.length ? current : sorted.slice(0, 1);
}
