import { reckonCashback, takePoints } from './cashback';
import { dropExceedingGiftCards, setGiftCards } from './gift-cards';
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
  setGiftCards(details, amount ? { 34: { methodId: 34, amount } } : {});

it.each([
  { points: 600, goods: 20, gifts: 0, usable: 20, earned: 2 },
  { points: 600, goods: 20, gifts: 5, usable: 15, earned: 1.5 },
  { points: 100, goods: 50, gifts: 30, usable: 0, earned: 2 },
  { points: 600, goods: 95, gifts: 95, usable: 0, earned: null },
  { points: 40, goods: 95, gifts: 0, usable: undefined, earned: 9.5 },
])('$points points beside gift cards of $gifts for goods of $goods', ({ points, goods, gifts, usable, earned }) => {
  const details = member();
  takePoints(details, { points, token: 'proof' });
  pay(details, gifts);
  // However often it is reckoned
  for (let times = 0; times < 3; times++) reckonCashback(details, goods);
  expect(details.userCashbackLoyalty!.availableUserCashback).toBe(usable);
  expect(details.currentOrderPoints).toBe(earned);
});

it('gives back what a gift card took, and counts what is redeemed', () => {
  const details = member();
  details.userCashbackLoyalty!.redeemedPointsAmount = 5;
  takePoints(details, { points: 100 });
  pay(details, 30);
  reckonCashback(details, 50);
  expect(details.userCashbackLoyalty!.availableUserCashback).toBe(0);
  pay(details, 0);
  reckonCashback(details, 50);
  expect([details.isUsedCashbackPoints, details.userCashbackLoyalty!.availableUserCashback]).toEqual([true, 5]);
  expect(details.currentOrderPoints).toBe(4.5);
});

it('tells how far the points are from the least that can be redeemed', () => {
  const details = member();
  takePoints(details, { points: 40 });
  expect([details.precentsPointsOutOfMin, details.userPointsToCashback, details.isUsedCashbackPoints]).toEqual([
    40,
    0,
    false,
  ]);
});

it.each([
  [50, 50],
  [49.99, 0],
])('keeps gift cards of 50 beside goods of %s: %s', (goods, kept) => {
  const details: PaymentDetails = {};
  pay(details, 50);
  dropExceedingGiftCards(details, goods);
  expect(details.totalGiftCards).toBe(kept);
});
