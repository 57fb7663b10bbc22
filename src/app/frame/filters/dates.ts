import { Pipe, PipeTransform } from '@angular/core';
import { display } from './display';
import { translate } from './translate';

/** By the country's habit, which the currency tells. */
const either = (american: string, other: string) => () => (display.currencySymbol === '$' ? american : other);

const getDateFormat = either('MM/dd/yyyy', 'dd/MM/yyyy');
const getTimeFormat = either('h:mm\u00a0a', 'HH:mm');
const getDayFormat = either('MM/dd', 'dd/MM');

/** Every way in which the shop writes a date or a time. */
const STYLES = {
  date: getDateFormat,
  time: getTimeFormat,
  dateTime: () => `${getDateFormat()} ${getTimeFormat()}`,
  /** Of the coming weeks: a slot's. */
  day: getDayFormat,
  dayTime: () => `${getDayFormat()} ${getTimeFormat()}`,
  duration: () => 'H:mm',
  /** As a date field takes it. */
  field: () => 'yyyy-MM-dd',
};

export type Moment = string | number | Date | null | undefined;

/**
 * A moment as the shop writes it, nothing without one. Slots and days keep the shop's own clock, written as UTC; the
 * others are told by the device's.
 */
export function written(moment: Moment, style: keyof typeof STYLES, isShopClock = true): string {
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

/** The day of the week in the shopper's language. */
export const weekday = (moment: Moment): string =>
  moment ? translate(new Date(moment).toLocaleDateString('en', { weekday: 'long', timeZone: 'UTC' })) : '';

export const getTranslatedFullDateTime = (moment: Date | string): string =>
  `${weekday(moment)}${translate(',')} ${written(moment, 'dayTime')}`;

/** `{{ day.date | written: 'day' }}` */
@Pipe({ name: 'written', pure: false })
export class WrittenPipe implements PipeTransform {
  readonly transform = written;
}
