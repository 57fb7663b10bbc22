import type { Area, Branch, RetailerSettings } from '../frame/config/types';
import type { DeliveryTimesType, DeliveryType, DeliveryAreaMethod, DeliveryAreaMethodsPrecision } from './enums';

declare module '../frame/config/types' {
  interface RetailerSettings {
    deliveryAreaMethod?: DeliveryAreaMethod;
    deliveryAreaPrecision?: DeliveryAreaMethodsPrecision;
  }

  interface Area {
    deliveryTypeId: DeliveryType;
  }
}

/** Times are in the retailer's local time but written as UTC ("...Z"), so format them in UTC. */
export interface TimeSlot {
  id: number;
  type: DeliveryTimesType;
  typeId?: DeliveryTimesType;
  from?: string;
  to?: string;
  /**
   * Retailers with the setting `twoHourLaw` promise the delivery within two hours after this time. The app then shows
   * it instead of `from`.
   */
  fromDisplay?: string;
  newFrom?: string;
  newTo?: string;
  newFromDisplay?: string;
  /** For `DELIVERY_WITHIN_HOURS`: how long the delivery takes. 1970-01-01T02:30:00Z stands for 2.5 hours. */
  timeRange?: string;
  /** For `DELIVERY_WITHIN_DAYS`: how many business days the delivery takes. */
  daysRange?: number;
  dayInWeek?: number;
  deliveryTimePrice?: number | null;
  deliveryTimeProductId?: number;
  deliveryFeeForEntireDay?: { retailerProductId?: number; retailerProductPrice?: number } | null;
  deliveryProduct?: { branch?: { specials?: SlotSpecial[] } };
  pickingBranchId?: number;
  /** An express order is expected to arrive between these two times, in minutes from now. */
  preCheckoutTimeFrom?: number;
  preCheckoutTimeTo?: number;
  isActive?: boolean;
  isFull?: boolean;
  /** Set by screens: the slot is visible but can't be chosen. */
  disabled?: boolean;
  /** If the next slot belongs to a day, `findNextAndOtherSlots` copies these two fields from that day. */
  isToday?: boolean;
  date?: string | Date;
}

export interface SlotSpecial {
  id: number;
  isCoupon?: boolean;
  description?: string;
  descriptions?: Record<string, string>;
}

export interface SlotDay {
  /** The day at 00:00 UTC. */
  date: string | Date;
  isToday: boolean;
  /** 0 is Sunday. */
  day: number;
  times: TimeSlot[];
}

/** An area's slots by `DELIVERY_TIMES_TYPES`. */
export interface LocalDelivery {
  1?: SlotDay[];
  2?: TimeSlot;
  3?: TimeSlot;
  5?: TimeSlot;
}

export interface ShippingOption {
  serviceName: string;
  serviceCode: string;
  carrierCode: string;
  price: number;
  date?: string;
}

export interface Times {
  localDelivery?: LocalDelivery;
  shipping?: ShippingOption[];
}

/** An area with its slots. */
export interface AreaOfTimes {
  id: number;
  name: string;
  names?: { name: string }[];
  deliveryTypeId: DeliveryType;
  deliveryProviderId?: number;
  providerName?: string;
  providerExtraData?: {
    showShippingInputAtCheckout?: boolean;
    isShippingInputRequired?: boolean;
    shippingInputTitle?: string;
    shippingInputDescription?: string;
  };
  deliveryProductId?: number;
  deliveryAreaPrice?: number;
  deliveryMinimumCost?: number;
  /** False if the area has no free slots. */
  haveAvailableDeliverySlots?: boolean;
  timesObject?: { times?: Times };
  /**
   * The slots of an area in the list `areas` of a response. The back end may leave out all slots except the express
   * slot.
   */
  times?: Times;
}

/** The back end's response to a request for slots. */
export interface AreaTimes extends AreaOfTimes {
  /** All matching areas, if there are several. */
  areas?: AreaOfTimes[];
}

export interface LatLng {
  lat: number;
  lng: number;
}

export interface AddressComponent {
  long_name: string;
  short_name: string;
  types: string[];
}

/** One result of the maps service's geocoder. */
export interface GeocoderResult {
  formatted_address: string;
  place_id: string;
  address_components: AddressComponent[];
  geometry: { location: LatLng };
}

/** The parts of an address. Unknown parts are empty strings. */
export interface AddressParts {
  houseNumber: string;
  route: string;
  zipCode: string;
  country: string;
  countryCode: string;
  city: string;
  state: string;
}

/** The address that the map screens return. */
export interface MapAddress extends LatLng {
  placeId: string;
  city: string;
  text1: string;
  country: string;
  countryCode?: string;
  zipCode?: string;
  state?: string;
  hasHouseNumberAndRoute: boolean;
}

/** An area as `AreaFinder` returns it. */
export interface IndexedArea extends Area {
  branch: Branch;
  retailer: RetailerSettings;
  /** 1 for areas of the preferred retailer, else 0. */
  preferredRetailerSort: number;
  /** Slots from the last search by address that has found this area. */
  times?: Pick<TimeSlot, 'newFrom' | 'newTo' | 'isFull'>[];
}

export interface AreaSearchResult {
  areas: IndexedArea[];
  /** Only a search by address sets these three fields. */
  boundsAddress?: unknown;
  addressComponents?: AddressComponent[];
  hasStreetNumber?: boolean;
}
