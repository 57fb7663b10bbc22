import { isOrderInStatuses } from './edit/edit-policy';
import { ORDER_STATUSES, ORDER_STATUS_STAGES } from './enums';
import type { EbtPayment, Order } from './types';

/** What will be charged is known. */
export const isCollected = (order: Order): boolean =>
  isOrderInStatuses(order, ORDER_STATUS_STAGES.READY) || isOrderInStatuses(order, ORDER_STATUS_STAGES.FINISH);

/** Something has been put into the shopper's bags. */
export const isBeingReceived = ({ statusId }: Order): boolean =>
  ![ORDER_STATUSES.NEW, ORDER_STATUSES.CANCELLED, ORDER_STATUSES.PROCESSING].some(status => status === statusId);

/** What the order was going to cost when it was placed. */
export const expectedTotal = ({ totalAmount, ebtSnapTaxSaved, ebtWeightDeposit }: Order): number =>
  (totalAmount ?? 0) - (ebtSnapTaxSaved ?? 0) + (ebtWeightDeposit ?? 0);

/** What an order costs, as far as that is known. */
export const shownAmount = (order: Order): number =>
  isCollected(order) ? order.overallCharged || order.amountCharged || 0 : expectedTotal(order);

/** What an EBT card was charged, and what went back to it once the order was packed. */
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
