import { PAYMENT_METHODS, traitsOf } from '../../../payments/methods';
import { paymentMethod } from '../../../payments/payment-method';
import { currency } from '../../../frame/filters/currency';
import { translate } from '../../../frame/filters/translate';
import { creditCardName } from '../../../frame/filters/words';
import { ebtCharges, hasPickedProducts, isCollected, shownAmount } from '../../amounts';
import { ORDER_STATUSES } from '../../enums';
import { partPayments } from '../../part-payments';
import type { Order } from '../../types';

export interface PaymentRow {
  label: string;
  value: string;
  isTotal?: boolean;
}

const { STORE_CREDIT, ORGANIZATION, CREDIT_CARD } = PAYMENT_METHODS.IDS;

/**
 * Returns the rows that tell what an order costs and how it is paid. Without `isWhole`, there are only the most
 * important ones.
 */
export function paymentRows(order: Order, itemsCount: number, isWhole: boolean): PaymentRow[] {
  const total = {
    label: translate(isCollected(order) ? 'Total' : 'Total (estimated)'),
    value: currency(shownAmount(order)),
    isTotal: true,
  };
  const items = hasPickedProducts(order) ? [{ label: translate('Items'), value: String(itemsCount) }] : [];
  return isWhole ? [...items, ...sumRows(order), total, ...chargeRows(order)] : [...items, total];
}

/** Returns the payment method, and the amounts that make up the total. */
function sumRows(order: Order): PaymentRow[] {
  const { totalAmount = 0, totalTax = 0, deliveryFee = 0, ebtSnapTaxSaved, ebtWeightDeposit, paymentData } = order;
  const method = paymentData?.mainPayment?.paymentMethodId;
  const deposit = (!isCollected(order) && ebtWeightDeposit) || 0;
  const extra = isCollected(order) ? (ebtSnapTaxSaved ?? 0) : deposit;
  return [
    ...(traitsOf(method).isNamed ? [{ label: 'Payment Method', value: translate(paymentMethod(method)) }] : []),
    { label: 'Subtotal', value: currency(totalAmount - totalTax + extra) },
    // The subtotal already includes the next two amounts.
    ...(deposit ? [{ label: 'Includes 10% weight debit', value: currency(deposit) }] : []),
    { label: deliveryFee ? 'includes_delivery_type_1_fee' : 'Delivery fee', value: currency(deliveryFee) },
    { label: 'Tax', value: currency(totalTax - (ebtSnapTaxSaved ?? 0)) },
  ].map(translateRow);
}

/** Returns the cards, vouchers and other means of payment, with what each of them pays. */
function chargeRows(order: Order): PaymentRow[] {
  const { mainPayment: main, ebtPayment, ebtSNAPPayment, ebtCashPayment } = order.paymentData ?? {};
  const isCharged = order.amountCharged || order.overallCharged;
  const ebt = ebtCharges(order);
  const isReceived = hasPickedProducts(order);
  const isByCard = main?.paymentMethodId === CREDIT_CARD;
  const rows: [label: string, value: string | undefined, isShown: unknown][] = [
    ['Account number', main?.paymentToken, main?.paymentMethodId === STORE_CREDIT],
    ['Org & order no.', main?.paymentToken, main?.paymentMethodId === ORGANIZATION],
    ['Credit card', masked(main?.lastFourDigits), isByCard],
    [
      'Credit card charge',
      currency((isCharged ? main?.amountCharged : main?.initialAmount) ?? 0),
      isByCard && order.statusId !== ORDER_STATUSES.CANCELLED,
    ],
    ['EBT card', masked(ebtPayment?.lastFourDigits), ebtPayment],
    ['EBT SNAP charge', currency(ebt.ebtSNAPPayment), ebtSNAPPayment],
    ['EBT cash charge', currency(ebt.ebtCashPayment), ebtCashPayment],
    ['EBT finalized amount', currency(ebt.ebtFinalizedAmount), isReceived && ebt.ebtFinalizedAmount > 0],
    ['EBT SNAP refund', currency(ebt.ebtSNAPRefund), isReceived && ebt.ebtSNAPRefund > 0],
    ['EBT cash refund', currency(ebt.ebtCashRefund), isReceived && ebt.ebtCashRefund > 0],
  ];
  return [
    ...rows.filter(([, , isShown]) => isShown).map(([label, value = '']) => translateRow({ label, value })),
    ...partPayments(order).map(({ text, amount }) => translateRow({ label: text, value: currency(amount) })),
  ];
}

const masked = (lastFourDigits = '') => `**** ${lastFourDigits}`;

/** Translates the label, and uses the retailer's own word for credit cards in it. */
const translateRow = ({ label, value }: PaymentRow): PaymentRow => ({ label: creditCardName(translate(label)), value });
