import type { UpdateOrderPaymentType } from '../orders/enums';
import type { Phone } from '../account/types';
import type { FormAddress } from '../areas/address-form/types';
import type { DeliveryChoice } from '../areas/enums';
import type { AreaTimes, ShippingOption, SlotDay, TimeSlot, Times } from '../areas/types';

/** Who gets the order, and where. The address step fills it. */
export interface AddressDetails extends Omit<FormAddress, 'id'> {
  /** The stored address from which it was begun. */
  addressId?: number;
  phone?: string;
  customPhoneNumber?: string;
}

/** An area that delivers to the address, with its slots. */
export interface BranchArea {
  area: AreaTimes;
  times?: Times;
  /** Chosen without the address, as that isn't known well enough. */
  defaultSelected?: boolean;
}

/** When and how the order comes. The step of the times fills it. */
export interface TimesDetails {
  branchArea?: BranchArea;
  deliveryChoice?: DeliveryChoice;
  /** The area delivers itself and also ships. */
  dualMode?: boolean;
  /** For a shipment, the way to ship. */
  deliveryDay?: SlotDay | ShippingOption;
  /** None for a shipment. */
  deliveryTime?: TimeSlot | null;
  /** The one that was chosen can't be had any more, and the shopper hasn't chosen another yet. */
  isTimeGone?: boolean;
  /** Rather sooner, if possible. */
  asap?: boolean;
  comments?: string;
  /** Typed for an area whose deliveries the retailer arranges by hand. */
  shippingCarrierCode?: string;
}

/** Why a step can't be left forwards: `msg` is told, then the element that `selector` finds gets the focus. */
export interface ValidationResult {
  msg?: string;
  selector?: string;
}

type Refusal = ValidationResult | undefined | void;

/** What the checkout's buttons do while a step is on the screen, and how the step is counted. */
export interface CheckoutStep {
  /** Goes on, by itself to the next step; from the last one the checkout places the order. */
  nextView?: () => unknown;
  previousView?: () => unknown;
  /**
   * Asked before the step is left forwards: nothing lets the shopper go on. An answer that comes later may also fail,
   * which counts as the result that it fails with.
   */
  validateView?: () => Refusal | Promise<Refusal>;
  /** What the area offers has been asked for again. */
  takeNewTimes?: () => unknown;
  /** Nothing leads on yet, or at all. */
  nextButtonDisabled?: () => boolean;
  /** For analytics: its number, and what it is called there. */
  counted?: { step: number; option: string };
}

/** The shopper's mobile phone while it is being edited. */
export type MobilePhone = Partial<Phone>;

/** Why a placed order is paid anew, and the screens for that. */
export interface UpdateType {
  type: UpdateOrderPaymentType;
  /** Where the shopper goes who leaves them. */
  exitState: string;
  /** The names of the steps follow this one. */
  stateBase: string;
}
