export const CREDIT_CARD_MODES = { ONE_TIME: 'ONE_TIME', REMEMBER_CARDS: 'TOKEN' } as const;

export const CREDIT_CARD_3DS_MODES = { ON_ADD_CARD: 1, ON_PAYMENT: 2, ON_UPDATE: 3 } as const;

export const CREDIT_CARD_TYPES = { REGULAR: 0, TOURIST_CARD: 1, DIRECT: 3, GIFT_CARD: 4 } as const;

/** Companies that process card payments. No screen uses these names yet. */
export const CREDIT_CARD_PROVIDERS = {
  MERCURY: 'Mercury',
  PELE_CARD: 'PeleCard',
  FIRST_DATA: 'FirstData',
  FIDELITY: 'Fidelity',
  AUTHORIZE_DOT_NET: 'AuthorizeDotNet',
  CREDIT_GUARD: 'CreditGuard',
  CREDIT_GUARD_3DS: 'CreditGuard3DS',
  CREDIT_GUARD_3DS_V2: 'CreditGuard3DSV2',
  STRIPE: 'Stripe',
  COMAX: 'Comax',
} as const;
