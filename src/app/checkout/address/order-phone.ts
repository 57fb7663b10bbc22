import { PHONE_TYPES } from '../../account/enums';
import { isCodeAllowed, isPhone } from '../../account/phone-parts';
import type { Phone } from '../../account/types';
import type { CustomPhoneValidation } from '../../frame/config/types';
import type { OrderDraft } from '../order-draft';
import type { MobilePhone } from '../types';

const PARTS = ['customPhoneNumber', 'phoneNumber', 'countryCode', 'areaCode'] as const;

/** The mobile phone number for an order. It is the number in the shopper's account until they enter another. */
export class OrderPhone {
  readonly mobilePhone: MobilePhone;
  private readonly stored: MobilePhone;
  /** Whether the shopper is changing the stored number in separate fields for its parts. */
  editMode = false;
  /** The last number that the back end has refused. */
  refused?: string;

  /** `customPhoneValidation` has the retailer's own rules for the parts of a number. `order` stores what is entered. */
  constructor(
    phones: Phone[] = [],
    private readonly customPhoneValidation?: CustomPhoneValidation,
    order: Pick<OrderDraft, 'mobilePhone'> = {},
  ) {
    this.stored = { ...phones.findLast(({ typeVal }) => typeVal === PHONE_TYPES.MOBILE) };
    const { countryCodes = [], areaCodes = [] } = this.rules ?? {};
    if (countryCodes.length === 1) this.stored.countryCode = String(countryCodes[0]);
    if (areaCodes.length === 1) this.stored.areaCode = String(areaCodes[0]);
    this.mobilePhone = order.mobilePhone ??= { ...this.stored };
  }

  get rules(): CustomPhoneValidation | undefined {
    return this.customPhoneValidation?.isActive ? this.customPhoneValidation : undefined;
  }

  /** Whether there are separate fields for the country code, the area code and the rest of the number. */
  get isInParts(): boolean {
    const { customPhoneNumber, phoneNumber } = this.mobilePhone;
    return !!this.rules && (this.editMode || !!customPhoneNumber || !phoneNumber);
  }

  get validCountryCode(): boolean {
    return isCodeAllowed(this.rules?.countryCodes, this.mobilePhone.countryCode);
  }

  get validAreaCode(): boolean {
    return isCodeAllowed(this.rules?.areaCodes, this.mobilePhone.areaCode);
  }

  get validPhoneInput(): boolean {
    const { customPhoneNumber = '', phoneNumber = '' } = this.mobilePhone;
    if (!this.isInParts) return isPhone(phoneNumber);
    const { min = 0, max = Infinity } = this.rules!.phoneNumberRange ?? {};
    // A stored number stays valid, even if its length no longer fits the retailer's rules.
    if (customPhoneNumber && !this.isChanged) return true;
    return isPhone(customPhoneNumber, min, max);
  }

  get isValid(): boolean {
    if (this.refused && this.refused === this.phone) return false;
    return this.validPhoneInput && (!this.isInParts || (this.validCountryCode && this.validAreaCode));
  }

  /** Restores the stored number, because the shopper has cancelled the change. */
  restoreStoredNumber(): void {
    this.editMode = false;
    for (const part of PARTS) this.mobilePhone[part] = this.stored[part];
  }

  /** The number as one text, without a country code that was entered separately. */
  get phone(): string {
    const { areaCode = '', customPhoneNumber = '', customValidated, phoneNumber } = this.mobilePhone;
    const joined = customPhoneNumber && areaCode + customPhoneNumber;
    return (this.isInParts && (this.isChanged || customValidated) && joined) || phoneNumber?.trim() || joined;
  }

  /** Whether the number differs from the stored one. */
  get isChanged(): boolean {
    const { mobilePhone, stored } = this;
    return PARTS.some(part => mobilePhone[part] !== stored[part]);
  }
}
