import { merged } from '../../frame/json';
import type { SearchParams } from '../lists/search-params';

export const SPECIALS = '/v2/retailers/:rid/branches/:bid/specials';
/**
 * In the first minute after the page was opened, requests for specials contain the time of opening instead of the
 * current time. So they equal the requests that `first-requests.ts` has already sent, and the app can use the responses
 * to those.
 */
const STARTING_MS = 60_000;

/** Creates the request for the specials that are valid now. `params` override the default values. */
export const offersRequest = (params: SearchParams, shop: { showCouponsSpecials?: boolean }) => ({
  url: SPECIALS,
  params: merged(
    { filters: runningOffersFilter(shop), sort: [{ priority: 'desc' }, { sort: 'asc' }, { id: 'desc' }] },
    params,
  ),
});

/** Creates the request for one special with a page of its products. */
export const offerRequest = (id: number | string, params: Record<string, unknown> = {}) => ({
  url: `${SPECIALS}/${id}`,
  params,
});

export function runningOffersFilter({ showCouponsSpecials }: { showCouponsSpecials?: boolean }) {
  const { timeOrigin } = performance;
  const age = Date.now() - timeOrigin;
  const now = new Date(age >= 0 && age < STARTING_MS ? timeOrigin : Date.now());
  const term = { displayOnWeb: true, ...(!showCouponsSpecials && { isCoupon: false }) };
  return { must: { lessThan: { startDate: now }, greaterThan: { endDate: now }, term } };
}
