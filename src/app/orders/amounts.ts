import { isOrderInStatuses } from './edit/edit-policy';
import { ORDER_STATUSES, ORDER_STATUS_STAGES } from './enums';
import type { EbtPayment, Order } from './types';

/** Whether the store has packed and charged the order, so that its final amount is known. */
export const isCollected = (order: Order): boolean =>
  isOrderInStatuses(order, ORDER_STATUS_STAGES.READY) || isOrderInStatuses(order, ORDER_STATUS_STAGES.FINISH);

/** Whether the store has got far enough with the order to show which products the shopper gets. */
export const hasPickedProducts = ({ statusId }: Order): boolean =>
  ![ORDER_STATUSES.NEW, ORDER_STATUSES.CANCELLED, ORDER_STATUSES.PROCESSING].some(status => status === statusId);

/** Returns the estimated total of an order that hasn't been charged yet. */
export const expectedTotal = ({ totalAmount, ebtSnapTaxSaved, ebtWeightDeposit }: Order): number =>
  (totalAmount ?? 0) - (ebtSnapTaxSaved ?? 0) + (ebtWeightDeposit ?? 0);

/** Returns the final amount if the store has already packed and charged the order. Otherwise, returns the estimate. */
export const shownAmount = (order: Order): number =>
  isCollected(order) ? order.overallCharged || order.amountCharged || 0 : expectedTotal(order);

/** Returns what was reserved on an EBT card, what was charged in the end, and what was refunded. */
export function ebtCharges({ paymentData }: Order) {
  const { ebtSNAPPayment: snap, ebtCashPayment: cash } = paymentData ?? {};
  const reserved = (payment?: EbtPayment) => payment?.preAuthAmount || payment?.amountCharged || 0;
  const refund = (payment?: EbtPayment) =>
    payment?.amountCharged == null ? 0 : (payment.preAuthAmount ?? 0) - payment.amountCharged;
  return {
    ebtSNAPPayment: reserved(snap),
    ebtCashPayment: reserved(cash),
    ebtFinalizedAmount: (snap?.amountCharged ?? 0) + (cash?.amountCharged ?? 0),
    ebtSNAPRefund: refund(snap),
    ebtCashRefund: refund(cash),
  };
}
