import type { DeliveryMode } from '../../areas/delivery-mode';
import type { Session } from '../../account/session';
import type { RetailerSettings } from '../../frame/config/types';
import { tryParseJson } from '../../frame/json';
import { PRODUCT_TAG_ID } from '../../product/enums';

const { EXPRESS_DELIVERY, EBT_ELIGIBLE, EBT_CASH_ELIGIBLE } = PRODUCT_TAG_ID;

/** Whether the shopper can't deselect this tag. That is so only for the tag of express delivery, in express mode. */
export const isTagLocked = (id: number, { isExpress }: DeliveryMode): boolean => id === EXPRESS_DELIVERY && isExpress;

/**
 * Whether to offer a tag as a filter. The retailer can limit payments with EBT (food stamps) to certain shoppers. Then
 * only these are offered the tag for EBT. The tag for EBT cash is then hidden from everybody, which is intended.
 */
export function isTagOffered(id: number, retailer: RetailerSettings | undefined, session: Session): boolean {
  const allowed = tryParseJson<number[]>(retailer?.settings.eBTAllowedUsers, []);
  if (!allowed.length) return true;
  const shopper = session.getUserLoginData()?.uid;
  return id !== EBT_CASH_ELIGIBLE && (id !== EBT_ELIGIBLE || allowed.some(each => Number(each) === shopper));
}
