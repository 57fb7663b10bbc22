import type { CustomPhoneValidation } from '../../../frame/config/types';
import { PHONE_TYPES, PhoneType } from '../../enums';
import type { Phone } from '../../types';

/**
 * The shopper's phones while they are being edited. Some retailers ask for the country code, the area code and the rest
 * of a number separately. For them, a stored number is shown as a whole, and in parts only while the shopper edits it.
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

  /** Returns the whole phone number, even if it is stored in parts. */
  getWholeNumber(type: PhoneType): string {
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

  /**
   * Starts editing a phone, or cancels that and restores the stored number. Starting cancels the edits of all other
   * stored numbers.
   */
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

  /** Whether cancelling the edit would restore a stored number or remove typed digits. */
  canCancel(type: PhoneType): boolean {
    return !!this.editPhonesMode[type] && !!(this.backups[type].phoneNumber || this.entries[type].customPhoneNumber);
  }

  /**
   * Returns the phones by type, in the format that the back end expects. If a number has parts, `phoneNumber` contains
   * the area code and the rest, but not the country code.
   */
  getPhonesToSend(): Record<PhoneType, Phone> {
    const phones = structuredClone(this.entries);
    if (!this.rules) return phones;
    for (const phone of Object.values(phones)) {
      const { areaCode = '', customPhoneNumber, typeVal } = phone;
      // A number that was stored as a whole has no `customPhoneNumber`. Keeps it, unless the shopper has edited it.
      if (!customPhoneNumber && customPhoneNumber === this.backups[typeVal].customPhoneNumber) continue;
      phone.phoneNumber = customPhoneNumber ? areaCode + customPhoneNumber : '';
      phone.customValidated = !!customPhoneNumber;
    }
    return phones;
  }
}
