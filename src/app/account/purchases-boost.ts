import type { RetailerSettings } from '../frame/config/types';
import { SEARCH_SORT_BOOST_TYPES } from '../product/enums';

/** Puts first what the shopper has bought before, where the retailer wants that. */
export function purchasesBoost(retailer?: RetailerSettings, uid?: number) {
  if (!retailer?.isUserPurchasesPersonalizationActive || !uid) return undefined;
  return {
    sortType: SEARCH_SORT_BOOST_TYPES.USER_LAST_PURCHASED_PRODUCTS,
    topPriority: JSON.stringify([{ id: uid }]),
  };
}
