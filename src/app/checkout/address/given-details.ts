import { NEW_ADDRESS_KEY as KEY } from '../../account/enums';
import { tryParseJson } from '../../frame/json';
import type { AddressDetails, MobilePhone } from '../types';

const DAY = 24 * 60 * 60 * 1000;

/** What a shopper gives for the next order and nobody has stored yet. */
export interface GivenDetails {
  address?: AddressDetails;
  mobilePhone?: MobilePhone;
}

/**
 * Keeps it while the app loads anew, in another branch perhaps, and while the shopper chooses another way to deliver. An
 * order takes it away.
 */
export function keepDetails(given: GivenDetails, uid?: number): void {
  if (!Object.keys(given).length) localStorage.removeItem(KEY);
  else localStorage.setItem(KEY, JSON.stringify({ ...given, uid, at: Date.now() }));
}

/** At the start of the app. Who doesn't come back to the checkout would leave it on the device for good. */
export function dropOldDetails(): void {
  if (!isNew(kept())) localStorage.removeItem(KEY);
}

/** Nothing of another shopper's; nor once it is a day old: who orders then may have forgotten that it was for somebody else. */
export function keptDetails(uid?: number): GivenDetails {
  const { address, mobilePhone, ...about } = kept();
  return uid && about.uid === uid && isNew(about) ? { address, mobilePhone } : {};
}

const kept = () => tryParseJson<GivenDetails & { uid?: number; at?: number }>(localStorage.getItem(KEY), {});
const isNew = ({ at = 0 }) => Date.now() - at < DAY;
