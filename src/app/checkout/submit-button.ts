import { PAYMENT_METHODS, type PaymentMethodName, traitsOf } from '../payments/methods';

const { CREDIT_CARD, EBT } = PAYMENT_METHODS.NAMES;

/**
 * Returns the text of the button that places an order, or pays for its update. The text says so if the shopper then
 * pays in a wallet, or enters a credit card on a payment page.
 */
export function submitButtonText(name: PaymentMethodName | undefined, isRememberCardsMode: boolean): string {
  const { wallet } = traitsOf(name);
  if (wallet) return `Place order using ${wallet}`;
  return !isRememberCardsMode && (name === CREDIT_CARD || name === EBT) ? 'Pay with credit card' : 'Place order';
}
