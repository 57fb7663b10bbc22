import { monthOf, pointsState, calculateProfit } from './points-state';

const club = { minPointsNum: 100, isMinPointsRequired: true, pointsToCashbackRatio: 0.05, moneyToPointRatio: 2 };

it.each([
  ['no points', 0, {}, { isEligible: false, percent: 0 }],
  ['no points, if there is no minimum', 0, { minPointsNum: 0 }, { isEligible: false, percent: 0 }],
  ['less than the minimum', 40, {}, { isEligible: false, percent: 40, missing: 120 }],
  [
    'less than the minimum, without a progress bar',
    40,
    { isMinPointsRequired: false },
    { isEligible: false, percent: 0 },
  ],
  ['exactly the minimum', 100, {}, { isEligible: true, percent: 0, worth: 5 }],
  ['a number with decimals', 12.3, { minPointsNum: undefined }, { isEligible: true, minimum: 0, worth: 0.62 }],
  ['a number whose value has cents', 345, {}, { isEligible: true, worth: 17.25 }],
])('calculates the value of points, and whether they can be redeemed: %s', (_name, points, own, state) => {
  expect(pointsState(points, { ...club, ...own })).toMatchObject(state);
});

it('calculates what a member earns in a month and in a year', () => {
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
])('reads the month and the year from “%s”', (Date, month) => expect(monthOf({ Date })).toEqual(month));
