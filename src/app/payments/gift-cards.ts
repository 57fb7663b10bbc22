import { roundCurrency } from '../frame/filters/currency';
import type { Bill } from './bill';
import { usedCashback } from './cashback';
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

/** What the points and these gift cards leave to pay. So much another gift card or a voucher can pay, too. */
export const leftToPay = (details: PaymentDetails, bill: Bill, cards = details.totalGiftCards ?? 0): number =>
  Math.max(0, roundCurrency(bill.total - cards - usedCashback({ ...details, totalGiftCards: cards }, bill)));

/** Lets go of the gift cards when they pay more than the order costs; answers whether it did. */
export function dropExceedingGiftCards(details: PaymentDetails, { total }: Bill): boolean {
  const isOver = (details.totalGiftCards ?? 0) > roundCurrency(total);
  if (isOver) setGiftCards(details, {});
  return isOver;
}
