import { paymentMethod } from '../payments/payment-method';
import type { Order } from './types';

/** Returns how much gift cards, vouchers and points pay of an order. `text` is a key for `translate`. */
export function partPayments(order: Order): { text: string; amount: number }[] {
  // Until the order is charged, the back end may send 0 for each part. After that, 0 means that the part paid nothing.
  const isCharged = order.amountCharged || order.overallCharged;
  const parts = order.paymentData?.secondaryPayments ?? [];
  return parts.map(({ paymentMethodId, amountCharged, initialAmount = 0 }) => ({
    text: paymentMethod(paymentMethodId) ?? '',
    amount: isCharged ? (amountCharged ?? initialAmount) : amountCharged || initialAmount,
  }));
}
