import type { CheckoutMethod } from './enums';

/** What the shopper has said of an order that isn't placed yet. */
export interface CheckoutData {
  method?: CheckoutMethod;
}

declare module '../frame/config/config' {
  interface ConfigRecords {
    checkoutData?: CheckoutData;
  }
}
