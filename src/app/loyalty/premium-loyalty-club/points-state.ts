import type { LoyaltyClubConfig, LoyaltyMonth } from '../types';

/** What a number of points is worth, and whether it can be redeemed. */
export interface PointsState {
  isEligible: boolean;
  minimum: number;
  /** The value of the points in money. */
  worth: number;
  /** How much money the shopper has to spend to reach the minimum. */
  missing: number;
  /** How much of the minimum the shopper has, in percent. 0 if they have reached it, or if there is none. */
  percent: number;
}

const round = (value: number, decimals: number) => Number(value.toFixed(decimals));

export function pointsState(points: number, club: LoyaltyClubConfig): PointsState {
  const { minPointsNum: minimum = 0, pointsToCashbackRatio = 0, moneyToPointRatio = 0, isMinPointsRequired } = club;
  return {
    isEligible: points > 0 && points >= minimum,
    minimum,
    worth: round(points * pointsToCashbackRatio, 2),
    missing: (minimum - points) * moneyToPointRatio,
    percent: isMinPointsRequired && points > 0 && points < minimum ? (points / minimum) * 100 : 0,
  };
}

/**
 * Returns how many points a member earns if they spend this amount in a month, and what these are worth in a month and
 * in a year.
 */
export function calculateProfit(spent: number, club: LoyaltyClubConfig = {}, pointsDecimals = 1) {
  const { moneyToPointRatio, pointsToCashbackRatio = 0 } = club;
  const earned = moneyToPointRatio ? spent / moneyToPointRatio : 0;
  const monthly = round(earned * pointsToCashbackRatio, 2);
  return { points: round(earned, pointsDecimals), monthly, yearly: round(12 * monthly, 2) };
}

const MONTHS = 'January February March April May June July August September October November December'.split(' ');

/** Returns the English name of the month, and the year. They don't depend on the device's time zone. */
export function monthOf({ Date: date }: Pick<LoyaltyMonth, 'Date'>): { month: string; year: number } | undefined {
  const [, year, month] = /^(\d{4})\D(\d{1,2})/.exec(date) ?? [];
  const name = MONTHS[Number(month) - 1];
  return name ? { month: name, year: Number(year) } : undefined;
}
