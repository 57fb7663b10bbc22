import { formatDate } from '@angular/common';

/** Midnight is so long before that of UTC in Auckland, and 10 hours after it in Honolulu. */
const EARLIEST_MS = 13 * 3600_000;

/**
 * A birth date as a date field takes it. The record holds the midnight with which that day began, in UTC or wherever it
 * was chosen.
 */
export const dayOf = (moment?: string | null): string =>
  moment ? formatDate(new Date(moment).getTime() + EARLIEST_MS, 'yyyy-MM-dd', 'en', 'UTC') : '';

/** The latest that there can be. */
export const today = (): string => formatDate(Date.now(), 'yyyy-MM-dd', 'en');

/** The same day as the record takes it. */
export const birthDateOf = (day: string): string | null => (day ? `${day}T00:00:00.000Z` : null);
