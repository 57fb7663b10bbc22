import { CART_LINE_TYPES } from '../../cart/enums';
import type { CartLine, CartTotals } from '../../cart/types';
import { currency, roundCurrency } from '../../frame/filters/currency';
import { translate } from '../../frame/filters/translate';
import { creditCardName } from '../../frame/filters/words';
import { paymentMethod } from '../../payments/payment-method';
import { PAYMENT_METHODS, PAYMENT_TYPES, type PaymentMethodName } from '../../payments/methods';
import { type Bill, amountDue } from '../../payments/bill';
import { orderPayments, mainAmount } from '../../payments/order-payments';
import { isVoucher } from '../../payments/voucher';
import type { EbtCalculatedAmounts, OrderPayment, PaymentDetails } from '../../payments/types';

const { DELIVERY, SERVICE_FEE } = CART_LINE_TYPES;
const { IDS, NAMES } = PAYMENT_METHODS;
const { EBT_SNAP, EBT_CASH } = PAYMENT_TYPES;

/** What the summary needs to show the costs and payments of an order. */
export interface Sums {
  total: CartTotals;
  bill: Bill;
  payment?: PaymentDetails;
  ebt?: EbtCalculatedAmounts;
  isDelivery: boolean;
  isCreditCustomer: boolean;
  remainingCredit: number;
  /** Whether the shopper has a loyalty card. */
  isMember: boolean;
  /**
   * Whether the shopper loses the club's discounts, because they have a credit card of the club, but don't pay with it.
   */
  isClubLost: boolean;
  /** The club's own name for its points. */
  pointsName?: string;
  isEbtCashAllowed: boolean;
  isRememberCardsMode: boolean;
}

export interface Row {
  label: string;
  amount: string;
  /** The price before the discount, shown struck through. */
  before?: string;
  /** Adds a button that explains the row. */
  help?: 'total' | 'debit';
  icon?: string;
  kind?: 'saving' | 'problem' | 'heading' | 'sum';
}

/** A row before it is formatted. `toRows` leaves it out if `isShown` is falsy. */
export type Entry = [isShown: unknown, label: string, amount: number | string, more?: Partial<Row>];

export const toRows = (entries: Entry[]): Row[] =>
  entries.flatMap(([isShown, label, amount, more]) =>
    isShown
      ? { label: translatedName(label), amount: typeof amount === 'string' ? amount : currency(amount), ...more }
      : [],
  );

const translatedName = (label: string): string => creditCardName(translate(label));

/** Returns the payments as they are sent with the order. */
const paymentsOf = ({ payment, bill, isRememberCardsMode }: Sums): OrderPayment[] =>
  payment?.paymentMethod ? orderPayments(payment, bill, isRememberCardsMode) : [];

const paidByPoints = (sums: Sums): number =>
  paymentsOf(sums).find(({ methodId }) => methodId === IDS.LOYALTY_POINTS)?.amount ?? 0;

/** Returns the payments by gift cards, a voucher or an EBT card. */
const partialPayments = (sums: Sums): OrderPayment[] =>
  paymentsOf(sums).filter(({ isMain, methodId }) => !isMain && methodId !== IDS.LOYALTY_POINTS);

function partialPaymentName({ methodId, typeId }: OrderPayment): string {
  if (methodId !== IDS.EBT) return paymentMethod(methodId) ?? '';
  return typeId === EBT_SNAP ? 'EBT SNAP' : 'EBT cash';
}

/** Returns the rows for the price of the products, taxes, fees and EBT deposits, and for the payment by points. */
export function costRows(sums: Sums, subtotal = 'Subtotal'): Row[] {
  const { total, ebt, isDelivery } = sums;
  const { serviceFee, deliveryCost } = total;
  const { finalPriceWithTax: fee, priceWithTax: fullFee, giftsWithTax, clubsGiftsWithTax } = deliveryCost;
  const taxSaved = ebt?.total.taxSaved ?? 0;
  return toRows([
    [true, subtotal, total.finalPriceWithoutTax],
    [total.tax || taxSaved, 'Tax', roundCurrency(total.tax) - taxSaved],
    [serviceFee.priceWithTax, 'Service Fee', serviceFee.finalPriceWithTax],
    [
      fullFee,
      isDelivery ? 'Delivery Fee' : 'Pickup Fee',
      fee ? currency(fee) : translate('Free'),
      { before: giftsWithTax || clubsGiftsWithTax ? currency(fullFee) : undefined },
    ],
    ...depositAndPointsEntries(sums),
  ]);
}

/** Returns the price of a line as it is shown. Fees always include tax, as in the summary. */
export const shownPrice = ({ type, finalPriceForView, priced }: CartLine): number =>
  type === DELIVERY || type === SERVICE_FEE ? priced.finalPriceWithTax : finalPriceForView;

/**
 * Returns the rows below a list of the cart's lines. They say what has to be added to the prices in the list, or
 * subtracted, to get the amount left to pay.
 */
export function taxAndPaymentRows(sums: Sums, lines: CartLine[]): Row[] {
  const { total, bill } = sums;
  const savings = total.multiPassGift;
  const shown = lines.reduce((sum, line) => sum + roundCurrency(shownPrice(line)), 0) - savings;
  const tax = roundCurrency(bill.total - shown - (bill.taxSaved ?? 0));
  const parts = partialPayments(sums).map((part): Entry => [
    true,
    partialPaymentName(part),
    `-${currency(part.amount!)}`,
  ]);
  return toRows([
    [tax > 0, 'Tax', tax],
    [savings, 'Estimated employee savings', `-${currency(savings)}`],
    ...depositAndPointsEntries(sums),
    ...parts,
  ]);
}

/** Returns the rows for EBT deposits, which add to the price, and for points, which lower it. */
function depositAndPointsEntries(sums: Sums): Entry[] {
  const { ebt, pointsName } = sums;
  const paid = paidByPoints(sums);
  const points = `${translate('Payment with')} ${pointsName || translate('loyalty points')}`;
  return [
    [ebt?.fs.deposit, 'EBT SNAP weight debit', ebt?.fs.deposit ?? 0, { help: 'debit' }],
    [ebt?.cb.deposit, 'EBT cash weight debit', ebt?.cb.deposit ?? 0, { help: 'debit' }],
    [paid, points, `-${currency(paid)}`],
  ];
}

export const totalAfterPoints = (sums: Sums): number => roundCurrency(amountDue(sums.bill) - paidByPoints(sums));

/** Returns what the main payment has to pay, after points, gift cards, vouchers and EBT cards. */
export const leftToPay = (sums: Sums): number => mainAmount(paymentsOf(sums), sums.bill);

/**
 * Returns the rows for savings. Most of them include tax, like the total above them. Shoppers who buy on credit see
 * their remaining credit instead of most savings.
 */
export function savingRows({ total, bill, isCreditCustomer, remainingCredit, isClubLost, isMember }: Sums): Row[] {
  const { giftsWithTax, clubsGiftsWithTax, clubsGiftsForView, simulateClubsGiftsForView, deliveryCost } = total;
  const saving = (icon: string): Partial<Row> => ({ kind: 'saving', icon });
  const [sale, club] = [saving('qv-icons-sale'), saving('qv-icons-club')];
  const employee: Entry = [total.colleagueForView, 'Est. employee savings', total.colleagueForView ?? 0, sale];
  if (isCreditCustomer) {
    const isTooLittle = remainingCredit < amountDue(bill);
    const credit: Partial<Row> = { icon: 'qv-icons-wallet', kind: isTooLittle ? 'problem' : undefined };
    return toRows([employee, [true, 'Remaining credit', remainingCredit, credit]]);
  }
  const clubs = isClubLost || !clubsGiftsWithTax ? [] : Object.values(total.loyaltyClubs ?? {});
  return toRows([
    [giftsWithTax || deliveryCost.giftsWithTax, 'You saved', giftsWithTax + deliveryCost.giftsWithTax, sale],
    employee,
    ...clubs.map(({ clubGiftsWithTax }): Entry => [true, 'Membership savings', clubGiftsWithTax, club]),
    [!isClubLost && deliveryCost.clubsGiftsWithTax, 'Membership savings', deliveryCost.clubsGiftsWithTax, club],
    [total.multiPassGift, 'Estimated employee savings', total.multiPassGift, sale],
    [
      simulateClubsGiftsForView && !clubsGiftsForView && !isMember,
      'Could save',
      simulateClubsGiftsForView,
      { icon: 'qv-icons-club' },
    ],
  ]);
}

/** Returns a row for each payment except points, with the amount that it pays. */
export function paymentRows(sums: Sums): Row[] {
  const { payment } = sums;
  const payments = paymentsOf(sums);
  if (!payments.length) return [];
  const rest = leftToPay(sums);
  if (payment!.paymentMethod === NAMES.EBT) {
    const byEbt = (type: OrderPayment['typeId']) => payments.find(({ typeId }) => typeId === type)?.amount ?? 0;
    return toRows([
      [true, 'EBT SNAP', byEbt(EBT_SNAP)],
      [sums.isEbtCashAllowed, 'EBT cash', byEbt(EBT_CASH)],
      [true, NAMES.CREDIT_CARD, rest],
    ]);
  }
  const main = payments.at(-1)!.methodId === IDS.CREDIT_CARD ? NAMES.CREDIT_CARD : payment!.paymentMethod!;
  return toRows([
    [true, main, rest],
    ...partialPayments(sums).map((part): Entry => [true, partialPaymentName(part), part.amount!]),
  ]);
}

/** Returns the name of the payment method. EBT and vouchers are followed by the credit card, which pays the rest. */
export function paymentMethodText(name?: PaymentMethodName): string {
  if (!name) return '';
  return name === NAMES.EBT || isVoucher(name)
    ? `${translatedName(name)} + ${translatedName(NAMES.CREDIT_CARD)}`
    : translatedName(name);
}
