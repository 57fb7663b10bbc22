import type { CartTotals } from './types';

/** Returns the price of the whole order: products, service fee and delivery. */
export const orderTotal = ({ finalPriceWithTax, serviceFee, deliveryCost }: CartTotals): number =>
  finalPriceWithTax + serviceFee.finalPriceWithTax + deliveryCost.finalPriceWithTax;
