import { formatMoment } from '../frame/filters/dates';

/**
 * A birth date is stored as midnight, either in UTC or in the time zone where it was entered. In UTC, this may still be
 * the day before. 13 hours later, it is the right day in UTC for all time zones from Auckland to Honolulu.
 */
const EARLIEST_MS = 13 * 3600_000;

/** Returns a stored birth date as the value of a date field. */
export const toDateFieldValue = (moment?: string | null): string =>
  moment ? formatMoment(new Date(moment).getTime() + EARLIEST_MS, 'field') : '';

/** Returns today's date as the value of a date field. Birth dates can't be later. */
export const today = (): string => formatMoment(Date.now(), 'field', false);

/** Returns the value of a date field in the format in which birth dates are stored. */
export const toStoredBirthDate = (day: string): string | null => (day ? `${day}T00:00:00.000Z` : null);
