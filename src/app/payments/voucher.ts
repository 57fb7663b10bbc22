import { roundCurrency } from '../frame/filters/currency';
import type { RequestError } from '../frame/api/types';
import type { Bill } from './bill';
import { leftToPay } from './cashback';
import { type PaymentMethodId, type PaymentMethodName, traitsOf } from './methods';
import type { PaymentDetails, VoucherAnswer } from './types';

/** Whether the payment method is a voucher. Vouchers pay a part of the order, and a credit card pays the rest. */
export const isVoucher = (method?: PaymentMethodId | PaymentMethodName): boolean => !!traitsOf(method).isVoucher;

/**
 * Returns the highest amount that the voucher can pay: its balance, but not more than points and gift cards leave to
 * pay.
 */
export const voucherLimit = (details: PaymentDetails, bill: Bill): number =>
  roundCurrency(Math.min(details.tavPlusCard?.balance ?? 0, leftToPay(details, bill)));

/** Returns the texts that tell the shopper why a voucher can't be used, or undefined if it can be used. */
export function voucherFault(voucher: VoucherAnswer) {
  const failure = voucher.error as Partial<RequestError> | undefined;
  if (failure?.statusCode === 403 && failure.response?.error === 'userIsBlocked') {
    return {
      title: 'Multiple attempts',
      text: 'Due multiple unsuccessful attempts ,the process cannot be completed',
      buttonText: 'OK',
    };
  }
  if (failure || !voucher.token) {
    return {
      title: 'An error occurred while processing the voucher',
      text: 'Try again or check your voucher details',
      buttonText: 'TRY AGAIN',
    };
  }
  if (voucher.balance) return undefined;
  return {
    title: 'Your voucher has been fully utilized',
    text: 'Try another voucher number or choose a different payment method',
    buttonText: 'OK',
  };
}
