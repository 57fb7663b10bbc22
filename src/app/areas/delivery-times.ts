/* eslint-disable @typescript-eslint/no-unused-vars */
import { Injectable } from '@angular/core';
import { Address } from '../account/types';
import { hook } from '../frame/hook';
import { DeliveryType } from './enums';
import { AreaTimes, DeliveryArea, LocalDelivery, SlotDay, TimeSlot, Times } from './types';

const coming = (): never => {
  throw new Error('not there yet');
};

/** The retailer's offset in minutes, positive west of Greenwich. */
export const DELIVERY_TIMES_LOCALS = hook<() => { timeZoneOffset: number }>('getLocals of QvDeliveryTimesService');

export interface SlotQuery {
  address?: Partial<Address> & { isDropPinAddress?: boolean; isNewAddressVersion?: boolean };
  cartId?: number;
  areaId?: number;
  languageId?: number;
  startDate?: string | Date;
  lat?: number;
  lng?: number;
  externalPlaceId?: string;
  isGoogleMapDropPinNotDetect?: boolean;
  maxDisplayDays?: string | Date;
  isDeliveryWithinDaysByTag?: boolean;
}

export interface AreaSlots {
  areaName: string;
  slots: { 1?: SlotDay[]; 2?: TimeSlot; 3?: TimeSlot };
}

/** What `getNextDeliveryTimes` fills for a widget; its first time is the next slot. */
export interface NextDelivery {
  times?: TimeSlot[];
  /** By "1" for delivery or "2" for pickup, then by area id. */
  moreSlots?: Record<string, Record<number, AreaSlots>>;
  moreSlotsTypes?: string[];
  currentNextDeliveryTypeId?: DeliveryType;
  currentMoreSlots?: { deliveryTypeId: number; areas?: Record<number, AreaSlots>; length?: number };
}

/** The time slots of an area, an address or a position. */
@Injectable({ providedIn: 'root' })
export class QvDeliveryTimesService {
  /** The branch's delivery types, by their ids. */
  types?: Record<number, unknown>;

  init(): Promise<Record<number, unknown>> {
    return coming();
  }

  /** Those who ask the same within 5 seconds share one request; each gets a copy of its own. */
  getTimes(type: DeliveryType | DeliveryType[], query: SlotQuery = {}): Promise<{ times?: Times; area: AreaTimes }> {
    return coming();
  }

  getNextDeliveryTimes(
    holder: NextDelivery,
    area?: DeliveryArea,
    cartId?: number,
  ): Promise<{ nextTime?: TimeSlot; noAvailableDeliverySlots: boolean; area?: AreaTimes } | undefined> {
    return coming();
  }

  /** An empty week table, or one with the slots of each week day. */
  timesObject(timesByWeekday?: Record<number, TimeSlot[]>, target: LocalDelivery = {}, days = 7): LocalDelivery {
    return coming();
  }

  /** The present moment, with the retailer's wall clock in its UTC fields. */
  now(): Date {
    return coming();
  }

  getExpressTimeProductTagLimits(
    byTag?: boolean,
    productsLimit?: number | null,
  ): { isUnderQuantityLimit: boolean; isEnabled: boolean } {
    return coming();
  }

  isDeliveryWithinDaysOnly(request: {
    deliveryTimesObj: LocalDelivery;
    isDeliveryWithinDaysByTag?: boolean;
    areaId: number;
    retailerId: number;
  }): Promise<boolean> {
    return coming();
  }
}
