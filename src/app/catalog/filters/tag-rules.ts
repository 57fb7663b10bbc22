import type { DeliveryMode } from '../../areas/delivery-mode';
import type { Session } from '../../account/session';
import type { RetailerSettings } from '../../frame/config/types';
import { tryParseJson } from '../../frame/json';
import { PRODUCT_TAG_ID } from '../../product/enums';

const { EXPRESS_DELIVERY, EBT_ELIGIBLE, EBT_CASH_ELIGIBLE } = PRODUCT_TAG_ID;

/** Whether a tag can't be deselected. In express mode, that is the tag of express delivery. */
export const isTagLocked = (id: number, { isExpress }: DeliveryMode): boolean => id === EXPRESS_DELIVERY && isExpress;

/**
 * Whether to offer a tag as a filter. The retailer can offer the tag for EBT cards to certain shoppers only. If it
 * does, it offers the tag for EBT cash to nobody.
 */
export function isTagOffered(id: number, retailer: RetailerSettings | undefined, session: Session): boolean {
  const allowed = tryParseJson<number[]>(retailer?.settings.eBTAllowedUsers, []);
  if (!allowed.length) return true;
  const shopper = session.getUserLoginData()?.uid;
  return id !== EBT_CASH_ELIGIBLE && (id !== EBT_ELIGIBLE || allowed.some(each => Number(each) === shopper));
}
