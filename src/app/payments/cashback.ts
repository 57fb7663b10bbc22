import type { Config } from '../frame/config/config';
import { roundBalance, roundCurrency } from '../frame/filters/currency';
import type { Loyalty } from '../loyalty/loyalty';
import type { Bill } from './bill';
import { totalGiftCards } from './gift-cards';
import type { PaymentDetails } from './types';

const roundToTenth = (value: number) => Math.round(value * 10 + 1e-6) / 10;

/** Whether the shopper has enough points to redeem them. */
const hasEnoughPoints = ({ activeCashbackLoyalty: club, userCashbackLoyalty }: PaymentDetails): boolean =>
  !club?.isMinPointsRequired || (userCashbackLoyalty?.points ?? 0) >= (club.minPointsNum ?? 0);

/**
 * Returns the amount that the points can pay. They pay only for products, not for fees, and only what gift cards leave.
 */
export function usableCashback(details: PaymentDetails, bill: Bill): number {
  const { userPointsToCashback: worth = 0 } = details;
  return Math.max(0, roundCurrency(Math.min(worth, bill.goods, bill.total - totalGiftCards(details))));
}

/**
 * Returns the amount that the points pay. It is 0 if the shopper doesn't use them, or if the payment method can't be
 * combined with others.
 */
export const usedCashback = (details: PaymentDetails, bill: Bill): number =>
  details.isUsedCashbackPoints && !details.isStandAlonePaymentMethod ? usableCashback(details, bill) : 0;

/**
 * Returns the amount that points and gift cards leave to pay. Another gift card or a voucher can pay up to this amount.
 */
export const leftToPay = (details: PaymentDetails, bill: Bill): number =>
  Math.max(0, roundCurrency(bill.total - totalGiftCards(details) - usedCashback(details, bill)));

/**
 * Returns about how many points the shopper earns with the order, or undefined for none. Products that are paid with
 * points or gift cards earn none.
 */
export function earnedPoints(details: PaymentDetails, bill: Bill): number | undefined {
  const { activeCashbackLoyalty: club } = details;
  const left = bill.goods - totalGiftCards(details) - usedCashback(details, bill);
  return left > 0 && club?.moneyToPointRatio ? roundToTenth(left / club.moneyToPointRatio) : undefined;
}

/** Finds the shopper's loyalty club whose points can pay for orders, and sets it in `details`. */
export function setCashbackClub(details: PaymentDetails, { retailer }: Config, loyalty: Loyalty): void {
  details.isLoyaltyPackageEnabled = loyalty.isLoyaltyPremiumPackageEnabled();
  details.userCashbackLoyalty = loyalty.findUserCashbackLoyaltyClub();
  details.activeCashbackLoyalty = undefined;
  details.isRedeemedNow = false;
  const id = details.userCashbackLoyalty?.loyaltyClubId;
  for (const { name, clientConfig } of retailer?.loyaltyClubDrivers ?? []) {
    const club = clientConfig?.loyaltyClubs?.[id!];
    if (!club?.pointsToCashback) continue;
    details.activeCashbackLoyalty = { ...club, name, pointsDecimalRound: clientConfig!.pointsDecimalRound };
  }
  if (!details.activeCashbackLoyalty) details.isUsedCashbackPoints = false;
}

/** Stores the shopper's points in `details`, as the back end has sent them, and how much money the points are worth. */
export function applyPointsBalance(details: PaymentDetails, answer: { points: number | string; token?: string }): void {
  const { activeCashbackLoyalty: club, userCashbackLoyalty: membership } = details;
  if (!club || !membership) return;
  const points = Number(answer.points) || 0;
  const { minPointsNum = 0, pointsToCashbackAmount, cashbackAmount = 0 } = club;
  membership.points = points;
  membership.pointsToken = answer.token;
  const isEnough = hasEnoughPoints(details);
  details.userPointsToCashback =
    isEnough && pointsToCashbackAmount ? roundBalance((points / pointsToCashbackAmount) * cashbackAmount) : 0;
  details.percentsPointsOutOfMin = isEnough ? 0 : (points / minPointsNum) * 100;
  details.isUsedCashbackPoints = !!membership.redeemedPointsAmount && !!details.isLoyaltyPackageEnabled && isEnough;
}
