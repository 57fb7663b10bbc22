import { roundCurrency } from '../frame/filters/currency';
import type { Bill } from './bill';
import type { PaymentDetails } from './types';

export const redeemedGiftCardIds = ({ giftCards = {} }: PaymentDetails): string[] => Object.keys(giftCards);

/** Returns the amount that all redeemed gift cards pay together. */
export const totalGiftCards = ({ giftCards = {} }: PaymentDetails): number =>
  roundCurrency(Object.values(giftCards).reduce((sum, { amount }) => sum + amount, 0));

/** Removes all gift cards from `details` if they pay more than the order costs. Returns whether it has removed them. */
export function dropGiftCardsIfOverTotal(details: PaymentDetails, { total }: Bill): boolean {
  const isOver = totalGiftCards(details) > roundCurrency(total);
  if (isOver) details.giftCards = {};
  return isOver;
}
