import { formatDate } from '@angular/common';
import { settings } from './settings';
import { translate } from './translate';

const isUs = () => settings.currencySymbol === '$';

/** How the shop writes dates and times, for `date` and `formatDate`. */
export const getDateFormat = (): string => (isUs() ? 'MM/dd/yyyy' : 'dd/MM/yyyy');
export const getTimeFormat = (): string => (isUs() ? 'h:mma' : 'HH:mm');
export const getDateTimeFormat = (): string => `${getDateFormat()} ${getTimeFormat()}`;

/** Weekday, day and time of a moment whose clock is kept in UTC. */
export function getTranslatedFullDateTime(date: Date | string): string {
  const day = translate(formatDate(date, 'EEEE', 'en', 'UTC'));
  return `${day}${translate(',')} ${formatDate(date, isUs() ? 'MM/dd hh:mm a' : 'dd/MM HH:mm', 'en', 'UTC')}`;
}
