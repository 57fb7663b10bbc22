import type { Config } from './config';

/** A moment with the retailer's wall clock in its UTC fields, as the back end writes slots and their days. */
export const onShopClock = (moment: Date | string | number, { timeZoneOffset }: Pick<Config, 'timeZoneOffset'>): Date =>
  new Date(new Date(moment).getTime() - timeZoneOffset * 60_000);
