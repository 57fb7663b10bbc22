import { merged } from '../../frame/json';
import type { SearchParams } from '../lists/search-params';

export const SPECIALS = '/v2/retailers/:rid/branches/:bid/specials';
/** So long the specials' time is that of the page's start, so that they are the ones that the start page asked for. */
const STARTING_MS = 60_000;

/** For the specials that run now. The caller's values win over those that every query has. */
export const offersRequest = (params: SearchParams, shop: { showCouponsSpecials?: boolean }) => ({
  url: SPECIALS,
  params: merged(
    { filters: runningOffers(shop), sort: [{ priority: 'desc' }, { sort: 'asc' }, { id: 'desc' }] },
    params,
  ),
});

/** For one special, with a page of its products. */
export const offerRequest = (id: number | string, params: Record<string, unknown> = {}) => ({
  url: `${SPECIALS}/${id}`,
  params,
});

export function runningOffers({ showCouponsSpecials }: { showCouponsSpecials?: boolean }) {
  const { timeOrigin } = performance;
  const age = Date.now() - timeOrigin;
  const now = new Date(age >= 0 && age < STARTING_MS ? timeOrigin : Date.now());
  const term = { displayOnWeb: true, ...(!showCouponsSpecials && { isCoupon: false }) };
  return { must: { lessThan: { startDate: now }, greaterThan: { endDate: now }, term } };
}
