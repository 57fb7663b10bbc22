import type { BranchAreaType, DeliveryTimesType, DeliveryType } from '../areas/enums';
import type { CartLineType } from '../cart/enums';
import type { Product, ProductPropertyValue } from '../product/product';
import type { LineStatus, OrderDeliveryProviderStatus, OrderStatus } from './enums';

/** A placed order. Its slot's times are the retailer's wall clock written as UTC, so format them in UTC. */
export interface Order {
  id: number;
  userId?: number;
  /** The server cart that it was placed from. */
  cartId?: number;
  lines?: OrderLine[];
  /** What it is at is decided together with `aisleStatuses`: ask `isOrderInStatuses`. */
  statusId?: OrderStatus;
  aisleStatuses?: { status: OrderStatus }[];
  /** The store lets the shopper change nothing any more. */
  isCustomerEditBlocked?: boolean;

  timePlaced?: string;
  shippingTimeFrom?: string;
  shippingTimeTo?: string;
  /** Shown instead of the start under the retailer's `twoHourLaw`. */
  shippingTimeFromDisplay?: string;
  deliveryTimeTypeId?: DeliveryTimesType;
  /** Business days that a delivery within days takes. */
  deliveryTimeDaysRange?: number;

  branchId?: number;
  branchAreaId?: number;
  branchDeliveryTypeId?: DeliveryType;
  branchAreaTypeId?: BranchAreaType;
  fixedAddress?: string;
  addressText?: string;
  city?: string;
  zipCode?: string;
  /** 1 to 5, as chosen at the checkout. */
  substitutePreferences?: number;

  itemsCount?: number;
  /** Expected, until it is collected. */
  totalAmount?: number;
  totalTax?: number;
  deliveryFee?: number;
  /** In the end. */
  overallCharged?: number;
  amountCharged?: number;
  /** What was charged when it was placed. */
  initialCheckoutCharge?: number;
  ebtSnapTaxSaved?: number;
  ebtWeightDeposit?: number;
  paymentData?: {
    mainPayment?: OrderPayment & { paymentToken?: string; lastFourDigits?: string };
    ebtPayment?: EbtPayment & { lastFourDigits?: string };
    ebtSNAPPayment?: EbtPayment;
    ebtCashPayment?: EbtPayment;
    secondaryPayments?: OrderPayment[];
  };

  /** What cancelling it answered. */
  additionalData?: CancelAnswer;
}

interface OrderPayment {
  /** An id of the payment methods. */
  paymentMethodId?: number;
  amountCharged?: number | null;
  initialAmount?: number;
}

/** A part of an order that was paid with an EBT card. */
export interface EbtPayment {
  preAuthAmount?: number;
  /** Nothing until the amount is final. */
  amountCharged?: number | null;
  initialAmount?: number;
}

export interface OrderLine {
  id: number;
  type?: CartLineType;
  /** Missing when it is no longer sold. */
  product?: Product;
  productId?: number;
  name?: string;
  /** A free text. */
  isPseudo?: boolean;
  isCase?: boolean;
  categoryId?: number;
  categoryName?: string;
  /** Its place within its category. */
  index?: number;
  quantity?: number;
  /** Units of a product that is weighed; `quantity` is their weight then. */
  weighableProductUnits?: number;
  regularPrice?: number;
  totalPrice?: number;
  taxAmount?: number;
  /** As ordered, once the store has changed the order. */
  originalPrice?: number;
  originalTotalPrice?: number;
  isLineWithSale?: boolean;
  finalPriceWithTaxForEbtEligibility?: number;
  finalPriceWithoutTax?: number;

  status?: LineStatus;
  /** The id of the line that this one replaced. */
  substituteId?: number;
  originalProductId?: number;
  /** Not counted as an item. */
  substitute?: boolean;
  /** What was picked, tare included. */
  actualQuantity?: number;
  weightIncludeTare?: number;
  priceIncludeTare?: number;

  comments?: string;
  productPropertyValueId?: number;
  productPropertyValue?: ProductPropertyValue;
  couponPersonalizationName?: string;
  metaData?: unknown;
}

/** An order as its status request tells it. */
export type OrderStatusRecord = Pick<
  Order,
  | 'id'
  | 'statusId'
  | 'aisleStatuses'
  | 'isCustomerEditBlocked'
  | 'shippingTimeFrom'
  | 'shippingTimeFromDisplay'
  | 'shippingTimeTo'
  | 'branchDeliveryTypeId'
  | 'deliveryTimeTypeId'
  | 'deliveryTimeDaysRange'
  | 'branchAreaTypeId'
>;

/** What the delivery provider knows of an order. */
export interface OrderDelivery {
  /** The order's. */
  id: number;
  /** The recipient. */
  friendlyName?: string;
  city?: string;
  addressText?: string;
}

/** One box of an order on its way. */
export interface PackageStatus {
  deliveryProviderStatus: OrderDeliveryProviderStatus;
  /** The carrier's tracking number. */
  boxRequestReference?: string;
}

/** EBT balances after the refund, if there was one. */
export interface CancelAnswer {
  ebtBalance?: { fsBalanceUpdated?: number; cbBalanceUpdated?: number };
}

/** The slot chosen for an order that is being edited, kept on the device until the order is updated. */
export interface NewTimeSlot {
  newAreaDeliveryTimeId?: number;
  /** The slot's day. */
  newDate?: string;
  shippingTimeFrom?: string;
  shippingTimeTo?: string;
  shippingTimeFromDisplay?: string;
  /** The product that charges for it. */
  feeId?: number;
}
