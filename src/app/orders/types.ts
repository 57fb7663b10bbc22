import type { BranchAreaType, DeliveryTimesType, DeliveryType } from '../areas/enums';
import type { CartLineType } from '../cart/enums';
import type { Product, ProductPropertyValue } from '../product/product';
import type { LineStatus, OrderDeliveryProviderStatus, OrderStatus } from './enums';

/** A placed order. The times of its slot are the shop's local time, written as UTC. So format them in UTC. */
export interface Order {
  id: number;
  userId?: number;
  /** Id of the back end's cart from which the order was placed or last updated. */
  cartId?: number;
  lines?: OrderLine[];
  /**
   * Don't read an order's progress from this field alone, because `aisleStatuses` count, too. Use `isOrderInStatuses`.
   */
  statusId?: OrderStatus;
  aisleStatuses?: { status: OrderStatus }[];
  /** Whether the store has blocked the shopper from changing the order. */
  isCustomerEditBlocked?: boolean;

  timePlaced?: string;
  shippingTimeFrom?: string;
  shippingTimeTo?: string;
  /** The start of the slot as most screens show it. If it is missing, they show `shippingTimeFrom`. */
  shippingTimeFromDisplay?: string;
  deliveryTimeTypeId?: DeliveryTimesType;
  /** The number of business days within which the order is delivered, if it has no slot. */
  deliveryTimeDaysRange?: number;

  branchId?: number;
  branchAreaId?: number;
  branchDeliveryTypeId?: DeliveryType;
  branchAreaTypeId?: BranchAreaType;
  fixedAddress?: string;
  addressText?: string;
  city?: string;
  zipCode?: string;
  /** What the store does if a product is missing, as the shopper chose at the checkout: a number from 1 to 5. */
  substitutePreferences?: number;

  itemsCount?: number;
  /** The expected total. What is really charged is in `overallCharged` or `amountCharged`. */
  totalAmount?: number;
  totalTax?: number;
  deliveryFee?: number;
  /** The final total, once the store has packed the order. */
  overallCharged?: number;
  amountCharged?: number;
  /** What has been charged for the order so far. A change of the order charges only the difference. */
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

  /** The response to the cancellation of the order. */
  additionalData?: CancelAnswer;
}

interface OrderPayment {
  /** One of `PAYMENT_METHODS.IDS`. */
  paymentMethodId?: number;
  amountCharged?: number | null;
  initialAmount?: number;
}

/** A part of an order that was paid with an EBT card. */
export interface EbtPayment {
  preAuthAmount?: number;
  /** Null or missing until the amount is final. */
  amountCharged?: number | null;
  initialAmount?: number;
}

export interface OrderLine {
  id: number;
  type?: CartLineType;
  /** Missing if the product is no longer sold. */
  product?: Product;
  productId?: number;
  name?: string;
  /** Whether the line is a free text instead of a product. */
  isPseudo?: boolean;
  isCase?: boolean;
  categoryId?: number;
  categoryName?: string;
  /** The rank of the line within its category. The line with the highest index is listed first. */
  index?: number;
  quantity?: number;
  /** The number of units of a product that is weighed. `quantity` is their weight then. */
  weighableProductUnits?: number;
  regularPrice?: number;
  totalPrice?: number;
  taxAmount?: number;
  /** The price when the order was placed. Only set if the store has changed the order since. */
  originalPrice?: number;
  originalTotalPrice?: number;
  isLineWithSale?: boolean;
  finalPriceWithTaxForEbtEligibility?: number;
  finalPriceWithoutTax?: number;

  status?: LineStatus;
  /** The id of the line that this one replaced. */
  substituteId?: number;
  originalProductId?: number;
  /** Whether this line replaces another one, and isn't counted as an item of its own. */
  substitute?: boolean;
  /** The quantity that the store has picked. */
  actualQuantity?: number;
  /** The weight that the store has picked, including the packaging. */
  weightIncludeTare?: number;
  /** The price including the packaging. */
  priceIncludeTare?: number;

  comments?: string;
  productPropertyValueId?: number;
  productPropertyValue?: ProductPropertyValue;
  couponPersonalizationName?: string;
  metaData?: unknown;
}

/** The part of an order that the request for its status returns. */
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
  /** The id of the order. */
  id: number;
  /** The recipient. */
  friendlyName?: string;
  city?: string;
  addressText?: string;
}

/** The state of one of the boxes in which an order is delivered. */
export interface PackageStatus {
  deliveryProviderStatus: OrderDeliveryProviderStatus;
  /** The carrier's tracking number. */
  boxRequestReference?: string;
}

/** The balances of the shopper's EBT card after an order was cancelled or changed. */
export interface CancelAnswer {
  ebtBalance?: { fsBalanceUpdated?: number; cbBalanceUpdated?: number };
}

/** A new slot that the shopper has picked for the order being edited. Stored on the device during the edit. */
export interface NewTimeSlot {
  newAreaDeliveryTimeId?: number;
  /** The day of the slot. */
  newDate?: string;
  shippingTimeFrom?: string;
  shippingTimeTo?: string;
  shippingTimeFromDisplay?: string;
  /** The id of the product by which the slot's delivery fee is charged. */
  feeId?: number;
}
