import type { LoyaltyClubConfig, LoyaltyMonth } from '../types';

/** What a number of points is worth, and whether it can be redeemed. */
export interface PointsState {
  isEligible: boolean;
  minimum: number;
  /** The value of the points in money. */
  worth: number;
  /**
   * How much money the shopper still has to spend to reach the minimum. Negative if they have more points than that.
   */
  missing: number;
  /**
   * How much of the progress bar is filled: the points as a percentage of the minimum. 0 for clubs without
   * `isMinPointsRequired`. Also 0 if the minimum is reached, because the bar is hidden then.
   */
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
 * Calculates how many points a member earns by spending this amount in a month. Also returns how much money these
 * points are worth per month and per year.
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
