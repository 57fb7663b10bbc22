import { formatDate } from '@angular/common';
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
};

export type Moment = string | number | Date | null | undefined;

/**
 * A moment as the shop writes it, nothing without one. Slots and days keep the shop's own clock, written as UTC; the
 * others are told by the device's.
 */
export const written = (moment: Moment, style: keyof typeof STYLES, isShopClock = true): string =>
  moment ? formatDate(moment, STYLES[style](), 'en', isShopClock ? 'UTC' : undefined) : '';

/** The day of the week in the shopper's language. */
export const weekday = (moment: Moment): string => (moment ? translate(formatDate(moment, 'EEEE', 'en', 'UTC')) : '');

export const getTranslatedFullDateTime = (moment: Date | string): string =>
  `${weekday(moment)}${translate(',')} ${written(moment, 'dayTime')}`;

/** `{{ day.date | written: 'day' }}` */
@Pipe({ name: 'written', pure: false })
export class WrittenPipe implements PipeTransform {
  readonly transform = written;
}
