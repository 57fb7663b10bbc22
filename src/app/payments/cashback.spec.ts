import type { Bill } from './bill';
import { earnedPoints, leftToPay, applyPointsBalance, usableCashback, usedCashback } from './cashback';
import { dropExceedingGiftCards, totalGiftCards } from './gift-cards';
import type { PaymentDetails } from './types';

/** A member of the loyalty club. A point is worth 0.05, and members earn one point for every 10 that they pay. */
const member = (changes: Partial<PaymentDetails> = {}): PaymentDetails => ({
  isLoyaltyPackageEnabled: true,
  userCashbackLoyalty: { id: 1, loyaltyClubId: 1 },
  activeCashbackLoyalty: {
    pointsToCashback: true,
    pointsToCashbackAmount: 100,
    cashbackAmount: 5,
    moneyToPointRatio: 10,
    isMinPointsRequired: true,
    minPointsNum: 100,
  },
  ...changes,
});
const pay = (details: PaymentDetails, amount: number) =>
  (details.giftCards = amount ? { 34: { methodId: 34, amount } } : {});

const order = (goods: number, fees = 0): Bill => ({ goods, total: goods + fees });

it.each([
  { name: 'points worth more than the order', points: 600, bill: order(20), gifts: 0, usable: 20, earned: undefined },
  { name: 'gift card pays a part', points: 600, bill: order(20), gifts: 5, usable: 15, earned: undefined },
  { name: 'points pay the rest', points: 600, bill: order(50), gifts: 20, usable: 30, earned: undefined },
  // Gift cards pay for the delivery, too, but points don't.
  { name: 'delivery paid by gift card', points: 600, bill: order(50, 10), gifts: 30, usable: 30, earned: undefined },
  { name: 'all but the delivery', points: 2000, bill: order(50, 10), gifts: 0, usable: 50, earned: undefined },
  { name: 'points worth less than the order', points: 100, bill: order(50), gifts: 30, usable: 5, earned: 1.5 },
  { name: 'gift card pays everything', points: 600, bill: order(95), gifts: 95, usable: 0, earned: undefined },
  { name: 'fewer points than the minimum', points: 40, bill: order(95), gifts: 0, usable: 0, earned: 9.5 },
])('calculates how much of an order loyalty points can pay ($name)', ({ points, bill, gifts, usable, earned }) => {
  const details = member();
  details.userCashbackLoyalty!.redeemedPointsAmount = 1;
  applyPointsBalance(details, { points, token: 'proof' });
  pay(details, gifts);
  expect(usableCashback(details, bill)).toBe(usable);
  expect(earnedPoints(details, bill)).toBe(earned);
  // Another gift card can pay everything that is left. The points still pay the same amount then.
  const left = leftToPay(details, bill);
  expect(left).toBe(bill.total - gifts - usable);
  pay(details, gifts + left);
  expect(usedCashback(details, bill)).toBe(usable);
  expect(leftToPay(details, bill)).toBe(0);
});

it('points pay nothing if the payment method can’t be combined with others', () => {
  const details = member({ isUsedCashbackPoints: true, userPointsToCashback: 30 });
  expect(leftToPay(details, order(50))).toBe(20);
  expect(leftToPay({ ...details, isStandAlonePaymentMethod: true }, order(50))).toBe(50);
});

it('points can’t be redeemed if there are fewer than the club’s minimum', () => {
  const details = member();
  applyPointsBalance(details, { points: 40 });
  expect([details.percentsPointsOutOfMin, details.userPointsToCashback, details.isUsedCashbackPoints]).toEqual([
    40,
    0,
    false,
  ]);
});

it.each([
  ['exactly the price: kept', 50, 50],
  ['more than the price: removed', 49.99, 0],
])('removes gift cards only if they pay more than the order costs (%s)', (_, total, kept) => {
  const details: PaymentDetails = {};
  pay(details, 50);
  dropExceedingGiftCards(details, { goods: 40, total });
  expect(totalGiftCards(details)).toBe(kept);
});
