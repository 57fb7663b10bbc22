import { inject } from '@angular/core';
import { NEW_ADDRESS_KEY as KEY } from '../../account/enums';
import { Session } from '../../account/session';
import type { CheckoutMethod } from '../../areas/enums';
import { tryParseJson } from '../../frame/json';
import { onDevice } from '../../frame/kept';
import { whenLeaving } from '../../frame/when-leaving';
import { OrderDraft } from '../order-draft';
import type { AddressDetails, MobilePhone, TimesDetails } from '../types';

/** What a shopper gives for the next order and nobody has stored yet. */
export interface GivenDetails {
  /** And what its form began with, which may have changed by the time that the shopper comes back. */
  address?: { typed: AddressDetails; begun: AddressDetails };
  mobilePhone?: MobilePhone;
  /** Where to pick the order up, for who shops in that area. */
  point?: { id: number; from?: number };
  /** When the order is to come, and how. */
  times?: TimesDetails & { method?: CheckoutMethod };
  preferences?: Pick<OrderDraft, 'leaveByTheDoor' | 'receiptOption' | 'substitutePreference'>;
}

/**
 * For a step: answers what it was told before, and keeps what `get` answers while the app loads anew, in another branch
 * perhaps, and while the shopper chooses another way to deliver. An order takes it away.
 */
export function keepGiven(get: () => GivenDetails): GivenDetails {
  const [draft, session] = [inject(OrderDraft), inject(Session)];
  const uid = session.getUserLoginData()?.uid;
  whenLeaving(() => {
    // The checkout has been given up, or its shopper has left, perhaps in another tab.
    if (draft.method && session.getUserLoginData()?.uid === uid) keepDetails(get(), uid);
  });
  return keptDetails(uid);
}

/** Beside what other steps were told. */
export function keepDetails(given: GivenDetails, uid?: number): void {
  const all = { ...keptDetails(uid), ...given };
  if (Object.values(all).some(Boolean)) onDevice.setItem(KEY, JSON.stringify({ ...all, uid }));
  else dropDetails();
}

export const dropDetails = (): void => onDevice.removeItem(KEY);

/** Nothing of another shopper's; nor once it is a day old: who orders then may have forgotten that it was for somebody else. */
export function keptDetails(uid?: number): GivenDetails {
  const { uid: owner, ...given } = tryParseJson<GivenDetails & { uid?: number }>(onDevice.getItem(KEY), {});
  return uid && owner === uid ? given : {};
}
