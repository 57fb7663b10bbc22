import type { DeliveryMode } from '../../areas/delivery-mode';
import type { Session } from '../../account/session';
import type { RetailerSettings } from '../../frame/config/types';
import { tryParseJson } from '../../frame/json';
import { PRODUCT_TAG_ID } from '../../product/enums';

const { EXPRESS_DELIVERY, EBT_ELIGIBLE, EBT_CASH_ELIGIBLE } = PRODUCT_TAG_ID;

/** While the shopper wants express delivery, its tag can't be switched off. */
export const isTagLocked = (id: number, { isExpress }: DeliveryMode): boolean => id === EXPRESS_DELIVERY && isExpress;

/** The retailer may offer the tags of EBT cards to some shoppers only, and then never that of EBT cash. */
export function isTagOffered(id: number, retailer: RetailerSettings | undefined, session: Session): boolean {
  const allowed = tryParseJson<number[]>(retailer?.settings.eBTAllowedUsers, []);
  if (!allowed.length) return true;
  const shopper = session.getUserLoginData()?.uid;
  return id !== EBT_CASH_ELIGIBLE && (id !== EBT_ELIGIBLE || allowed.some(each => Number(each) === shopper));
}
