import { monthOf, pointsState, calculateProfit } from './points-state';

const club = { minPointsNum: 100, isMinPointsRequired: true, pointsToCashbackRatio: 0.05, moneyToPointRatio: 2 };

it.each([
  ['can’t be redeemed if there are none', 0, {}, { isEligible: false, percent: 0 }],
  [
    'can’t be redeemed if there are none, even without a minimum',
    0,
    { minPointsNum: 0 },
    { isEligible: false, percent: 0 },
  ],
  ['can’t be redeemed if there are fewer than the minimum', 40, {}, { isEligible: false, percent: 40, missing: 120 }],
  [
    'show no progress towards the minimum if the club doesn’t want that',
    40,
    { isMinPointsRequired: false },
    { isEligible: false, percent: 0 },
  ],
  ['can be redeemed if there are exactly as many as the minimum', 100, {}, { isEligible: true, percent: 0, worth: 5 }],
  [
    'have a value that is rounded to cents',
    12.3,
    { minPointsNum: undefined },
    { isEligible: true, minimum: 0, worth: 0.62 },
  ],
  ['are worth 17.25 if the shopper has 345 of them', 345, {}, { isEligible: true, worth: 17.25 }],
])('loyalty points %s', (_name, points, own, state) => {
  expect(pointsState(points, { ...club, ...own })).toMatchObject(state);
});

it('calculates how much money a member’s points are worth per month and per year', () => {
  expect(calculateProfit(1250, { moneyToPointRatio: 3, pointsToCashbackRatio: 0.0296 })).toEqual({
    points: 416.7,
    monthly: 12.33,
    yearly: 147.96,
  });
  expect(calculateProfit(1250)).toEqual({ points: 0, monthly: 0, yearly: 0 });
});

it.each([
  ['2024-03-01T00:00:00', { month: 'March', year: 2024 }],
  ['2023/12/31', { month: 'December', year: 2023 }],
  ['soon', undefined],
])('in the history of points, the month and year of “%s” are %j', (Date, month) =>
  expect(monthOf({ Date })).toEqual(month),
);
