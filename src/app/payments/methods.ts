/** Special properties of a payment method. Most methods have none. */
interface Traits {
  /** Icon in the payment step. The default is a wallet. */
  icon?: string;
  /** Name of the wallet on the last button of the checkout, which opens the wallet. */
  wallet?: string;
  /** The back end's page on which the shopper pays, if it isn't the page for credit cards. */
  page?: string;
  /** Name of the message that this page sends when it is done. */
  finish?: string;
  /**
   * How many times the app tries to send a new order, for example if it gets no response. This only applies if a
   * payment by this method has a token. Otherwise, the app sends the order only once.
   */
  tries?: number;
  /** Whether the method is a voucher, which pays up to its balance. A credit card pays the rest. */
  isVoucher?: boolean;
  /** Whether the payment details of a placed order have a row with the method's name. */
  isNamed?: boolean;
  /**
   * Whether the payment's token is a number that the shopper has entered, such as that of their account. These payments
   * are never cancelled, because that would also cancel payments of other orders with the same number.
   */
  isByAccount?: boolean;
}

type Method = readonly [id: number, name: string, text: string, traits?: Traits];

/**
 * All payment methods: the id at the back end, the name in the retailer's configuration, and a name for shoppers. To
 * add a gift card or a wallet with its own page, add a line here, and its translations. To offer it in the sample
 * shops, add it to `demo/shops.ts`, and its page to `demo/payments.ts`.
 */
const METHODS = {
  CALL_CUSTOMER: [1, 'CallCustomer', 'Call customer', { icon: 'qv-icons-call-customer', isNamed: true }],
  CREDIT_CARD: [2, 'CreditCard', 'Credit card', { icon: 'qv-icons-credit-card-payment', tries: 5 }],
  STORE_CREDIT: [3, 'StoreCredit', 'Store credit', { icon: 'qv-icons-store-credit', isNamed: true, isByAccount: true }],
  PAYPAL: [4, 'PayPal', 'PayPal', { page: 'initpaypal', finish: 'paypal.finished', tries: 5, isNamed: true }],
  ORGANIZATION: [5, 'Organization', 'Organization', { isNamed: true, isByAccount: true }],
  I_CREDIT_MASTER_PASS: [
    6,
    'ICreditMasterPass',
    'ICreditMasterPass',
    { wallet: 'MasterPass', page: 'initICreditMasterPass', finish: 'iCreditMasterPass.finished', tries: 5 },
  ],
  CUSTOMER_CREDIT: [7, 'CustomerCredit', 'Customer_Credit'],
  BIT: [8, 'Bit', 'Bit', { wallet: 'Bit', tries: 5 }],
  EBT: [9, 'EBT', 'EBT', { icon: 'qv-icons-ebt', page: '_init-ebt-payment', finish: 'ebt_payment.finished', tries: 5 }],
  TAV_PLUS: [10, 'TavPlus', 'Tav Plus', { icon: 'qv-icons-tav-plus', isVoucher: true, tries: 5 }],
  LOYALTY_POINTS: [11, 'LoyaltyPoints', 'Loyalty points'],
  TEN_BIS: [12, 'TenBis', 'TenBis'],
  RAK_BESMACHOT: [13, 'RakBesmachot', 'Rak Besmachot'],
  PRAXEL: [14, 'PRAXEL', 'PRAXEL'],
  CIBUS: [15, 'Cibus', 'Cibus'],
  HTZONE: [16, 'HitechZone', 'Hitech Zone'],
  MAX_GIFT_CARD: [18, 'MaxGiftCard', 'Max Gift Card'],
  GOLD_NORTH: [19, 'GoldNorth', 'Gold North'],
  DOLCE_VITA: [20, 'DolceVita', 'Dolce Vita'],
  ISTUDENT: [21, 'Istudent', 'iStudent'],
  CAL: [22, 'Cal', 'Cal'],
  DIRECT_INSURANCE_CLUB: [23, 'DirectInsuranceClub', 'Direct Insurance Club'],
  YOURS_CLUB: [24, 'YoursClub', 'Yours Club'],
  PSAGOT: [25, 'Psagot', 'Psagot'],
  YERUSHALMI: [26, 'Yerushalmi', 'Yerushalmi'],
  LEUMI_GOODIES: [27, 'LeumiGoodies', 'Leumi Goodies'],
  PAIS_PLUS: [28, 'PaisPlus', 'Pais Plus'],
  RAAYONIT: [29, 'Raayonit', 'Raayonit'],
  NOFSHONIT: [30, 'Nofshonit', 'Nofshonit'],
  TAV_PLUS_LIGHT: [31, 'TavPlusLight', 'Tav Plus Light', { icon: 'qv-icons-tav-plus', isVoucher: true, tries: 5 }],
  FINITI: [32, 'Finiti', 'Finiti'],
  RISEUP: [33, 'RiseUp', 'Riseup'],
  BUYME: [34, 'BuyMe', 'BUYME'],
  XTRA: [35, 'Xtra', 'XTRA'],
  HOT: [36, 'Hot', 'HOT'],
  COMPENSATION_VOUCHER: [37, 'CompensationVoucher', 'Compensation voucher'],
} as const satisfies Record<string, Method>;

type Methods = typeof METHODS;
type Key = keyof Methods;
export type PaymentMethodId = Methods[Key][0];
export type PaymentMethodName = Methods[Key][1];

const valuesByKey = <I extends 0 | 1>(index: I) =>
  Object.fromEntries(Object.entries(METHODS).map(([key, method]) => [key, method[index]])) as {
    [K in Key]: Methods[K][I];
  };
const all: readonly Method[] = Object.values(METHODS);

export const QV_PAYMENTS = {
  CREDIT_CARD_WINDOW_TYPES: { IFRAME: 1, WINDOW: 2 },
  PAYMENT_TYPES: { CREDIT: 1, DEBIT: 2, EBT_SNAP: 3, EBT_CASH: 4 },
  PAYMENT_METHODS: {
    NAMES: valuesByKey(1),
    IDS: valuesByKey(0),
    ID_BY_NAME: Object.fromEntries(all.map(([id, name]) => [name, id])) as Record<PaymentMethodName, PaymentMethodId>,
    NAME_BY_ID: Object.fromEntries(all.map(([id, name]) => [id, name])) as Record<PaymentMethodId, PaymentMethodName>,
  },
} as const;

export const { CREDIT_CARD_WINDOW_TYPES, PAYMENT_TYPES, PAYMENT_METHODS } = QV_PAYMENTS;
export type PaymentType = (typeof PAYMENT_TYPES)[keyof typeof PAYMENT_TYPES];

/** The app's own names of the payment methods, by id. Used if the retailer has no name for a method. */
export const DISPLAY_NAMES: Partial<Record<number, string>> = Object.fromEntries(all.map(([id, , text]) => [id, text]));

const TRAITS: Record<string, Traits | undefined> = Object.fromEntries(
  all.flatMap(([id, name, , traits]) => [id, name].map(key => [key, traits])),
);

/** Returns the special properties of a payment method, given its id or its name. */
export const traitsOf = (method: number | string = ''): Traits => TRAITS[method] ?? {};

/** Whether the last button of the checkout opens this method's own page, as for some wallets. */
export function opensOwnPage(method: PaymentMethodId | undefined): boolean {
  const { page, wallet } = traitsOf(method);
  return !!page && !!wallet;
}
