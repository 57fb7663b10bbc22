import type { Cart } from '../../cart/cart';
import { translate } from '../../frame/filters/translate';
import { basicBill } from '../bill';
import { recalculate } from '../ebt-amounts';
import { isCvv } from '../fields/cvv';
import { PAYMENT_METHODS } from '../methods';
import type { PaymentDetails } from '../types';
import { findEbtProblem } from '../ebt-branch-settings';
import { isVoucher, voucherLimit } from '../voucher';
import type { ValidationResult } from '../../checkout/types';

const { CREDIT_CARD, EBT, STORE_CREDIT, PAYPAL } = PAYMENT_METHODS.NAMES;

/**
 * Whether the shopper has to choose a stored credit card, which pays the order or the rest that an EBT card or a
 * voucher leaves.
 */
export const isStoredCardNeeded = ({ paymentMethod: method }: PaymentDetails, isRememberCardsMode: boolean): boolean =>
  isRememberCardsMode && (method === CREDIT_CARD || method === EBT || isVoucher(method));

/**
 * Returns what is still missing or wrong for a payment with the chosen method, or undefined if everything is complete.
 */
export function findPaymentProblem(
  details: PaymentDetails,
  isRememberCardsMode: boolean,
  cart: Pick<Cart, 'total' | 'getEBTEligible'>,
): ValidationResult | undefined {
  const { paymentMethod: method, creditCard } = details;
  if (!method) return { msg: 'Payment method is required' };
  const withCard = isStoredCardNeeded(details, isRememberCardsMode);
  if (withCard && !creditCard) return findCardProblem(details);
  if (method === EBT && !details.ebtCard) return { msg: translate('EBT_card_is_required'), selector: '#add_ebt_card' };
  if (isVoucher(method) && !details.tavPlusCard) {
    return { msg: translate('tav_plus_card_is_required'), selector: '#add_voucher' };
  }
  const wrong = findWrongAmount(details, cart);
  if (wrong) return wrong;
  if (withCard) return findCardProblem(details);
  if (method === STORE_CREDIT && !details.storeCredit?.trim()) return { selector: '#store_credit' };
  if (method === PAYPAL && !details.paypalAccount) return { msg: 'No PayPal account', selector: '#add_paypal' };
  return undefined;
}

function findWrongAmount(
  details: PaymentDetails,
  cart: Pick<Cart, 'total' | 'getEBTEligible'>,
): ValidationResult | undefined {
  const { paymentMethod, ebt, tavPlusCard } = details;
  if (paymentMethod === EBT) return findEbtProblem(ebt, recalculate(ebt, cart.getEBTEligible()));
  const isTooMuch =
    isVoucher(paymentMethod) && (tavPlusCard?.amount ?? 0) > voucherLimit(details, basicBill(cart.total));
  return isTooMuch ? { selector: '#tavPlusAmount' } : undefined;
}

/** Returns what is missing or wrong with the chosen credit card, or undefined if it can pay. */
export function findCardProblem(details: PaymentDetails): ValidationResult | undefined {
  const { creditCard, cvv, isCvvShownForCheckout } = details;
  if (!creditCard) return { msg: 'Credit card is required', selector: '#add_card' };
  const { isActive, lastFourDigits } = creditCard;
  if (!isActive) {
    const text = translate('Please activate credit card {xxxx} in order to continue');
    return { msg: text.replace('{xxxx}', lastFourDigits), selector: '#add_card' };
  }
  return isCvvShownForCheckout && !isCvv(cvv) ? { selector: '#cvv' } : undefined;
}
