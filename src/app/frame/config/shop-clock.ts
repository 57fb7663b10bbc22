import type { Config } from './config';

/**
 * Returns a date whose UTC fields contain the retailer's local time. The back end writes slots and their days like
 * this.
 */
export const toShopTime = (moment: Date | string | number, { timeZoneOffset }: Pick<Config, 'timeZoneOffset'>): Date =>
  new Date(new Date(moment).getTime() - timeZoneOffset * 60_000);
