import { EnLanguage } from '../../translations/languages';
import { weekday, formatMoment } from './dates';
import { setDisplay } from './display';

const use = (currencySymbol: string) => setDisplay({ language: EnLanguage, retailerCulture: 'en', currencySymbol });

const at = (time: string) => `2026-03-05T${time}:00.000Z`;

it.each([
  ['Israel, just after midnight', '₪', at('00:05'), '05/03/2026 00:05'],
  ['Israel, in the afternoon', '₪', at('15:30'), '05/03/2026 15:30'],
  ['USA, just after midnight', '$', at('00:05'), '03/05/2026 12:05\u00a0AM'],
  ['USA, at noon', '$', at('12:00'), '03/05/2026 12:00\u00a0PM'],
  ['USA, in the afternoon', '$', at('15:30'), '03/05/2026 3:30\u00a0PM'],
])('formats a time as usual in the shop’s country (%s)', (_, currencySymbol, moment, text) => {
  use(currencySymbol);
  expect(formatMoment(moment, 'dateTime')).toBe(text);
  expect(formatMoment(new Date(moment), 'dateTime')).toBe(text);
  expect(weekday(moment)).toBe('Thursday');
});

it('can format a time in the device’s time zone instead of the shop’s', () => {
  use('₪');
  expect(formatMoment(new Date(2026, 6, 1, 0, 5).getTime(), 'dateTime', false)).toBe('01/07/2026 00:05');
});

it('formats a duration in hours and minutes, such as 2:30', () => {
  expect(formatMoment(at('02:30'), 'duration')).toBe('2:30');
  expect(formatMoment(null, 'date') + weekday(undefined)).toBe('');
});
