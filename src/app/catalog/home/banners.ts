import type { Banner } from '../../frame/config/types';

const bySort = (a: Banner, b: Banner) => (a.sort ?? 0) - (b.sort ?? 0);

/** Those for now, in their order. The slider isn't left empty: when none is for now, it shows the first. */
export function currentBanners(all: readonly Banner[] = [], now = new Date()): Banner[] {
  const sorted = [...all].sort(bySort);
  const current = sorted.filter(({ activeStartDate: from, activeEndDate: to, isActive }) =>
    from && to ? new Date(from) <= now && now < new Date(to) : !from && !to && isActive,
  );
  return current.length ? current : sorted.slice(0, 1);
}
