import type { CartLine } from '../cart/types';
import type { DeliveryTimesType, DeliveryType } from '../areas/enums';
import type { OrderStatus } from './enums';

/** A part of an order that was paid with an EBT card. */
export interface EbtPayment {
  preAuthAmount?: number;
  initialAmount?: number;
}

/** A placed order. */
export interface Order {
  id: number;
  lines?: OrderLine[];
  statusId?: OrderStatus;
  aisleStatuses?: { status: OrderStatus }[];
  isCustomerEditBlocked?: boolean;
  timePlaced?: string;
  shippingTimeFrom?: string;
  shippingTimeTo?: string;
  shippingTimeFromDisplay?: string;
  deliveryTimeTypeId?: DeliveryTimesType;
  deliveryTimeDaysRange?: number;
  branchDeliveryTypeId?: DeliveryType;
  totalAmount?: number;
  /** What was charged when it was placed. */
  initialCheckoutCharge?: number;
  deliveryFee?: number;
  totalTax?: number;
  paymentData?: {
    mainPayment?: { paymentMethodId?: number; lastFourDigits?: string };
    ebtPayment?: EbtPayment;
    ebtSNAPPayment?: EbtPayment;
    ebtCashPayment?: EbtPayment;
  };
}

export interface OrderLine extends Pick<CartLine, 'product'> {
  id: number;
  type?: CartLine['type'];
  quantity?: number;
  actualQuantity?: number;
  totalPrice?: number;
  finalPriceWithTaxForEbtEligibility?: number;
  finalPriceWithoutTax?: number;
}
