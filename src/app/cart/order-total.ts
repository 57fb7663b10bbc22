import type { CartTotals } from './types';

/** Returns the total price of the order, with the fees for service and delivery. */
export const orderTotal = ({ finalPriceWithTax, serviceFee, deliveryCost }: CartTotals): number =>
  finalPriceWithTax + serviceFee.finalPriceWithTax + deliveryCost.finalPriceWithTax;
