import type { Config } from '../frame/config/config';
import { roundCurrency } from '../frame/filters/currency';
import type { Loyalty } from '../loyalty/loyalty';
import type { Bill } from './bill';
import { totalGiftCards } from './gift-cards';
import type { PaymentDetails } from './types';

const toTenth = (value: number) => Math.round(value * 10 + 1e-6) / 10;

/** The shopper's points suffice to be redeemed. */
const areEnough = ({ activeCashbackLoyalty: club, userCashbackLoyalty }: PaymentDetails): boolean =>
  !club?.isMinPointsRequired || (userCashbackLoyalty?.points ?? 0) >= (club.minPointsNum ?? 0);

/** What the points can pay: of the goods alone, and only what the gift cards leave over. */
export function usableCashback(details: PaymentDetails, bill: Bill): number {
  const { userPointsToCashback: worth = 0 } = details;
  return Math.max(0, roundCurrency(Math.min(worth, bill.goods, bill.total - totalGiftCards(details))));
}

/** What they pay of this order; nothing beside a way to pay that takes no other. */
export const usedCashback = (details: PaymentDetails, bill: Bill): number =>
  details.isUsedCashbackPoints && !details.isStandAlonePaymentMethod ? usableCashback(details, bill) : 0;

/** What the points and gift cards leave to pay. So much another gift card or a voucher can pay, too. */
export const leftToPay = (details: PaymentDetails, bill: Bill): number =>
  Math.max(0, roundCurrency(bill.total - totalGiftCards(details) - usedCashback(details, bill)));

/** About how many points the order earns, by the goods that are paid with money; none for nothing. */
export function earnedPoints(details: PaymentDetails, bill: Bill): number | undefined {
  const { activeCashbackLoyalty: club } = details;
  const left = bill.goods - totalGiftCards(details) - usedCashback(details, bill);
  return left > 0 && club?.moneyToPointRatio ? toTenth(left / club.moneyToPointRatio) : undefined;
}

/** Finds the shopper's club whose points are money. */
export function findCashbackClub(details: PaymentDetails, { retailer }: Config, loyalty: Loyalty): void {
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

/** Takes in what the back end says of the points. */
export function takePoints(details: PaymentDetails, answer: { points: number | string; token?: string }): void {
  const { activeCashbackLoyalty: club, userCashbackLoyalty: membership } = details;
  if (!club || !membership) return;
  const points = Number(answer.points) || 0;
  const { minPointsNum = 0, pointsToCashbackAmount, cashbackAmount = 0 } = club;
  membership.points = points;
  membership.pointsToken = answer.token;
  const isEnough = areEnough(details);
  details.userPointsToCashback =
    isEnough && pointsToCashbackAmount ? (points / pointsToCashbackAmount) * cashbackAmount : 0;
  details.percentsPointsOutOfMin = isEnough ? 0 : (points / minPointsNum) * 100;
  details.isUsedCashbackPoints = !!membership.redeemedPointsAmount && !!details.isLoyaltyPackageEnabled && isEnough;
}
