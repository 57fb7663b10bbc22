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

/** An order as the back end takes it, from here or from a payment page. */
export interface OrderRequest {
  receiptOption?: ReceiptTypeId;
  cartId?: number;
  /** Not for a pickup. */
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
  leaveByTheDoor?: boolean;
  shippingCarrierCode?: string;
  shippingServiceCode?: string;
  deliveryTimeId?: number;
  deliveryTimeDate?: string | Date;
  asapPreference?: boolean;
  invitePromotion?: InvitePromotion;
  /** Of the cart that a pick-and-go shopper scanned. */
  barcode?: string;
  taxSaved?: number;
  ebtWeightDeposit?: number;
  pickingRetailerId?: number | null;
  pickingRetailerBranchId?: number | null;
  payments: OrderPayment[];
  /** JSON text. */
  metaData?: string;
  savePreviousMetaData?: true;
  includeGaCookies?: true;
}

export interface PlacedOrder {
  id: number;
  isCreditCardLoyalty?: boolean | null;
  /** It had been placed before. */
  orderExists?: boolean;
}

declare module '../../frame/events' {
  interface AppEvents {
    /** An order has been placed. */
    checkout: PlacedOrder;
    checkoutFinished: void;
  }
}
