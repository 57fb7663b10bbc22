import { PAYMENT_METHODS, type PaymentMethodId, type PaymentMethodName } from './methods';
import { type Bill, amountDue } from './bill';
import { orderPayments, mainAmount, triesFor } from './order-payments';
import type { GiftCardRedemption, OrderPayment, PaymentDetails } from './types';

const { IDS, NAMES } = PAYMENT_METHODS;
const { MAX_GIFT_CARD, DOLCE_VITA, CAL } = IDS;

const giftCards = (amounts: Partial<Record<number, number>>): Pick<PaymentDetails, 'giftCards'> => ({
  giftCards: Object.fromEntries(
    Object.entries(amounts).map(([id, amount]) => [
      id,
      { methodId: Number(id), amount, token: `gift ${id}` } as GiftCardRedemption,
    ]),
  ),
});
const amounts = (payments: OrderPayment[]) => payments.slice(0, -1).map(({ methodId, amount }) => [methodId, amount]);

/** Returns all combinations of one value from each list. */
const combine = <T extends unknown[]>(...lists: { [K in keyof T]: T[K][] }): T[] =>
  lists.reduce<unknown[][]>((all, list) => all.flatMap(head => list.map(value => [...head, value])), [[]]) as T[];

it('the payments add up to exactly the amount due, however the shopper combines them', () => {
  const all = combine<[PaymentMethodName, number, number, number, number, number, number]>(
    [NAMES.CREDIT_CARD, NAMES.EBT, NAMES.TAV_PLUS, NAMES.PAYPAL, NAMES.CALL_CUSTOMER],
    [0, 0.01, 19.99, 100, 250.1],
    [0, 0.1, 33.33, 100, 400],
    [0, 0.2, 66.67, 90],
    [0, 5, 120],
    [0, 50, 300],
    [0, 2.5],
  );
  let covered = 0;
  for (const [paymentMethod, total, first, second, points, off, tax] of all) {
    const taxSaved = paymentMethod === NAMES.EBT ? Math.min(tax, total) : 0;
    const deposit = paymentMethod === NAMES.EBT ? total / 10 : 0;
    const bill: Bill = { total, goods: total * 0.9, taxSaved, deposit, excluded: { [MAX_GIFT_CARD]: off } };
    const details: PaymentDetails = {
      paymentMethod,
      ...giftCards({ [MAX_GIFT_CARD]: first, [CAL]: second }),
      ebt: { fsAmount: first, cbAmount: second },
      tavPlusCard: { amount: points },
      isUsedCashbackPoints: points > 0,
      userCashbackLoyalty: { id: 7, loyaltyClubId: 1 },
      userPointsToCashback: points,
    };
    const payments = orderPayments(details, bill, true);
    const parts = payments.slice(0, -1);
    const cents = parts.map(({ amount }) => Math.round(amount! * 100));
    const rest = Math.round(mainAmount(payments, bill) * 100);
    const limited = parts.find(({ methodId }) => methodId === MAX_GIFT_CARD)?.amount ?? 0;
    const isRight =
      payments.filter(({ isMain }) => isMain).length === 1 &&
      cents.every(each => each > 0) &&
      rest >= 0 &&
      cents.reduce((sum, each) => sum + each, rest) === Math.round(amountDue(bill) * 100) &&
      limited <= Math.max(0, amountDue(bill) - off);
    if (!isRight) expect({ details, bill }).toEqual(payments);
    if (!rest && parts.length) covered++;
  }
  // Makes sure that there are many combinations in which the partial payments pay everything.
  expect(covered).toBeGreaterThan(all.length / 5);
});

it('skips a gift card if the products that it can pay for are already paid', () => {
  const details = {
    paymentMethod: NAMES.CREDIT_CARD,
    ...giftCards({ [MAX_GIFT_CARD]: 90, [DOLCE_VITA]: 30, [CAL]: 40 }),
  };
  const payments = orderPayments(details, { total: 100, goods: 100, excluded: { [DOLCE_VITA]: 50 } }, true);
  expect(amounts(payments)).toEqual([
    [MAX_GIFT_CARD, 90],
    [CAL, 10],
  ]);
});

const card = { id: 31, lastFourDigits: '4242', isLoyalty: true };
const points = { id: 7, loyaltyClubId: 1, loyaltyCardId: '900123', pointsToken: 'points' };
const paypal = { id: 41, email: '', payerId: 'A', billingAgreement: 'agreed' };

it.each<[name: string, details: PaymentDetails, expected: object[], isRememberCardsMode?: boolean]>([
  [
    'the id and the CVV of a stored credit card',
    { paymentMethod: 'CreditCard', creditCard: card, cvv: '123', paymentsNumber: 3 },
    [{ methodId: 2, creditCardId: 31, cvv: '123', isLoyalty: true, paymentsNumber: 3, isMain: true }],
  ],
  [
    'only one instalment for a direct card',
    { paymentMethod: 'CreditCard', creditCard: { ...card, cardType: 3 }, paymentsNumber: 3 },
    [{ creditCardId: 31, paymentsNumber: 1 }],
  ],
  [
    'no card if the shopper enters it on the payment page',
    { paymentMethod: 'CreditCard', creditCard: card },
    [{ methodId: 2, isMain: true }],
    false,
  ],
  [
    'an organisation’s order number, without the space that a phone adds',
    { paymentMethod: 'Organization', orderNumber: 'PO-7781 ' },
    [{ methodId: 5, token: 'PO-7781' }],
  ],
  [
    'food stamps, cash benefits, and a credit card for the rest',
    {
      paymentMethod: 'EBT',
      ebt: { fsAmount: 20, cbAmount: 10 },
      ebtCard: { id: 61, lastFourDigits: '' },
      creditCard: card,
    },
    [
      { methodId: 9, typeId: 3, amount: 20, preAuthAmount: 20, creditCardId: 61 },
      { methodId: 9, typeId: 4, amount: 10, preAuthAmount: 10, creditCardId: 61 },
      { methodId: 2, creditCardId: 31 },
    ],
  ],
  [
    'loyalty points, a gift card, and a credit card for the rest',
    {
      paymentMethod: 'CreditCard',
      isUsedCashbackPoints: true,
      userCashbackLoyalty: points,
      userPointsToCashback: 5,
      giftCards: { 30: { methodId: 30, amount: 9, token: 'gift', cvv: '77' } },
    },
    [
      { methodId: 11, amount: 5, token: 'points', lastFourDigits: '0123', userLoyaltyClubId: 7 },
      { methodId: 30, typeId: 1, amount: 9, preAuthAmount: 9, token: 'gift', cvv: '77' },
      { methodId: 2 },
    ],
  ],
  [
    'no loyalty points if the payment method can’t be combined with them',
    {
      paymentMethod: 'CallCustomer',
      isStandAlonePaymentMethod: true,
      isUsedCashbackPoints: true,
      userCashbackLoyalty: points,
      userPointsToCashback: 5,
    },
    [{ methodId: 1, isMain: true }],
  ],
  [
    'a voucher, and a credit card for the rest',
    {
      paymentMethod: 'TavPlusLight',
      tavPlusCard: { amount: 50, token: 'v', lastFourDigits: '1111' },
      creditCard: card,
    },
    [
      { methodId: 31, typeId: 1, amount: 50, token: 'v', lastFourDigits: '1111' },
      { methodId: 2, creditCardId: 31 },
    ],
  ],
  [
    'PayPal’s token if the shopper has just approved the payment',
    { paymentMethod: 'PayPal', paypalAccount: paypal, paypalPayerId: 'A', paymentToken: 'token' },
    [{ methodId: 4, token: 'token' }],
  ],
  [
    'PayPal’s billing agreement if the shopper has approved all payments earlier',
    { paymentMethod: 'PayPal', paypalAccount: paypal, paypalPayerId: 'B', paymentToken: 'token' },
    [{ methodId: 4, billingAgreement: 'agreed' }],
  ],
  [
    'only the payment method if the retailer gives credit',
    { paymentMethod: 'CustomerCredit' },
    [{ methodId: 7, isMain: true }],
  ],
])('an order that is sent to the back end contains %s', (_, details, expected, isRememberCardsMode = true) => {
  const payments = orderPayments(details, { total: 100, goods: 100 }, isRememberCardsMode);
  expect(payments).toMatchObject(expected);
  expect(payments).toHaveLength(expected.length);
});

it.each<[name: string, methodId: PaymentMethodId, token: string | undefined, tries: number]>([
  ['up to five times if it is paid by a credit card that is already approved', IDS.CREDIT_CARD, 'token', 5],
  ['only once if it is paid by a stored credit card', IDS.CREDIT_CARD, undefined, 1],
  ['up to five times if it is paid by a voucher', IDS.TAV_PLUS_LIGHT, 'token', 5],
  ['only once if it is paid by store credit', IDS.STORE_CREDIT, 'account', 1],
  ['only once if it is paid by loyalty points', IDS.LOYALTY_POINTS, 'points', 1],
])('an order that fails is sent %s', (_, methodId, token, tries) => {
  expect(triesFor([{ methodId, token }])).toBe(tries);
});
