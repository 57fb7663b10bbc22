import type { Config } from '../../frame/config/config';
import { roundCurrency } from '../../frame/filters/currency';
import type { Loyalty } from '../../loyalty/loyalty';
import type { PaymentDetails } from './types';

const toTenth = (value: number) => Math.round(value * 10 + 1e-6) / 10;

/** The shopper's points suffice to be redeemed. */
const areEnough = ({ activeCashbackLoyalty: club, userCashbackLoyalty }: PaymentDetails): boolean =>
  !club?.isMinPointsRequired || (userCashbackLoyalty?.points ?? 0) >= (club.minPointsNum ?? 0);

/** What is left for the card to pay of the goods. */
export function leftForCard(details: PaymentDetails, goods: number): number {
  const cashback = details.isUsedCashbackPoints ? (details.userCashbackLoyalty?.availableUserCashback ?? 0) : 0;
  return Math.max(0, goods - (details.totalGiftCards ?? 0) - cashback);
}

/** Reckons anew what points may pay of the goods beside the gift cards, and about how many the order earns. */
export function reckonCashback(details: PaymentDetails, goods: number): void {
  const {
    activeCashbackLoyalty: club,
    userCashbackLoyalty: membership,
    userPointsToCashback,
    totalGiftCards,
  } = details;
  if (!club || !membership) return;
  if (userPointsToCashback) {
    const most = Math.min(userPointsToCashback, goods);
    membership.availableUserCashback = Math.max(0, roundCurrency(most - (totalGiftCards ?? 0)));
  }
  const left = leftForCard(details, goods);
  details.currentOrderPoints = left > 0 && club.moneyToPointRatio ? toTenth(left / club.moneyToPointRatio) : null;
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
  details.precentsPointsOutOfMin = isEnough ? 0 : (points / minPointsNum) * 100;
  details.isUsedCashbackPoints = !!membership.redeemedPointsAmount && !!details.isLoyaltyPackageEnabled && isEnough;
}
