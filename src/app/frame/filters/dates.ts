import { Pipe, PipeTransform } from '@angular/core';
import { display } from './display';
import { translate } from './translate';

/** Returns a function that chooses the American format if the shop's currency is the dollar, or else the other one. */
const formatByCountry = (american: string, other: string) => () => (display.currencySymbol === '$' ? american : other);

const getDateFormat = formatByCountry('MM/dd/yyyy', 'dd/MM/yyyy');
const getTimeFormat = formatByCountry('h:mm\u00a0a', 'HH:mm');
const getDayFormat = formatByCountry('MM/dd', 'dd/MM');

/** All formats in which the app shows dates and times. */
const STYLES = {
  date: getDateFormat,
  time: getTimeFormat,
  dateTime: () => `${getDateFormat()} ${getTimeFormat()}`,
  /** Without the year, for days that are close, such as that of a slot. */
  day: getDayFormat,
  dayTime: () => `${getDayFormat()} ${getTimeFormat()}`,
  duration: () => 'H:mm',
  /** The format of the value of a date field. */
  field: () => 'yyyy-MM-dd',
};

export type Moment = string | number | Date | null | undefined;

/**
 * Formats a date or time. Returns an empty text if there is none. Slots and days are in the shop's local time, although
 * they are marked as UTC, and are shown without conversion. For a real point in time, such as when an order was placed,
 * pass false as `isShopClock`, to convert it to the time zone of the device.
 */
export function formatMoment(moment: Moment, style: keyof typeof STYLES, isShopClock = true): string {
  if (!moment) return '';
  const date = new Date(moment);
  if (!isShopClock) date.setTime(date.getTime() - date.getTimezoneOffset() * 60_000);
  const [yyyy, MM, dd, HH, mm] = date.toISOString().split(/\D/);
  const hour = Number(HH);
  const parts: Record<string, unknown> = {
    yyyy,
    MM,
    dd,
    HH,
    mm,
    H: hour,
    h: hour % 12 || 12,
    a: hour < 12 ? 'AM' : 'PM',
  };
  return STYLES[style]().replace(/[a-z]+/gi, part => String(parts[part]));
}

/** Returns the day of the week in the shopper's language. */
export const weekday = (moment: Moment): string =>
  moment ? translate(new Date(moment).toLocaleDateString('en', { weekday: 'long', timeZone: 'UTC' })) : '';

export const getTranslatedFullDateTime = (moment: Date | string): string =>
  `${weekday(moment)}${translate(',')} ${formatMoment(moment, 'dayTime')}`;

/** The pipe for `formatMoment`, as in `{{ day.date | written: 'day' }}`. */
@Pipe({ name: 'written', pure: false })
export class WrittenPipe implements PipeTransform {
  readonly transform = formatMoment;
}
