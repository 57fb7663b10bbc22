import { paymentMethod } from '../payments/payment-method';
import type { Order } from './types';

/** What gift cards, vouchers and points pay of an order, each by the name that is to be translated. */
export const partPayments = ({ paymentData }: Order): { text: string; amount: number }[] =>
  (paymentData?.secondaryPayments ?? []).map(({ paymentMethodId, amountCharged, initialAmount = 0 }) => ({
    text: paymentMethod(paymentMethodId) ?? '',
    amount: amountCharged ?? initialAmount,
  }));
