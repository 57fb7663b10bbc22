import type { Injector } from '@angular/core';
import { insist } from '../frame/later';
import type { OrderLookup } from '../checkout/submission/order-lookup';

/** What knows how the last order ended, and lets one be placed at a time. It is fetched by whoever needs it first. */
export const orderLookup = async (injector: Injector): Promise<OrderLookup> =>
  injector.get((await insist(() => import('../checkout/submission/order-lookup'))).OrderLookup);
