import type { RetailerSettings } from '../frame/config/types';
import { SEARCH_SORT_BOOST_TYPES } from '../product/enums';

/**
 * Returns the search parameters that rank products higher if the shopper has bought them before. Returns undefined for
 * a guest, or if the retailer doesn't want that.
 */
export function boostPastPurchases(retailer?: RetailerSettings, uid?: number) {
  if (!retailer?.isUserPurchasesPersonalizationActive || !uid) return undefined;
  return {
    sortType: SEARCH_SORT_BOOST_TYPES.USER_LAST_PURCHASED_PRODUCTS,
    topPriority: JSON.stringify([{ id: uid }]),
  };
}
