import type { PaymentDetails } from '../types';

/** The chosen card has to be proved by its code, which the page for a new card has asked for already. */
export const isCvvAsked = ({ isCvvShownForCheckout, creditCard, addedCardId }: PaymentDetails): boolean =>
  !!isCvvShownForCheckout && creditCard?.id !== addedCardId;

/** Three or four digits. */
export const isCvv = (cvv?: string): boolean => /^\d{3,4}$/.test(cvv ?? '');
