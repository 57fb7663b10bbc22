import type { Address } from '../../account/types';
import type { LatLng } from '../../areas/types';
import type { DeliveryType } from '../../areas/enums';
import type { ReceiptTypeId, SubstitutePreference } from '../enums';
import type { InvitePromotion, OrderPayment } from '../../payments/types';
import type { MobilePhone } from '../types';

export interface OrderAddress extends Address {
  isNewAddressVersion?: true;
  isDropPinAddress?: true;
}

/** The data of an order for the back end. Either the app sends them, or the payment page of a card does. */
export interface OrderRequest {
  receiptOption?: ReceiptTypeId;
  cartId?: number;
  /** Missing for a pickup. */
  address?: OrderAddress;
  deliveryMethod?: DeliveryType;
  comments?: string;
  areaId?: number;
  friendlyName?: string;
  substitutePreferences?: SubstitutePreference;
  phoneNumber?: string;
  languageId: number;
  geoCoordinates: Partial<Record<keyof LatLng, number | null>>;
  externalPlaceId?: string | null;
  customPhoneValidation: boolean;
  phoneNumberObject: MobilePhone;
  pickingBranchId?: number;
  leaveByTheDoor: boolean;
  shippingCarrierCode?: string;
  shippingServiceCode?: string;
  deliveryTimeId?: number;
  deliveryTimeDate?: string | Date;
  asapPreference?: boolean;
  invitePromotion?: InvitePromotion;
  /** The barcode of the shopping cart that a pick-and-go shopper has scanned in a branch. */
  barcode?: string;
  taxSaved?: number;
  ebtWeightDeposit?: number;
  pickingRetailerId?: number | null;
  pickingRetailerBranchId?: number | null;
  payments: OrderPayment[];
  /** Data for analytics, as JSON text. */
  metaData?: string;
  savePreviousMetaData?: true;
  includeGaCookies?: true;
}

export interface PlacedOrder {
  id: number;
  isCreditCardLoyalty?: boolean | null;
  /** Whether the order existed already when the app sent or looked for it. */
  orderExists?: boolean;
}

declare module '../../frame/events' {
  interface AppEvents {
    /** An order has been placed. */
    checkout: PlacedOrder;
    checkoutFinished: void;
  }
}
