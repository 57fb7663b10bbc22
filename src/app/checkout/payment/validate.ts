import { translate } from '../../frame/filters/translate';
import { isCvv } from '../payments/cvv';
import { PAYMENT_METHODS, PaymentMethodName } from '../payments/methods';
import type { PaymentDetails } from '../payments/types';
import type { ValidationResult } from '../types';

const { CREDIT_CARD, EBT, TAV_PLUS, TAV_PLUS_LIGHT, STORE_CREDIT, PAYPAL } = PAYMENT_METHODS.NAMES;
const WITH_CARD: (PaymentMethodName | undefined)[] = [CREDIT_CARD, EBT, TAV_PLUS, TAV_PLUS_LIGHT];

/** What still keeps the shopper from paying that way; nothing when all is there. */
export function findProblem(details: PaymentDetails, isRememberCardsMode: boolean): ValidationResult | undefined {
  const { paymentMethod: method, creditCard } = details;
  if (!method) return { msg: 'Payment method is required' };
  if (isRememberCardsMode && WITH_CARD.includes(method) && !creditCard) return { msg: 'Credit card is required' };
  if (method === EBT && !details.ebtCard) return { msg: translate('EBT_card_is_required') };
  if ((method === TAV_PLUS || method === TAV_PLUS_LIGHT) && !details.tavPlusCard) {
    return { msg: translate('tav_plus_card_is_required') };
  }
  if (isRememberCardsMode && WITH_CARD.includes(method)) return findCardProblem(details);
  if (method === STORE_CREDIT && !details.storeCredit?.trim()) return { selector: '#store_credit' };
  if (method === PAYPAL && !details.paypalAccount) return { msg: 'No PayPal account' };
  return undefined;
}

function findCardProblem({ creditCard, isCvvShownForCheckout, cvv }: PaymentDetails): ValidationResult | undefined {
  const { isActive, lastFourDigits } = creditCard!;
  if (!isActive) {
    const text = translate('Please activate credit card {xxxx} in order to continue');
    return { msg: text.replace('{xxxx}', lastFourDigits) };
  }
  return isCvvShownForCheckout && !isCvv(cvv) ? { selector: '#cvv' } : undefined;
}
