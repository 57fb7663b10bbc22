/** Currency symbols and their ISO 4217 codes. */
export const ANALYTICS_CURRENCY: Readonly<Record<string, string>> = {
  $: 'USD',
  '₪': 'ILS',
  '€': 'EUR',
  KWD: 'KWD',
  '£': 'GBP',
};

export const DEBUGGING_PROVIDERS = { HOTJAR: 1 } as const;
export type DebuggingProvider = (typeof DEBUGGING_PROVIDERS)[keyof typeof DEBUGGING_PROVIDERS];
