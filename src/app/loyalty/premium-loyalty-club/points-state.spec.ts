import { monthOf, pointsState, profit } from './points-state';

const club = { minPointsNum: 100, isMinPointsRequired: true, pointsToCashbackRatio: 0.05, moneyToPointRatio: 2 };

it.each([
  ['nothing yet', 0, {}, { isEligible: false, percent: 0 }],
  ['nothing, where nothing is asked for', 0, { minPointsNum: 0 }, { isEligible: false, percent: 0 }],
  ['a part of it', 40, {}, { isEligible: false, percent: 40, missing: 120 }],
  ['a part that no bar shows', 40, { isMinPointsRequired: false }, { isEligible: false, percent: 0 }],
  ['just enough', 100, {}, { isEligible: true, percent: 0, worth: 5 }],
  ['a broken balance', 12.3, { minPointsNum: undefined }, { isEligible: true, minimum: 0, worth: 0.62 }],
  ['a balance that is worth cents, too', 345, {}, { isEligible: true, worth: 17.25 }],
])('a balance: %s', (_name, points, own, state) => {
  expect(pointsState(points, { ...club, ...own })).toMatchObject(state);
});

it('calculates what a member earns in a month and in a year', () => {
  expect(profit(1250, { moneyToPointRatio: 3, pointsToCashbackRatio: 0.0296 })).toEqual({
    points: 416.7,
    monthly: 12.33,
    yearly: 147.96,
  });
  expect(profit(1250)).toEqual({ points: 0, monthly: 0, yearly: 0 });
});

it.each([
  ['2024-03-01T00:00:00', { month: 'March', year: 2024 }],
  ['2023/12/31', { month: 'December', year: 2023 }],
  ['soon', undefined],
])('reads the month and the year from “%s”', (Date, month) => expect(monthOf({ Date })).toEqual(month));
