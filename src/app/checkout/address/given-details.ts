import { tryParseJson } from '../../frame/json';
import type { AddressDetails, MobilePhone } from '../types';

const KEY = 'newAddress';
const DAY = 24 * 60 * 60 * 1000;

/** What a shopper gives for the next order and nobody has stored yet. */
export interface GivenDetails extends AddressDetails {
  mobilePhone?: MobilePhone;
}

/**
 * Keeps it while the app loads anew, in another branch perhaps, and while the shopper chooses another way to deliver. An
 * order takes it away.
 */
export function keepDetails(given: GivenDetails): void {
  if (!Object.keys(given).length) localStorage.removeItem(KEY);
  else localStorage.setItem(KEY, JSON.stringify({ ...given, at: Date.now() }));
}

/** Nothing once it is a day old: who orders then may have forgotten that it was for somebody else. */
export function keptDetails(): GivenDetails {
  const { at = Date.now(), ...given } = tryParseJson<GivenDetails & { at?: number }>(localStorage.getItem(KEY), {});
  return Date.now() - at < DAY ? given : {};
}
