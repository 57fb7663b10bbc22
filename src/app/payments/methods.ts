/** Every way to pay: its id on the back end, its name in the retailer's configuration, and how it is called. */
const METHODS = {
  CALL_CUSTOMER: [1, 'CallCustomer', 'Call customer'],
  CREDIT_CARD: [2, 'CreditCard', 'Credit card'],
  STORE_CREDIT: [3, 'StoreCredit', 'Store credit'],
  PAYPAL: [4, 'PayPal', 'PayPal'],
  ORGANIZATION: [5, 'Organization', 'Organization'],
  I_CREDIT_MASTER_PASS: [6, 'ICreditMasterPass', 'ICreditMasterPass'],
  CUSTOMER_CREDIT: [7, 'CustomerCredit', 'Customer_Credit'],
  BIT: [8, 'Bit', 'Bit'],
  EBT: [9, 'EBT', 'EBT'],
  TAV_PLUS: [10, 'TavPlus', 'Tav Plus'],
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
  TAV_PLUS_LIGHT: [31, 'TavPlusLight', 'Tav Plus Light'],
  FINITI: [32, 'Finiti', 'Finiti'],
  RISEUP: [33, 'RiseUp', 'Riseup'],
  BUYME: [34, 'BuyMe', 'BUYME'],
  XTRA: [35, 'Xtra', 'XTRA'],
  HOT: [36, 'Hot', 'HOT'],
  COMPENSATION_VOUCHER: [37, 'CompensationVoucher', 'Compensation voucher'],
} as const;

type Methods = typeof METHODS;
type Key = keyof Methods;
export type PaymentMethodId = Methods[Key][0];
export type PaymentMethodName = Methods[Key][1];

const byKey = <I extends 0 | 1>(index: I) =>
  Object.fromEntries(Object.entries(METHODS).map(([key, method]) => [key, method[index]])) as {
    [K in Key]: Methods[K][I];
  };
const all = Object.values(METHODS);

export const QV_PAYMENTS = {
  CREDIT_CARD_WINDOW_TYPES: { IFRAME: 1, WINDOW: 2 },
  PAYMENT_TYPES: { CREDIT: 1, DEBIT: 2, EBT_SNAP: 3, EBT_CASH: 4 },
  PAYMENT_METHODS: {
    NAMES: byKey(1),
    IDS: byKey(0),
    ID_BY_NAME: Object.fromEntries(all.map(([id, name]) => [name, id])) as Record<PaymentMethodName, PaymentMethodId>,
    NAME_BY_ID: Object.fromEntries(all.map(([id, name]) => [id, name])) as Record<PaymentMethodId, PaymentMethodName>,
  },
} as const;

export const { CREDIT_CARD_WINDOW_TYPES, PAYMENT_TYPES, PAYMENT_METHODS } = QV_PAYMENTS;
export type PaymentType = (typeof PAYMENT_TYPES)[keyof typeof PAYMENT_TYPES];

/** How the app calls each method where the retailer has no name of its own for it. */
export const DISPLAY_NAMES: Partial<Record<number, string>> = Object.fromEntries(all.map(([id, , text]) => [id, text]));
