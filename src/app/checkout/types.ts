import type { CheckoutMethod } from './enums';
import type { PaymentDetails } from './payments/types';

/** What the shopper has said of an order that isn't placed yet. */
export interface CheckoutData {
  method?: CheckoutMethod;
  paymentDetails?: PaymentDetails;
}

declare module '../frame/config/config' {
  interface ConfigRecords {
    checkoutData?: CheckoutData;
  }
}
