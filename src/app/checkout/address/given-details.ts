import { tryParseJson } from '../../frame/json';
import type { AddressDetails, MobilePhone } from '../types';

const KEY = 'newAddress';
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

/** Nothing of another shopper's; nor once it is a day old: who orders then may have forgotten that it was for somebody else. */
export function keptDetails(uid?: number): GivenDetails {
  const kept = tryParseJson<GivenDetails & { uid?: number; at?: number }>(localStorage.getItem(KEY), {});
  const { address, mobilePhone, at = 0 } = kept;
  return uid && kept.uid === uid && Date.now() - at < DAY ? { address, mobilePhone } : {};
}
