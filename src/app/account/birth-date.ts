import { written } from '../frame/filters/dates';

/** Midnight is so long before that of UTC in Auckland, and 10 hours after it in Honolulu. */
const EARLIEST_MS = 13 * 3600_000;

/**
 * A birth date as a date field takes it. The record holds the midnight with which that day began, in UTC or wherever it
 * was chosen.
 */
export const dayOf = (moment?: string | null): string =>
  moment ? written(new Date(moment).getTime() + EARLIEST_MS, 'field') : '';

/** The latest that there can be. */
export const today = (): string => written(Date.now(), 'field', false);

/** The same day as the record takes it. */
export const birthDateOf = (day: string): string | null => (day ? `${day}T00:00:00.000Z` : null);
