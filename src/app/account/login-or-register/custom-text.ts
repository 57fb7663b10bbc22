import type { RetailerSettings } from '../../frame/config/types';
import { display } from '../../frame/filters/display';
import { translate } from '../../frame/filters/translate';

/** The texts of the login dialog that a retailer can replace, in one language. */
export interface CustomRegistrationTexts {
  title?: string;
  loginTabTitle?: string;
  registerTabTitle?: string;
  additionalText?: string;
  firstName?: string;
  lastName?: string;
  phoneNumber?: string;
  termsAndConditionsText?: string;
  promotionsText?: string;
  registerButton?: string;
}

/** Returns the retailer's own text in the current language. If there is none, translates `text`. */
export function customText(
  { isCustomRegistrationActive, customRegistrationData }: RetailerSettings,
  key: keyof CustomRegistrationTexts,
  text = '',
): string {
  const own = isCustomRegistrationActive && customRegistrationData?.[display.language.id]?.[key];
  return own || translate(text);
}
