export const RETAILER_STATUSES = {
  IN_MAINTENANCE: 0,
  REGISTERED_ONLY: 1,
  ACTIVE: 2,
  DISABLED: 3,
  ORGANIZATION_ONLY: 4,
  LP_ONLY: 5,
} as const;
export type RetailerStatus = (typeof RETAILER_STATUSES)[keyof typeof RETAILER_STATUSES];

/** The back end's id for this app, in the browser and on the phone. */
export const MOBILE_SERVICE_ID = 3;

export const STATE_NAMES = { HOME: 'app.home' } as const;

/**
 * Base URL for looking up the domain of the retailer's API. If the lookup finds no domain that responds, all requests
 * to the API use this URL.
 */
export const API_BASE_URL = `https://mobile.${qv.mobileData.companyDetails.apiRootDomain}/`;

export const HUB_DOMAIN = {
  LOCAL_PATH: '.hubRetailer.domainName',
  WEB_DATA: 'frontendData',
  MOBILE_DATA: 'mobileData',
  LOCAL_STORAGE_NAME: 'isLastVisitRetailer',
} as const;

/** Currency symbols and their ISO 4217 codes. */
export const ANALYTICS_CURRENCY: Readonly<Record<string, string>> = {
  $: 'USD',
  '₪': 'ILS',
  '€': 'EUR',
  KWD: 'KWD',
  '£': 'GBP',
};
