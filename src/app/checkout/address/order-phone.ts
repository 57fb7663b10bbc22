import { PHONE_TYPES } from '../../account/enums';
import { isListed, isPhone } from '../../account/phone-parts';
import type { Phone } from '../../account/types';
import type { CustomPhoneValidation } from '../../frame/config/types';
import type { OrderDraft } from '../order-draft';
import type { MobilePhone } from '../types';

const PARTS = ['customPhoneNumber', 'phoneNumber', 'countryCode', 'areaCode'] as const;

/** The mobile phone that an order goes with: the stored one until the shopper gives another. */
export class OrderPhone {
  readonly mobilePhone: MobilePhone;
  private readonly stored: MobilePhone;
  /** The shopper is giving another number in parts. */
  editMode = false;
  /** A number that the back end doesn't take. */
  refused?: string;

  /** The retailer may have rules of its own, for a number in parts. The order keeps what is given. */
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

  /** The number is given as its country's code, its area's and the rest. */
  get isInParts(): boolean {
    const { customPhoneNumber, phoneNumber } = this.mobilePhone;
    return !!this.rules && (this.editMode || !!customPhoneNumber || !phoneNumber);
  }

  get validCountryCode(): boolean {
    return isListed(this.rules?.countryCodes, this.mobilePhone.countryCode);
  }

  get validAreaCode(): boolean {
    return isListed(this.rules?.areaCodes, this.mobilePhone.areaCode);
  }

  get validPhoneInput(): boolean {
    const { customPhoneNumber = '', phoneNumber = '' } = this.mobilePhone;
    if (!this.isInParts) return isPhone(phoneNumber);
    const { min = 0, max = Infinity } = this.rules!.phoneNumberRange ?? {};
    // The stored number has been good so far, whatever the rules say today.
    if (customPhoneNumber && !this.isChanged) return true;
    return isPhone(customPhoneNumber, min, max);
  }

  get isValid(): boolean {
    if (this.refused && this.refused === this.phone) return false;
    return this.validPhoneInput && (!this.isInParts || (this.validCountryCode && this.validAreaCode));
  }

  /** The shopper gives no other number after all. */
  takeStored(): void {
    this.editMode = false;
    for (const part of PARTS) this.mobilePhone[part] = this.stored[part];
  }

  /** The number in one piece. */
  get phone(): string {
    const { areaCode = '', customPhoneNumber = '', customValidated, phoneNumber } = this.mobilePhone;
    const joined = customPhoneNumber && areaCode + customPhoneNumber;
    return (this.isInParts && (this.isChanged || customValidated) && joined) || phoneNumber?.trim() || joined;
  }

  /** It isn't the stored one. */
  get isChanged(): boolean {
    const { mobilePhone, stored } = this;
    return PARTS.some(part => mobilePhone[part] !== stored[part]);
  }
}
