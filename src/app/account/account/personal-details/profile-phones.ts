import type { CustomPhoneValidation } from '../../../frame/config/types';
import { PHONE_TYPES, PhoneType } from '../../enums';
import type { Phone } from '../../types';

/**
 * The shopper's phones while they are edited. A retailer may take numbers in parts: then a stored one shows as a whole
 * and its parts only while it is edited.
 */
export class ProfilePhones {
  readonly entries = {} as Record<PhoneType, Phone>;
  readonly rules?: CustomPhoneValidation;
  readonly editPhonesMode: Partial<Record<PhoneType, boolean>> = {};
  /** The phones as they were before the shopper changed anything. */
  private readonly backups = {} as Record<PhoneType, Phone>;

  constructor(stored: Phone[] = [], customPhoneValidation?: CustomPhoneValidation) {
    if (customPhoneValidation?.isActive) this.rules = customPhoneValidation;
    const { areaCodes = [], countryCodes = [] } = this.rules ?? {};
    for (const typeVal of Object.values(PHONE_TYPES)) {
      const phone: Phone = { phoneNumber: '', ...stored.findLast(each => each.typeVal === typeVal), typeVal };
      if (areaCodes.length === 1) phone.areaCode = String(areaCodes[0]);
      if (countryCodes.length === 1) phone.countryCode = String(countryCodes[0]);
      this.backups[typeVal] = phone;
      this.entries[typeVal] = { ...phone };
      this.editPhonesMode[typeVal] = !!this.rules && !phone.phoneNumber;
    }
  }

  /** The number as a whole. */
  display(type: PhoneType): string {
    const {
      areaCode = '',
      countryCode = '',
      customPhoneNumber,
      customValidated,
      phoneNumber = '',
    } = this.entries[type];
    return customValidated && customPhoneNumber && phoneNumber
      ? countryCode + areaCode + customPhoneNumber
      : phoneNumber;
  }

  /** Only one stored phone is edited at a time. Leaving brings back what was there before. */
  phoneEditMode(type: PhoneType, on: boolean): void {
    if (!this.rules || (on && this.editPhonesMode[type])) return;
    for (const each of Object.values(PHONE_TYPES)) {
      if (on ? each !== type && this.backups[each].phoneNumber : each === type) {
        this.entries[each] = { ...this.backups[each] };
        this.editPhonesMode[each] = !this.backups[each].phoneNumber;
      }
    }
    if (on) this.editPhonesMode[type] = true;
  }

  /** There is something that leaving the edit would bring back. */
  canCancel(type: PhoneType): boolean {
    return !!this.editPhonesMode[type] && !!(this.backups[type].phoneNumber || this.entries[type].customPhoneNumber);
  }

  /** As the back end takes them: by type, the numbers in parts also put together, without the country's code. */
  toSend(): Record<PhoneType, Phone> {
    const phones = structuredClone(this.entries);
    if (!this.rules) return phones;
    for (const phone of Object.values(phones)) {
      const { areaCode = '', customPhoneNumber, typeVal } = phone;
      // A number that was never given in parts goes out as it came, unless the shopper emptied it.
      if (!customPhoneNumber && customPhoneNumber === this.backups[typeVal].customPhoneNumber) continue;
      phone.phoneNumber = customPhoneNumber ? areaCode + customPhoneNumber : '';
      phone.customValidated = !!customPhoneNumber;
    }
    return phones;
  }
}
