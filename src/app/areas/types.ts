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

/** Times are the retailer's wall clock written as UTC ("...Z"), so format them in UTC. */
export interface TimeSlot {
  id: number;
  type: DeliveryTimesType;
  typeId?: DeliveryTimesType;
  from?: string;
  to?: string;
  /** Shown instead of `from` under the retailer's `twoHourLaw`. */
  fromDisplay?: string;
  newFrom?: string;
  newTo?: string;
  newFromDisplay?: string;
  /** How long a within-hours slot takes, as the hours and minutes of a UTC time. */
  timeRange?: string;
  /** Business days that a within-days slot takes. */
  daysRange?: number;
  dayInWeek?: number;
  deliveryTimePrice?: number | null;
  deliveryTimeProductId?: number;
  deliveryFeeForEntireDay?: { retailerProductId?: number; retailerProductPrice?: number } | null;
  deliveryProduct?: { branch?: { specials?: SlotSpecial[] } };
  pickingBranchId?: number;
  /** Minutes from now between which an express order arrives. */
  preCheckoutTimeFrom?: number;
  preCheckoutTimeTo?: number;
  isActive?: boolean;
  isFull?: boolean;
  /** Set by screens: it shows but can't be chosen. */
  disabled?: boolean;
  /** Set on the next slot: those of its day. */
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
  /** 00:00 UTC. */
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
  /** False when the area has no slot to offer. */
  haveAvailableDeliverySlots?: boolean;
  timesObject?: { times?: Times };
  /** Of a listed area: at least the express slot. */
  times?: Times;
}

/** What the back end answers to a query for slots. */
export interface AreaTimes extends AreaOfTimes {
  /** All areas that match, when there are several. */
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

/** One hit of the maps service's geocoder. */
export interface GeocoderResult {
  formatted_address: string;
  place_id: string;
  address_components: AddressComponent[];
  geometry: { location: LatLng };
}

/** The parts of an address; what is unknown is an empty text. */
export interface AddressParts {
  houseNumber: string;
  route: string;
  zipCode: string;
  country: string;
  countryCode: string;
  city: string;
  state: string;
}

/** What the map screens answer. */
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

/** An area as `QvDeliveryAreasService` hands it out. */
export interface IndexedArea extends Area {
  branch: Branch;
  retailer: RetailerSettings;
  /** 1 for areas of the preferred retailer, else 0. */
  preferredRetailerSort: number;
  /** Slots that the last search by address found. */
  times?: Pick<TimeSlot, 'newFrom' | 'newTo' | 'isFull'>[];
}

export interface AreaSearchResult {
  areas: IndexedArea[];
  /** These three only of a search by address. */
  boundsAddress?: unknown;
  addressComponents?: AddressComponent[];
  hasStreetNumber?: boolean;
}
