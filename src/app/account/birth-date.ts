import { written } from '../frame/filters/dates';

/**
 * The day begins up to 13 hours before UTC (in Auckland's summer) and up to 10 hours after it (in Honolulu). 13 hours
 * after midnight in any of these time zones, UTC has the same date.
 */
const EARLIEST_MS = 13 * 3600_000;

/**
 * Returns a stored birth date as the value of a date field. It is stored as the midnight at which that day began,
 * either in UTC or in the time zone where it was entered.
 */
export const dayOf = (moment?: string | null): string =>
  moment ? written(new Date(moment).getTime() + EARLIEST_MS, 'field') : '';

/** Returns today's date as the value of a date field. Birth dates can't be later. */
export const today = (): string => written(Date.now(), 'field', false);

/** Returns the value of a date field in the format in which birth dates are stored. */
export const birthDateOf = (day: string): string | null => (day ? `${day}T00:00:00.000Z` : null);
