import { PHONE_TYPES } from './enums';
import type { Phone } from './types';

/** The number under which a shopper is best reached: the mobile phone's, else any. */
export function mobilePhone(phones: Phone[] = []): string {
  const mobile = phones.find(({ typeVal, phoneNumber }) => typeVal === PHONE_TYPES.MOBILE && phoneNumber);
  return (mobile ?? phones[0])?.phoneNumber ?? '';
}
