import type { Bill } from './bill';
import { earnedPoints, leftToPay, applyPointsBalance, usableCashback, usedCashback } from './cashback';
import { dropGiftCardsIfOverTotal, totalGiftCards } from './gift-cards';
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
  [
    'a whole order that costs less than they are worth',
    { points: 600, bill: order(20), gifts: 0, usable: 20, earned: undefined },
  ],
  ['what a gift card leaves to pay', { points: 600, bill: order(20), gifts: 5, usable: 15, earned: undefined }],
  [
    'what a gift card leaves to pay, if they are worth exactly that',
    { points: 600, bill: order(50), gifts: 20, usable: 30, earned: undefined },
  ],
  // Gift cards pay for the delivery, too, but points don't.
  [
    'everything that is left if a gift card also pays the delivery fee',
    { points: 600, bill: order(50, 10), gifts: 30, usable: 30, earned: undefined },
  ],
  ['everything but the delivery fee', { points: 2000, bill: order(50, 10), gifts: 0, usable: 50, earned: undefined }],
  [
    'a part of an order that costs more than they are worth',
    { points: 100, bill: order(50), gifts: 30, usable: 5, earned: 1.5 },
  ],
  [
    'no fraction of a cent more than they are worth',
    { points: 119.9, bill: order(50), gifts: 0, usable: 5.99, earned: 4.4 },
  ],
  ['nothing if a gift card pays everything', { points: 600, bill: order(95), gifts: 95, usable: 0, earned: undefined }],
  [
    'nothing if there are fewer than the club’s minimum',
    { points: 40, bill: order(95), gifts: 0, usable: 0, earned: 9.5 },
  ],
])('loyalty points can pay %s', (_, { points, bill, gifts, usable, earned }) => {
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

it('loyalty points pay nothing if the payment method can’t be combined with others', () => {
  const details = member({ isUsedCashbackPoints: true, userPointsToCashback: 30 });
  expect(leftToPay(details, order(50))).toBe(20);
  expect(leftToPay({ ...details, isStandAlonePaymentMethod: true }, order(50))).toBe(50);
});

it('calculates how close a shopper is to the club’s minimum number of points', () => {
  const details = member();
  applyPointsBalance(details, { points: 40 });
  expect([details.percentsPointsOutOfMin, details.userPointsToCashback, details.isUsedCashbackPoints]).toEqual([
    40,
    0,
    false,
  ]);
});

it.each([
  ['a gift card that pays exactly what the order costs stays', 50, 50],
  ['a gift card that pays more than the order costs is removed', 49.99, 0],
])('when the payment step opens, %s', (_, total, kept) => {
  const details: PaymentDetails = {};
  pay(details, 50);
  dropGiftCardsIfOverTotal(details, { goods: 40, total });
  expect(totalGiftCards(details)).toBe(kept);
});
