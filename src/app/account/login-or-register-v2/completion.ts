import {
  LOGIN_WITH_OTP_OPTIONS,
  PHONE_TYPES,
  USER_TYPE_FOR_COMPLETION_FORM,
  UserTypeForCompletionForm,
} from '../enums';
import { toDateFieldValue } from '../birth-date';
import type { LoginViews } from '../login-views';
import type { NewUser } from '../registration';
import type { UserSettings } from '../types';
import type { ShownField } from './registration-fields';

const { NEW_USER, LOYALTY_MEMBER_BUT_NOT_SITE_MEMBER } = USER_TYPE_FOR_COMPLETION_FORM;

/** What the back end knows about a member of the loyalty club who has no account in the shop. */
export type LoyaltyData = Partial<
  Record<
    'firstName' | 'lastName' | 'email' | 'phoneNum' | 'birthDate' | 'personalId' | 'houseNum' | 'city' | 'street',
    string | null
  >
>;

/** A shopper of whom the shop or the club needs more details, with the data that is already known. */
export type Incomplete =
  | { type: typeof NEW_USER }
  | { type: typeof USER_TYPE_FOR_COMPLETION_FORM.SITE_USER_BUT_NOT_LOYALTY_MEMBER; settings: UserSettings }
  | { type: typeof LOYALTY_MEMBER_BUT_NOT_SITE_MEMBER; loyaltyData: LoyaltyData };

/** The form that asks a shopper for the details that the shop or its loyalty club still needs. */
export interface Completion {
  userType: UserTypeForCompletionForm;
  fields: ShownField[];
  /** The `model` of each field that the shopper can't change, because its value is already known. */
  locked: string[];
  user: NewUser;
}

const KNOWN: Partial<Record<string, keyof LoyaltyData>> = {
  firstName: 'firstName',
  lastName: 'lastName',
  email: 'email',
  phoneNumber: 'phoneNum',
  birthDate: 'birthDate',
  houseNumber: 'houseNum',
  city: 'city',
  street: 'street',
};

export function prepareCompletionForm(
  shopper: Incomplete,
  all: ShownField[],
  user: NewUser,
  { otpOptionSelected, otpPhoneOrEmail }: Pick<LoginViews, 'otpOptionSelected' | 'otpPhoneOrEmail'>,
): Completion {
  const isByPhone = otpOptionSelected === LOGIN_WITH_OTP_OPTIONS.PHONE_NUMBER;
  const { type: userType } = shopper;
  if (userType === NEW_USER) {
    const model = isByPhone ? 'phoneNumber' : 'email';
    return { userType, fields: all, locked: [model], user: { email: '', password: '', [model]: otpPhoneOrEmail } };
  }
  if (userType === LOYALTY_MEMBER_BUT_NOT_SITE_MEMBER) {
    const fields = all.filter(({ model }) => model !== 'personalId');
    const known = fields.flatMap(({ model, type }) => {
      const key = KNOWN[model];
      const value = key && shopper.loyaltyData[key];
      return value ? [[model, type === 'date' ? toDateFieldValue(value) : value]] : [];
    });
    const locked = known.map(([model]) => model);
    return { userType, fields, locked, user: { ...user, ...Object.fromEntries(known) } };
  }
  const { phones = [], policyApprovalTime, allowSendPromotions } = shopper.settings;
  const phone = phones.findLast(
    ({ typeVal, phoneNumber }) => (typeVal === PHONE_TYPES.VERIFY || typeVal === PHONE_TYPES.MOBILE) && phoneNumber,
  )?.phoneNumber;
  const hasGivenPhone = isByPhone && !!otpPhoneOrEmail;
  return {
    userType,
    fields: all.filter(({ isMandatory, model }) => !isMandatory && !(hasGivenPhone && model === 'phoneNumber')),
    locked: phone ? ['phoneNumber'] : [],
    user: {
      ...user,
      ...(phone && { phoneNumber: phone }),
      policyApproval: !!policyApprovalTime,
      allowSendPromotions,
    },
  };
}
