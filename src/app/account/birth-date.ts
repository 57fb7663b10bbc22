import { formatDate } from '@angular/common';

const HALF_A_DAY_MS = 12 * 3600_000;

/**
 * A birth date as a date field takes it. The record holds the midnight with which that day began, in UTC or wherever it
 * was chosen: the nearest day is meant.
 */
export const dayOf = (moment?: string | null): string =>
  moment ? formatDate(new Date(moment).getTime() + HALF_A_DAY_MS, 'yyyy-MM-dd', 'en', 'UTC') : '';
