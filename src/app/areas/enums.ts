export const DELIVERY_TYPES = { DELIVERY: 1, PICKUP: 2, PICK_AND_GO: 3, SCAN_AND_GO: 4, EXPRESS_DELIVERY: 5 } as const;
export type DeliveryType = (typeof DELIVERY_TYPES)[keyof typeof DELIVERY_TYPES];

export const DELIVERY_TIMES_TYPES = {
  REGULAR: 1,
  DELIVERY_WITHIN_HOURS: 2,
  DELIVERY_WITHIN_DAYS: 3,
  EXPRESS_DELIVERY: 5,
} as const;
export type DeliveryTimesType = (typeof DELIVERY_TIMES_TYPES)[keyof typeof DELIVERY_TIMES_TYPES];

export const DELIVERY_CHOICES = { LOCAL_DELIVERY: 'localDelivery', SHIPPING: 'shipping' } as const;
export type DeliveryChoice = (typeof DELIVERY_CHOICES)[keyof typeof DELIVERY_CHOICES];

export const BRANCH_AREA_TYPES = { LOCATIONS: 1, ZIP_CODES: 2, POLYGONS: 3, EVERYWHERE: 4, PICKUP: 5 } as const;
export type BranchAreaType = (typeof BRANCH_AREA_TYPES)[keyof typeof BRANCH_AREA_TYPES];

export const MULTI_DOMAINS_PICKERS = { ZIP_CODE: 1, CHOOSE_RETAILER: 2, CHOOSE_AREA: 3 } as const;

export const DELIVERY_AREA_METHODS_PRECISION = { PRECISE_LOCATION: 1, CITY: 2, CITY_STREET_NOT_REQUIRED: 3 } as const;
export type DeliveryAreaMethodsPrecision =
  (typeof DELIVERY_AREA_METHODS_PRECISION)[keyof typeof DELIVERY_AREA_METHODS_PRECISION];

export const CITY_TYPES = { ONE_ZIP_CODE: 1, MULTIPLE_ZIP_CODES: 2 } as const;
export type CityType = (typeof CITY_TYPES)[keyof typeof CITY_TYPES];

export const FILTER_ADDRESS_MODE = { CITY: 1, ZIP_CODE: 2 } as const;
export type FilterAddressMode = (typeof FILTER_ADDRESS_MODE)[keyof typeof FILTER_ADDRESS_MODE];

/** The positions of the switch between scheduled and express delivery. */
export const DELIVERY_MODE_TOGGLE = { SCHEDULED_DELIVERY_PICKUP: 1, EXPRESS_DELIVERY: 2 } as const;
export type DeliveryModeToggle = (typeof DELIVERY_MODE_TOGGLE)[keyof typeof DELIVERY_MODE_TOGGLE];

export const CHOOSE_AREA_MODE = { TYPE_GOOGLE_ADDRESS: 1, TYPE_AREA: 2, CHOOSE_RETAILER: 3 } as const;
export type ChooseAreaMode = (typeof CHOOSE_AREA_MODE)[keyof typeof CHOOSE_AREA_MODE];

export const CHOOSE_AREA_EVENT = { NONE: 1, ENTER_SITE: 2, CART_ACTIVITY: 3 } as const;
export type ChooseAreaEvent = (typeof CHOOSE_AREA_EVENT)[keyof typeof CHOOSE_AREA_EVENT];

export const DELIVERY_AREA_METHODS = { POLYGON: 1, ZIP_CODE: 2, CITY: 3, GOOGLE_MAPS: 4 } as const;
export type DeliveryAreaMethod = (typeof DELIVERY_AREA_METHODS)[keyof typeof DELIVERY_AREA_METHODS];

export const DELIVERY_PROVIDERS = {
  SHIP_STATION: 1,
  BUZZR: 2,
  DELIV: 3,
  BRINGOZ: 4,
  GETT: 5,
  MANUAL: 6,
  DELIVEREE: 7,
} as const;

/** The checkout's names for the delivery types. */
export const CHECKOUT_METHODS = {
  VALUES: { DELIVERY: 'delivery', PICKUP: 'pickup', PICK_AND_GO: 'pickAndGo' },
  BY_DELIVERY_TYPE: { 1: 'delivery', 2: 'pickup', 3: 'pickAndGo', 4: 'delivery', 5: 'delivery' },
} as const;
export type CheckoutMethod = 'delivery' | 'pickup' | 'pickAndGo';
