import { formatMoment } from '../frame/filters/dates';

/**
 * Birth dates are stored as local midnight, which is between 13 hours before midnight in UTC (Auckland in summer) and
 * 10 hours after it (Honolulu). So 13 hours later, the date in UTC is the birth date in all these time zones.
 */
const EARLIEST_MS = 13 * 3600_000;

/**
 * Returns a stored birth date as the value of a date field. It is stored as the midnight at which that day began,
 * either in UTC or in the time zone where it was entered.
 */
export const toDateFieldValue = (moment?: string | null): string =>
  moment ? formatMoment(new Date(moment).getTime() + EARLIEST_MS, 'field') : '';

/** Returns today's date as the value of a date field. Birth dates can't be later. */
export const today = (): string => formatMoment(Date.now(), 'field', false);

/** Returns the value of a date field in the format in which birth dates are stored. */
export const toStoredBirthDate = (day: string): string | null => (day ? `${day}T00:00:00.000Z` : null);
