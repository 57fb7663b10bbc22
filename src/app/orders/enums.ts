import { CONTENT_HOST } from '../frame/content-host';

export const ORDER_STATUSES = {
  NEW: 1,
  CHARGED: 2,
  DELIVERED: 3,
  CANCELLED: 4,
  SUSPENDED: 5,
  PROCESSING: 6,
  COLLECTED: 7,
  REGISTERED: 8,
  WAITING_FOR_CONFIRMATION: 117,
  USER_CONFIRMED: 118,
} as const;
export type OrderStatus = (typeof ORDER_STATUSES)[keyof typeof ORDER_STATUSES];

export const ORDER_STATUS_STAGES = {
  RECEIVED: { 1: 'NEW' },
  IN_PROCESS: {
    5: 'SUSPENDED',
    6: 'PROCESSING',
    7: 'COLLECTED',
    8: 'REGISTERED',
    117: 'WAITING_FOR_CONFIRMATION',
    118: 'USER_CONFIRMED',
  },
  READY: { 2: 'CHARGED' },
  FINISH: { 3: 'DELIVERED' },
  CANCELLED: { 4: 'CANCELLED' },
} as const;

export const LINE_STATUS = {
  STATUS: -1,
  NEW: 1,
  DONE: 2,
  MISSING: 3,
  ON_HOLD: 4,
  REPLACED: 5,
  BUNDLED: 6,
  REFUND: 7,
} as const;
export type LineStatus = (typeof LINE_STATUS)[keyof typeof LINE_STATUS];

export const ORDER_DELIVERY_PROVIDER_STATUSES = { READY: 7, ON_THE_WAY: 8, DELIVERED: 9 } as const;
export type OrderDeliveryProviderStatus =
  (typeof ORDER_DELIVERY_PROVIDER_STATUSES)[keyof typeof ORDER_DELIVERY_PROVIDER_STATUSES];

export const DELIVERY_PROVIDER_STATUS_ICONS = {
  7: { NAME: 'Ready', IMAGE: CONTENT_HOST + '/backend/icons/delivery-provider/ready-blue.svg' },
  8: { NAME: 'On the way', IMAGE: CONTENT_HOST + '/backend/icons/delivery-provider/on-the-way-blue.svg' },
  9: { NAME: 'Delivered', IMAGE: CONTENT_HOST + '/backend/icons/delivery-provider/delivered-blue.svg' },
} as const;

/** The retailer's rule for how long a placed order can be edited. */
export const ORDER_UPDATE_POLICY = { ORDER_STATUS: 1, HOURS_BEFORE_TIMESLOT: 2 } as const;

export const UPDATE_ORDER_PAYMENT_TYPE = { EDIT_ORDER_UPDATE: 1, USER_CONFIRMATION_UPDATE: 2 } as const;
export type UpdateOrderPaymentType = (typeof UPDATE_ORDER_PAYMENT_TYPE)[keyof typeof UPDATE_ORDER_PAYMENT_TYPE];
