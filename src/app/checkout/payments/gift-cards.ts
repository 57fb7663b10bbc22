import { roundCurrency } from '../../frame/filters/currency';
import type { GiftCardRedemption, PaymentDetails } from './types';

export type GiftCards = Record<string, GiftCardRedemption>;

/** What the gift cards pay together. */
export const sumOf = (cards: GiftCards): number =>
  roundCurrency(Object.values(cards).reduce((sum, { amount }) => sum + amount, 0));

/** Has these gift cards, and no others, pay a part of the order. */
export function setGiftCards(details: PaymentDetails, cards: GiftCards): void {
  details.giftCards = cards;
  details.redeemedGiftCardIds = Object.keys(cards);
  details.totalGiftCards = sumOf(cards);
}

/** Lets go of the gift cards when they pay more than the goods; answers whether it did. */
export function dropExceedingGiftCards(details: PaymentDetails, goods: number): boolean {
  const isOver = (details.totalGiftCards ?? 0) > roundCurrency(goods);
  if (isOver) setGiftCards(details, {});
  return isOver;
}
