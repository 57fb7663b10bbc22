import { type Retailer, createRetailer } from './data/retailer.ts';
import type { DemoOptions } from './server.ts';

/** What one running back end remembers. Files of routes add the records that they work on. */
export interface State {
  retailer: Retailer;
  /** The time in the shop, which a test may set. */
  now(): Date;
}

export function createState({ settings, retailer, now }: DemoOptions): State {
  const ahead = now ? now.getTime() - Date.now() : 0;
  return {
    retailer: createRetailer(settings, retailer),
    now: () => new Date(Date.now() + ahead),
  };
}
