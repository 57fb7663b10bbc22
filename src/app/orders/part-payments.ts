import { paymentMethod } from '../payments/payment-method';
import type { Order } from './types';

/** Returns how much gift cards, vouchers and points pay of an order. `text` is a key for `translate`. */
export const partPayments = ({ paymentData }: Order): { text: string; amount: number }[] =>
  (paymentData?.secondaryPayments ?? []).map(({ paymentMethodId, amountCharged, initialAmount = 0 }) => ({
    text: paymentMethod(paymentMethodId) ?? '',
    amount: amountCharged || initialAmount,
  }));
