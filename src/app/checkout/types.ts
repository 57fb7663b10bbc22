import type { Address, Phone } from '../account/types';
import type { InternalCity } from '../areas/address-service';
import type { AddressSuggestion } from '../areas/address-service';
import type { DeliveryAreaMethod, DeliveryChoice, FilterAddressMode } from '../areas/enums';
import type { AreaTimes, ShippingOption, SlotDay, TimeSlot, Times } from '../areas/types';
import type { CheckoutMethod, ReceiptTypeId, SubstitutePreference } from './enums';
import type { PaymentDetails } from './payments/types';

/** What the shopper has said of an order that isn't placed yet. Kept in memory only, while the app runs. */
export interface CheckoutData {
  method?: CheckoutMethod;
  receiptOption?: ReceiptTypeId;
  substitutePreference?: SubstitutePreference;
  /** The step last shown: where the checkout goes on. */
  state?: string;
  addressDetails?: AddressDetails;
  timesDetails?: TimesDetails;
  paymentDetails?: PaymentDetails;
}

/** Who gets the order, and where. The address step fills it. */
export interface AddressDetails extends Omit<Address, 'id' | 'entry' | 'externalPlaceId' | 'lat' | 'lng'> {
  /** The stored address from which it was begun. */
  addressId?: number;
  phone?: string;
  customPhoneNumber?: string;
  entry?: string | null;
  /** The maps service's id of the address; null for a pin. */
  externalPlaceId?: string | null;
  /** The same of the city alone. */
  placeId?: string;
  lat?: number | null;
  lng?: number | null;
  geoCoordinates?: { lat: number; lng: number };
  isSuggestedAddress?: boolean;
  hasHouseNumberAndRoute?: boolean;
  /** A pin's address may need correction. */
  isShowEditAddress?: boolean;
  /** Locked until the shopper wants to correct it. */
  isDisabledAddressField?: boolean;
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
  /** Rather sooner, if possible. */
  asap?: boolean;
  comments?: string;
  /** Typed for an area whose deliveries the retailer arranges by hand. */
  shippingCarrierCode?: string;
}

/** How the address step finds and checks addresses. It stays on the wizard, whose own checks and the order read it. */
export interface AddressForm {
  deliveryAreaMethod?: DeliveryAreaMethod;
  /** Areas are found on the map. */
  isUseGMapDeliveryMethod?: boolean;
  /** The address must be one that the maps service knows. */
  isAddressVerificationEnabled?: boolean;
  /** The retailer has a form of its own, with `addressFormSettings`. */
  isEnabledAddressSettings?: boolean;
  isGMapWithZipCodeProvider?: boolean;
  isGoogleMapDropPinAllow?: boolean;
  isGoogleMapDropPinValidateHouseNumAndStreet?: boolean;
  streetIsRequire?: boolean;
  enableFloorApartment?: boolean;
  zipCodeLimitLength?: number;
  addressFormSettings?: Record<string, { isEnabled?: boolean; isMandatory?: boolean; label?: string }>;
  enableAddressFiltering?: boolean;
  addressFiltering?: FilterAddressMode | 0;
  suggestedCities?: (InternalCity | AddressSuggestion)[];
  suggestedAddresses?: AddressSuggestion[];
  suggestedZipCodes?: AddressSuggestion[];
  /** Fields whose text isn't among the suggestions. */
  formErrorCtrl?: Partial<Record<'city' | 'text1' | 'zipCode', boolean>>;
  /** The address is that of a pin. */
  isDropPinAddress?: boolean;
  /** No house number or street was found there. */
  isDropPinAddressNotDetected?: boolean;
  isZipCodeValid?: boolean;
  isValidFloor?: boolean;
}

/** Why a step can't be left forwards: `msg` is told, then the element that `selector` finds gets the focus. */
export interface ValidationResult {
  msg?: string;
  selector?: string;
  isPhoneValid?: boolean;
}

type Refusal = ValidationResult | undefined | void;

/** What the wizard's buttons do while a step is on the screen, and how the step is counted. */
export interface CheckoutStep {
  /** Goes on; the wizard itself places the order from the last step. */
  nextView?: () => unknown;
  previousView?: () => unknown;
  /**
   * Asked before the step is left forwards: nothing lets the shopper go on. An answer that comes later may also fail,
   * which counts as the result that it fails with.
   */
  validateView?: () => Refusal | Promise<Refusal>;
  /** For analytics: its number, and what it is called there. */
  counted?: { step: number; option: string };
}

/** The shopper's mobile phone while it is being edited. */
export type MobilePhone = Partial<Phone>;

declare module '../frame/config/config' {
  interface ConfigRecords {
    checkoutData?: CheckoutData;
  }
}
