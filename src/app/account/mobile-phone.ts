import { PHONE_TYPES } from './enums';
import type { Phone } from './types';

/** Returns the shopper's mobile phone number. If there is none, returns their first phone number. */
export function getPreferredPhone(phones: Phone[] = []): string {
  const mobile = phones.find(({ typeVal, phoneNumber }) => typeVal === PHONE_TYPES.MOBILE && phoneNumber);
  return (mobile ?? phones[0])?.phoneNumber ?? '';
}
