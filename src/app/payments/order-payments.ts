import { roundCurrency } from '../frame/filters/currency';
import { CREDIT_CARD_TYPES } from './enums';
import { type Bill, amountDue } from './bill';
import { usableCashback } from './cashback';
import { PAYMENT_METHODS, PAYMENT_TYPES, type PaymentMethodId, opensOwnPage, traitsOf } from './methods';
import { hasSingleConsent } from './paypal-consent';
import type { OrderPayment, PaymentDetails } from './types';
import { isVoucher } from './voucher';

const { NAMES, IDS, ID_BY_NAME } = PAYMENT_METHODS;
const { CREDIT, EBT_SNAP, EBT_CASH } = PAYMENT_TYPES;

/**
 * Returns the payments of an order: first those that pay a part of it, then the main payment, which pays the rest and
 * has no amount. Together, they never exceed what the order costs. Payments that the shopper still has to approve on a
 * payment page have no token yet.
 */
export function orderPayments(details: PaymentDetails, bill: Bill, isRememberCardsMode: boolean): OrderPayment[] {
  const isEbt = details.paymentMethod === NAMES.EBT;
  const isWhole = isEbt || details.isStandAlonePaymentMethod;
  const parts = [
    ...(isEbt ? ebtPayments(details) : []),
    ...(isWhole ? [] : partialPayments(details, bill)),
    ...voucherPayments(details),
  ];
  return limitToBill([...parts, mainPayment(details, isRememberCardsMode)], bill);
}

/**
 * Goes through the payments in their order, and lowers each to what is left of the bill, without the products that its
 * method can't pay. Leaves out payments for which nothing is left.
 */
function limitToBill(payments: OrderPayment[], bill: Bill): OrderPayment[] {
  const due = amountDue(bill);
  let paid = 0;
  return payments.flatMap(payment => {
    if (payment.isMain) return payment;
    const room = roundCurrency(due - (bill.excluded?.[payment.methodId] ?? 0) - paid);
    const isOver = payment.amount! > room;
    const amount = isOver ? room : payment.amount!;
    if (!(amount > 0)) return [];
    paid = roundCurrency(paid + amount);
    return isOver ? { ...payment, amount, preAuthAmount: amount } : payment;
  });
}

export const mainAmount = (payments: OrderPayment[], bill: Bill): number =>
  roundCurrency(payments.reduce((rest, { isMain, amount = 0 }) => (isMain ? rest : rest - amount), amountDue(bill)));

/** Returns how many times a new order with these payments may be sent. */
export const triesFor = (payments: OrderPayment[]): number =>
  Math.max(1, ...payments.map(({ token, methodId }) => (token && traitsOf(methodId).tries) || 1));

function ebtPayments({ ebt, ebtCard }: PaymentDetails): OrderPayment[] {
  const pay = (typeId: OrderPayment['typeId'], amount?: number | null): OrderPayment[] =>
    amount ? [{ methodId: IDS.EBT, typeId, amount, preAuthAmount: amount, creditCardId: ebtCard?.id }] : [];
  return [...pay(EBT_SNAP, ebt?.fsAmount), ...pay(EBT_CASH, ebt?.cbAmount)];
}

function partialPayments(details: PaymentDetails, bill: Bill): OrderPayment[] {
  const { giftCards = {}, isUsedCashbackPoints, userCashbackLoyalty: points } = details;
  const payments: OrderPayment[] = [];
  if (isUsedCashbackPoints && points) {
    payments.push({
      methodId: IDS.LOYALTY_POINTS,
      amount: usableCashback(details, bill),
      paymentsNumber: 1,
      token: points.pointsToken,
      lastFourDigits: points.loyaltyCardId?.slice(-4),
      userLoyaltyClubId: points.id,
    });
  }
  for (const [id, { amount, token, lastFourDigits, cvv, queryTransId }] of Object.entries(giftCards)) {
    const more = { ...(cvv && { cvv }), ...(queryTransId && { queryTransId }) };
    const methodId = Number(id) as PaymentMethodId;
    payments.push({ methodId, typeId: CREDIT, amount, preAuthAmount: amount, token, lastFourDigits, ...more });
  }
  return payments;
}

function voucherPayments({ paymentMethod, tavPlusCard }: PaymentDetails): OrderPayment[] {
  if (!tavPlusCard?.amount || !isVoucher(paymentMethod)) return [];
  const { amount, token, lastFourDigits } = tavPlusCard;
  const methodId = ID_BY_NAME[paymentMethod!];
  return [{ methodId, typeId: CREDIT, amount, preAuthAmount: amount, token, lastFourDigits }];
}

/** Returns the main payment, which pays everything that the other payments leave. */
export function mainPayment(details: PaymentDetails, isRememberCardsMode: boolean): OrderPayment {
  const { creditCard: card, paypalAccount, paymentToken, authNum, paymentsNumber } = details;
  const chosen = ID_BY_NAME[details.paymentMethod!];
  // EBT cards and vouchers pay only a part, and a credit card pays the rest.
  const methodId = chosen === IDS.EBT || isVoucher(chosen) ? IDS.CREDIT_CARD : chosen;
  const main: OrderPayment = { methodId, paymentsNumber, isMain: true };
  if (methodId === IDS.CREDIT_CARD && isRememberCardsMode && card) {
    const isDirect = card.cardType === CREDIT_CARD_TYPES.DIRECT;
    const instalments = isDirect ? 1 : paymentsNumber;
    Object.assign(main, {
      creditCardId: card.id,
      cvv: details.cvv,
      isLoyalty: card.isLoyalty,
      paymentsNumber: instalments,
    });
  } else if (methodId === IDS.STORE_CREDIT && details.storeCredit) {
    main.token = details.storeCredit.trim();
  } else if (methodId === IDS.PAYPAL && (paymentToken || paypalAccount)) {
    if (hasSingleConsent(details)) main.token = paymentToken;
    else main.billingAgreement = paypalAccount?.billingAgreement ?? null;
  } else if (methodId === IDS.ORGANIZATION) {
    main.token = details.orderNumber?.trim();
  } else if (opensOwnPage(methodId) && paymentToken) {
    Object.assign(main, { token: paymentToken, authNum });
  }
  return main;
}
