import { inject } from '@angular/core';
import { NEW_ADDRESS_KEY as KEY } from '../../account/enums';
import { Session } from '../../account/session';
import type { CheckoutMethod } from '../../areas/enums';
import { tryParseJson } from '../../frame/json';
import { onDevice } from '../../frame/kept';
import { onHideOrDestroy } from '../../frame/when-leaving';
import { OrderDraft } from '../order-draft';
import type { AddressDetails, MobilePhone, TimesDetails } from '../types';

/** What a shopper has entered for the next order. It is stored on the device. */
export interface GivenDetails {
  /**
   * `typed` is the address in the form, with the shopper's changes. `begun` is the address before these changes: from
   * the shopper's account, or from what they typed to find their area.
   */
  address?: { typed: AddressDetails; begun: AddressDetails };
  mobilePhone?: MobilePhone;
  /** The id of the chosen pickup point, and the shopper's area at that time. In another area, the point is ignored. */
  point?: { id: number; from?: number };
  /** The chosen time, and the delivery method to which it belongs. */
  times?: TimesDetails & { method?: CheckoutMethod };
  preferences?: Pick<OrderDraft, 'leaveByTheDoor' | 'receiptOption' | 'substitutePreference'>;
}

/**
 * Returns what the shopper has entered before. When the calling component is destroyed, or the app is hidden, stores
 * what `get` returns. So the details survive a reload, and a change of the delivery method.
 */
export function restoreAndPersistDetails(get: () => GivenDetails): GivenDetails {
  const [draft, session] = [inject(OrderDraft), inject(Session)];
  const uid = session.getUserLoginData()?.uid;
  onHideOrDestroy(() => {
    // Store nothing if the shopper has cancelled the checkout, or logged out, perhaps in another tab.
    if (draft.method && session.getUserLoginData()?.uid === uid) storeDetails(get(), uid);
  });
  return getStoredDetails(uid);
}

/**
 * Stores the given fields, and leaves the fields of other steps as they are. Without `uid`, a shopper who logs in within
 * an hour gets them. Later, it may be somebody else.
 */
export function storeDetails(given: GivenDetails, uid?: number): void {
  const all = { ...getStoredDetails(uid), ...given };
  if (Object.values(all).some(Boolean)) onDevice.setItem(KEY, JSON.stringify({ ...all, uid }), uid ? undefined : 60);
  else removeStoredDetails();
}

export const removeStoredDetails = (): void => onDevice.removeItem(KEY);

/**
 * Returns the stored details, but not those of another shopper. They expire after a day, because the shopper may have
 * forgotten by then that they had entered a friend's address.
 */
export function getStoredDetails(uid?: number): GivenDetails {
  const { uid: owner, ...given } = tryParseJson<GivenDetails & { uid?: number }>(onDevice.getItem(KEY), {});
  return uid && (owner ?? uid) === uid ? given : {};
}
