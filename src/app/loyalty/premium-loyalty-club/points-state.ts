import type { LoyaltyClubConfig, LoyaltyMonth } from '../types';

/** What a balance is good for. */
export interface PointsState {
  isEligible: boolean;
  minimum: number;
  /** In money. */
  worth: number;
  /** The money to spend until the minimum is reached. */
  missing: number;
  /** How far it is from the minimum, in percent; 0 where there is no way left to go. */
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

/** What spending so much a month brings. */
export function profit(spent: number, club: LoyaltyClubConfig = {}, pointsDecimals = 1) {
  const { moneyToPointRatio, pointsToCashbackRatio = 0 } = club;
  const earned = moneyToPointRatio ? spent / moneyToPointRatio : 0;
  const monthly = round(earned * pointsToCashbackRatio, 2);
  return { points: round(earned, pointsDecimals), monthly, yearly: round(12 * monthly, 2) };
}

const MONTHS = 'January February March April May June July August September October November December'.split(' ');

/** The month's English name and its year: "2024-03-01T00:00:00" is March 2024 wherever the shopper is. */
export function monthOf({ Date: date }: Pick<LoyaltyMonth, 'Date'>): { month: string; year: number } | undefined {
  const [, year, month] = /^(\d{4})\D(\d{1,2})/.exec(date) ?? [];
  const name = MONTHS[Number(month) - 1];
  return name ? { month: name, year: Number(year) } : undefined;
}
