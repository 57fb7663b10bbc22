import { PAYMENT_METHODS, type PaymentMethodName, traitsOf } from '../payments/methods';

const { CREDIT_CARD, EBT } = PAYMENT_METHODS.NAMES;

/** What the last button says. It may lead to the page of a card or wallet. */
export function submitText(name: PaymentMethodName | undefined, isRememberCardsMode: boolean): string {
  const { wallet } = traitsOf(name);
  if (wallet) return `Place order using ${wallet}`;
  return !isRememberCardsMode && (name === CREDIT_CARD || name === EBT) ? 'Pay with credit card' : 'Place order';
}
