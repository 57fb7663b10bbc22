import type { UpdateOrderPaymentType } from '../orders/enums';
import type { Phone } from '../account/types';
import type { FormAddress } from '../areas/address-form/types';
import type { DeliveryChoice } from '../areas/enums';
import type { AreaTimes, ShippingOption, SlotDay, TimeSlot, Times } from '../areas/types';

/** The recipient of the order and their address. Filled in by the address step. */
export interface AddressDetails extends Omit<FormAddress, 'id'> {
  /** The id of the stored address with which the form was filled in. */
  addressId?: number;
  phone?: string;
  customPhoneNumber?: string;
}

/** An area for the delivery or pickup, with its slots. */
export interface BranchArea {
  area: AreaTimes;
  times?: Times;
  /** Whether the area was chosen by default, because the address was missing or not recognised. */
  defaultSelected?: boolean;
}

/** When and how the order is delivered. Filled in by the times step. */
export interface TimesDetails {
  branchArea?: BranchArea;
  deliveryChoice?: DeliveryChoice;
  /** Whether the area offers both its own deliveries and shipping. */
  dualMode?: boolean;
  /** If the order is shipped, this is the shipping option instead of a day. */
  deliveryDay?: SlotDay | ShippingOption;
  /** Undefined if the order is shipped. */
  deliveryTime?: TimeSlot | null;
  /** Whether the slot that was chosen is no longer available, and the shopper hasn't chosen another one yet. */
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
   * Called by "Next". By default, opens the next step. The last step doesn't need it, because its button places the
   * order.
   */
  nextView?: () => unknown;
  previousView?: () => unknown;
  /**
   * Called before the shopper goes to a later step, which is allowed if this returns nothing. A promise that rejects
   * with a result counts as if it had returned that result.
   */
  validateView?: () => Refusal | Promise<Refusal>;
  /** Called after the area's slots have been loaded again. */
  takeNewTimes?: () => unknown;
  /** Whether "Next" is disabled. */
  nextButtonDisabled?: () => boolean;
  /** The number and the name of the step in analytics. */
  counted?: { step: number; option: string };
}

/** The shopper's mobile phone while it is being edited. */
export type MobilePhone = Partial<Phone>;

/** Who has changed a placed order, and the screens on which the shopper pays for that. */
export interface UpdateType {
  type: UpdateOrderPaymentType;
  /** The screen that opens when the shopper leaves these screens. */
  exitState: string;
  /** The first part of the names of the steps' screens. */
  stateBase: string;
}
