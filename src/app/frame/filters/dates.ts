import { formatDate } from '@angular/common';
import { Pipe, PipeTransform } from '@angular/core';
import { settings } from './settings';
import { translate } from './translate';

/** By the country's habit, which the currency tells. */
const either = (american: string, other: string) => () => (settings.currencySymbol === '$' ? american : other);

export const getDateFormat = either('MM/dd/yyyy', 'dd/MM/yyyy');
export const getTimeFormat = either('h:mma', 'HH:mm');
export const getDateTimeFormat = (): string => `${getDateFormat()} ${getTimeFormat()}`;

/** Every way in which the shop writes a date or a time. */
const STYLES = {
  date: getDateFormat,
  time: getTimeFormat,
  dateTime: getDateTimeFormat,
  shortDate: either('MM/dd/yy', 'dd/MM/yy'),
  /** An order's slot. */
  orderTime: either('hh:mma', 'HH:mm'),
  /** A slot to choose, and its day. */
  slotTime: either('hh:mm a', 'HH:mm'),
  slotDay: either('MM/dd', 'dd/MM'),
  slot: either('MM/dd hh:mm a', 'dd/MM HH:mm'),
  /** An updated order's day. */
  shortDay: either('M/d', 'd/M'),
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
  `${weekday(moment)}${translate(',')} ${written(moment, 'slot')}`;

/** `{{ day.date | written: 'slotDay' }}` */
@Pipe({ name: 'written', pure: false })
export class WrittenPipe implements PipeTransform {
  readonly transform = written;
}
