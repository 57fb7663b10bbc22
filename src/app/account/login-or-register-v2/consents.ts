import { StateService } from '@uirouter/angular';
import type { ByLanguage } from '../../frame/config/settings';
import { plainText } from '../../frame/filters/plain-text';
import { translate } from '../../frame/filters/translate';
import type { Check } from '../../frame/widgets/checked';
import { USER_TYPE_FOR_COMPLETION_FORM, UserTypeForCompletionForm } from '../enums';
import { required, isAccepted } from '../field-checks';
import { urlWithoutDialog, withLinksInNewWindow } from '../own-window';
import { UnifiedAuth, ownText } from './unified-auth';

/** A checkbox with which a shopper agrees to something. */
export interface Consent {
  model: 'policyApproval' | 'allowSendPromotions' | 'byLaws';
  /** The text beside the checkbox, as HTML. */
  label: string;
  /** Returns a problem if the box has to be ticked, but isn't. */
  check: Check;
}

const ASKED: Record<UserTypeForCompletionForm, Consent['model'][]> = {
  [USER_TYPE_FOR_COMPLETION_FORM.NEW_USER]: ['policyApproval', 'allowSendPromotions', 'byLaws'],
  [USER_TYPE_FOR_COMPLETION_FORM.SITE_USER_BUT_NOT_LOYALTY_MEMBER]: ['byLaws'],
  [USER_TYPE_FOR_COMPLETION_FORM.LOYALTY_MEMBER_BUT_NOT_SITE_MEMBER]: ['policyApproval', 'allowSendPromotions'],
};

/**
 * Returns the checkboxes that this type of shopper has to see. Shoppers with an account have already agreed to the
 * shop's terms, and club members to those of the club.
 */
export function buildCompletionCheckboxes(
  userType: UserTypeForCompletionForm,
  { signupForm }: UnifiedAuth,
  state: StateService,
): Consent[] {
  const createLink = (name: string, text: string) =>
    ` <a href="${urlWithoutDialog(state, name)}">${translate(text)}</a> `;
  const links: Record<string, string> = {
    '{Terms & Conditions}': createLink('app.terms-and-conditions', 'Terms & Conditions'),
    '{Privacy Policy}': createLink('app.policies', 'Privacy Policy'),
    '{Loyalty Terms}': createLink('app.loyaltyTerms', 'Loyalty terms'),
  };
  const insertLinks = (text: string) =>
    Object.entries(links).reduce((label, [place, address]) => label.replaceAll(place, () => address), text);
  const terms = `${translate('I agree to the')}{Terms & Conditions}${translate('and the')}{Privacy Policy}`;
  const all: Consent[] = [
    {
      model: 'policyApproval',
      label: ownLabel(signupForm?.termsAndConditionsText) || terms,
      check: isAccepted,
    },
    {
      model: 'allowSendPromotions',
      label: ownLabel(signupForm?.promotionText) || translate('Please let me know about promotions'),
      check: () => undefined,
    },
    {
      model: 'byLaws',
      label: ownLabel(signupForm?.loyaltyTermsText) || `${translate('loyalty_terms_confirm')} {Loyalty Terms}`,
      check: required('Please confirm that you accept the terms'),
    },
  ];
  return all
    .filter(({ model }) => ASKED[userType].includes(model))
    .map(consent => ({ ...consent, label: withLinksInNewWindow(insertLinks(consent.label)) }));
}

/** Returns the club's own label, if it has any words. If a club deletes a label, "<p><br></p>" may remain. */
function ownLabel(texts: ByLanguage | undefined): string | undefined {
  const label = ownText(texts);
  return label && plainText(label).trim() ? label : undefined;
}
