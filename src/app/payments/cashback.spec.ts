import type { Bill } from './bill';
import { earnedPoints, leftToPay, takePoints, usableCashback, usedCashback } from './cashback';
import { dropExceedingGiftCards, totalGiftCards } from './gift-cards';
import type { PaymentDetails } from './types';

/** Each point is worth 5 cents, and is earned for 10. */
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
  { points: 600, bill: order(20), gifts: 0, usable: 20, earned: undefined },
  { points: 600, bill: order(20), gifts: 5, usable: 15, earned: undefined },
  { points: 600, bill: order(50), gifts: 20, usable: 30, earned: undefined },
  // The gift cards also pay the delivery, which points don't.
  { points: 600, bill: order(50, 10), gifts: 30, usable: 30, earned: undefined },
  { points: 2000, bill: order(50, 10), gifts: 0, usable: 50, earned: undefined },
  { points: 100, bill: order(50), gifts: 30, usable: 5, earned: 1.5 },
  { points: 600, bill: order(95), gifts: 95, usable: 0, earned: undefined },
  { points: 40, bill: order(95), gifts: 0, usable: 0, earned: 9.5 },
])('$points points beside gift cards of $gifts for $bill pay $usable', ({ points, bill, gifts, usable, earned }) => {
  const details = member();
  details.userCashbackLoyalty!.redeemedPointsAmount = 1;
  takePoints(details, { points, token: 'proof' });
  pay(details, gifts);
  expect(usableCashback(details, bill)).toBe(usable);
  expect(earnedPoints(details, bill)).toBe(earned);
  // As much as another gift card may take: it lowers nothing that the points pay.
  const left = leftToPay(details, bill);
  expect(left).toBe(bill.total - gifts - usable);
  pay(details, gifts + left);
  expect(usedCashback(details, bill)).toBe(usable);
  expect(leftToPay(details, bill)).toBe(0);
});

it('points leave everything to a voucher that takes nothing beside it', () => {
  const details = member({ isUsedCashbackPoints: true, userPointsToCashback: 30 });
  expect(leftToPay(details, order(50))).toBe(20);
  expect(leftToPay({ ...details, isStandAlonePaymentMethod: true }, order(50))).toBe(50);
});

it('tells how far the points are from the least that can be redeemed', () => {
  const details = member();
  takePoints(details, { points: 40 });
  expect([details.percentsPointsOutOfMin, details.userPointsToCashback, details.isUsedCashbackPoints]).toEqual([
    40,
    0,
    false,
  ]);
});

it.each([
  [50, 50],
  [49.99, 0],
])('keeps gift cards of 50 for an order of %s: %s', (total, kept) => {
  const details: PaymentDetails = {};
  pay(details, 50);
  dropExceedingGiftCards(details, { goods: 40, total });
  expect(totalGiftCards(details)).toBe(kept);
});
