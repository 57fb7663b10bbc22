import type { UpdateOrderPaymentType } from '../orders/enums';
import type { Phone } from '../account/types';
import type { FormAddress } from '../areas/address-form/types';
import type { DeliveryChoice } from '../areas/enums';
import type { AreaTimes, ShippingOption, SlotDay, TimeSlot, Times } from '../areas/types';

/** The recipient of the order and their address, as entered in the address step. */
export interface AddressDetails extends Omit<FormAddress, 'id'> {
  /** The id of the address in the shopper's account with which the form was filled in. */
  addressId?: number;
  phone?: string;
  customPhoneNumber?: string;
}

/** An area for the delivery or pickup, with its slots. */
export interface BranchArea {
  area: AreaTimes;
  times?: Times;
  /** Whether the area was found without the address, because the back end doesn't recognise the address. */
  defaultSelected?: boolean;
}

/** When and how the order is delivered. */
export interface TimesDetails {
  branchArea?: BranchArea;
  deliveryChoice?: DeliveryChoice;
  /** Whether the area offers both its own deliveries and shipping. */
  dualMode?: boolean;
  /** If the order is shipped, this is the shipping option instead of a day. */
  deliveryDay?: SlotDay | ShippingOption;
  /** Undefined if the order is shipped. */
  deliveryTime?: TimeSlot | null;
  /** Whether the wanted slot isn't available, and the shopper still has to choose another one. */
  isTimeGone?: boolean;
  /** Whether the shopper would like to get the order earlier than in the chosen slot. */
  asap?: boolean;
  comments?: string;
  /** The text of an extra field, which the times step shows for some deliveries that the retailer arranges manually. */
  shippingCarrierCode?: string;
}

/**
 * Why the shopper can't go to a later step. The element that `selector` finds gets the focus. Without a `selector`,
 * `msg` is shown in an alert.
 */
export interface ValidationResult {
  msg?: string;
  selector?: string;
}

type Refusal = ValidationResult | undefined | void;

/** What the checkout's buttons do while a step is visible, and how analytics counts the step. */
export interface CheckoutStep {
  /**
   * Called by the main button, "Next". By default, opens the next step. The last step doesn't need it, because its
   * button places the order.
   */
  nextView?: () => unknown;
  previousView?: () => unknown;
  /**
   * Called before the shopper goes to a later step, which is allowed if this returns nothing. A promise that rejects
   * with a result counts as if it had returned that result.
   */
  validateView?: () => Refusal | Promise<Refusal>;
  /** Called after the checkout has replaced old slots by newly loaded ones. */
  takeNewTimes?: () => unknown;
  /** Whether the main button is disabled. */
  nextButtonDisabled?: () => boolean;
  /** The number and the name of the step in analytics. */
  counted?: { step: number; option: string };
}

/** A mobile phone number. Fields may be missing, because the shopper is still entering them. */
export type MobilePhone = Partial<Phone>;

/** Who has changed a placed order, and the screens on which the shopper pays for that. */
export interface UpdateType {
  type: UpdateOrderPaymentType;
  /** The screen that opens if the shopper leaves without updating the order. */
  exitState: string;
  /** The first part of the names of the steps' screens. */
  stateBase: string;
}
