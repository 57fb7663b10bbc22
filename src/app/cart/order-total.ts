import type { CartTotals } from './types';

/** What the order of a cart costs: its goods with the service fee and the delivery. */
export const orderTotal = ({ finalPriceWithTax, serviceFee, deliveryCost }: CartTotals): number =>
  finalPriceWithTax + serviceFee.finalPriceWithTax + deliveryCost.finalPriceWithTax;
