import { Injectable, Injector, NgZone, inject } from '@angular/core';
import type { Address } from '../account/types';
import { CART_LINE_TYPES } from '../cart/enums';
import { Cart } from '../cart/cart';
import { PRODUCT_TAG_TYPES } from '../product/enums';
import { storedAreaId } from './chosen-area';
import { Api } from '../frame/api/api';
import { isOutage } from '../frame/api/outage';
import type { ApiOptions } from '../frame/api/types';
import { Config } from '../frame/config/config';
import { toShopTime } from '../frame/config/shop-clock';
import type { Area } from '../frame/config/types';
import { QvDeliveryAreasService } from './delivery-areas';
import { DeliveryMode } from './delivery-mode';
import { DELIVERY_TIMES_TYPES, DELIVERY_TYPES, DeliveryType } from './enums';
import { Answers, AreaSlots, NextDelivery, findScheduledAndExpressAreas, findNextAndOtherSlots } from './next-slot';
import type { AreaOfTimes, AreaTimes, LocalDelivery, TimeSlot, Times } from './types';

export interface SlotQuery {
  /** Ignored unless the slots are for `DELIVERY_TYPES.DELIVERY`. */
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
  /**
   * Whether product tags decide what is requested. If all products in the cart are tagged for delivery within some
   * days, without a fixed time, requests only this kind of delivery. If not, requests all other kinds.
   */
  isDeliveryWithinDaysByTag?: boolean;
}

export interface NextDeliveryTime {
  nextTime?: TimeSlot;
  noAvailableDeliverySlots: boolean;
  area?: AreaOfTimes & { deliveryAreaPrice?: number };
}

const asText = (date?: string | Date) => (date instanceof Date ? date.toISOString() : date);

/** Loads the delivery slots of an area, an address or a position. */
@Injectable({ providedIn: 'root' })
export class QvDeliveryTimesService {
  private readonly api = inject(Api);
  private readonly areas = inject(QvDeliveryAreasService);
  private readonly config = inject(Config);
  private readonly delivery = inject(DeliveryMode);
  private readonly injector = inject(Injector);
  private readonly zone = inject(NgZone);
  private readonly answers = new Map<string, Promise<AreaTimes>>();

  /** The delivery types that the branch offers. The keys are their ids. Loaded by `init`. */
  types?: Record<number, unknown>;

  async init(apiOptions?: ApiOptions): Promise<Record<number, unknown>> {
    const url = '/v2/retailers/:rid/branches/:bid/areas/types';
    return (this.types = await this.api.request<Record<number, unknown>>({ url }, apiOptions));
  }

  /** Loads slots. Equal calls share one request until 5 seconds after its response, and each caller gets a copy. */
  async getTimes(
    type: DeliveryType | DeliveryType[],
    query: SlotQuery = {},
  ): Promise<{ times?: Times; area: AreaTimes }> {
    const params = this.params(type, query);
    const key = JSON.stringify(params);
    let answer = this.answers.get(key);
    if (!answer) {
      const forget = () => void this.answers.delete(key);
      const url = '/v2/retailers/:rid/branches/:bid/areas';
      answer = this.api.request<AreaTimes>({ url, params }, { fireAndForgot: true });
      answer.then(() => this.zone.runOutsideAngular(() => setTimeout(forget, 5000)), forget);
      this.answers.set(key, answer);
    }
    const area = structuredClone(await answer);
    return { times: area.timesObject?.times, area };
  }

  /** Clears the cached responses, so that the next call loads the slots that are free now. */
  clearCache(): void {
    this.answers.clear();
  }

  /**
   * Finds the next slot, and writes it and the list of slots into `holder`. If an outage may hide the next slot, the
   * result has no `area`. Returns undefined after an unexpected error.
   *
   * Also passes the found areas to `DeliveryMode`, which may move the shopper to one of them.
   */
  async getNextDeliveryTimes(
    holder: NextDelivery,
    area?: Area,
    cartId?: number,
  ): Promise<NextDeliveryTime | undefined> {
    const { DELIVERY, PICKUP } = DELIVERY_TYPES;
    const lost: DeliveryType[] = [];
    const answers = (await Promise.all(
      [DELIVERY, PICKUP].map(type =>
        this.getTimes(type, area?.deliveryTypeId === type ? { areaId: area.id, cartId } : {}).then(
          answer => answer.area,
          error => void (isOutage(error) && lost.push(type)),
        ),
      ),
    )) as Answers;
    try {
      // Only the response for delivery tells whether express delivery is available.
      if (answers.some(Boolean) && !lost.includes(DELIVERY)) {
        this.delivery.setFoundAreasAndMove(
          findScheduledAndExpressAreas(answers, storedAreaId(), this.delivery.areaIdBeforeExpress),
        );
      }
      const { next, moreSlots, currentNextDeliveryTypeId, ...found } = findNextAndOtherSlots(answers, area);
      Object.assign(holder, { moreSlots, moreSlotsTypes: Object.keys(moreSlots), times: next ? [next] : [] });
      holder.currentNextDeliveryTypeId = currentNextDeliveryTypeId ?? holder.currentNextDeliveryTypeId;
      const wanted = area && (area.deliveryTypeId === PICKUP ? PICKUP : DELIVERY);
      const isHidden = wanted ? lost.includes(wanted) : lost.length > 0;
      return { nextTime: next, ...found, area: isHidden ? undefined : found.area };
    } catch (error) {
      console.error(error);
      holder.times = [];
      return undefined;
    }
  }

  /** Sets which slots the `next-delivery` widget lists: those of one delivery type, by area. */
  setNextDeliveryCurrentSlots(
    holder: NextDelivery,
    areasSlots: Record<number, AreaSlots> | undefined,
    typeId: number | string,
  ): void {
    const shown = Object.entries(areasSlots ?? {}).filter(([, { slots }]) => Object.keys(slots).length);
    holder.currentMoreSlots = {
      deliveryTypeId: Number(typeId),
      ...(areasSlots && { areas: Object.fromEntries(shown), length: shown.length }),
    };
  }

  /** Fills `target` with the days from today on, and with the slots of each weekday if they are given. */
  timesObject(timesByWeekday: Record<number, TimeSlot[]> = {}, target: LocalDelivery = {}, days = 7): LocalDelivery {
    target[DELIVERY_TIMES_TYPES.REGULAR] = Array.from({ length: days }, (_, index) => {
      const date = this.now();
      date.setUTCHours(0, 0, 0, 0);
      date.setUTCDate(date.getUTCDate() + index);
      const day = date.getUTCDay();
      return { date, isToday: !index, day, times: timesByWeekday[day] ?? [] };
    });
    return target;
  }

  /** Returns the current time. Its UTC fields contain the retailer's local time. */
  now(): Date {
    return toShopTime(Date.now(), this.config);
  }

  /** Returns whether the cart's quantity and product tags allow express delivery. */
  getExpressTimeProductTagLimits(
    byTag?: boolean,
    productsLimit?: number | null,
  ): { isUnderQuantityLimit: boolean; isEnabled: boolean } {
    const { lines, total } = this.cart;
    const quantity = Object.values(lines)
      .filter(({ type, product }) => type === CART_LINE_TYPES.PRODUCT && product)
      .reduce((sum, line) => sum + (line.quantity ?? 0), 0);
    const tags = total.crossProductTagTypes;
    return {
      isUnderQuantityLimit: productsLimit == null || quantity <= productsLimit,
      isEnabled: !byTag || !tags || !!tags[PRODUCT_TAG_TYPES.EXPRESS_DELIVERY],
    };
  }

  async isDeliveryWithinDaysOnly(request: {
    /** The area's slots. */
    deliveryTimesObj?: LocalDelivery;
    isDeliveryWithinDaysByTag?: boolean;
    areaId: number;
    retailerId: number;
  }): Promise<boolean> {
    if (!request.deliveryTimesObj?.[DELIVERY_TIMES_TYPES.DELIVERY_WITHIN_DAYS]) return false;
    if (request.isDeliveryWithinDaysByTag && this.needsDeliveryWithinDays) return true;
    return this.areas.isAreaDeliveryWithinDaysOnly(request.areaId, request.retailerId, true);
  }

  private get cart(): Cart {
    return this.injector.get(Cart);
  }

  /** Whether all products in the cart are tagged for delivery within some days, without a fixed time. */
  private get needsDeliveryWithinDays(): boolean {
    return !!this.cart.total.crossProductTagTypes?.[PRODUCT_TAG_TYPES.DELIVERY_WITHIN_DAYS];
  }

  /** Returns the request's parameters, always in the same order, because their JSON text is the key of the cache. */
  private params(type: DeliveryType | DeliveryType[], query: SlotQuery) {
    const { DELIVERY, EXPRESS_DELIVERY, PICKUP } = DELIVERY_TYPES;
    const isByTag = query.isDeliveryWithinDaysByTag && type !== PICKUP;
    const timeType = this.needsDeliveryWithinDays ? 'deliveryTimeTypeId' : 'notDeliveryTimeTypeId';
    return {
      deliveryTypeId: type === DELIVERY ? [DELIVERY, EXPRESS_DELIVERY] : type,
      address: type === DELIVERY ? query.address : null,
      cartId: query.cartId,
      areaId: query.areaId,
      languageId: query.languageId ?? 2,
      startDate: asText(query.startDate),
      lat: query.lat,
      lng: query.lng,
      externalPlaceId: query.externalPlaceId,
      isGoogleMapDropPinNotDetect: query.isGoogleMapDropPinNotDetect,
      maxDisplayDays: asText(query.maxDisplayDays),
      ...(this.delivery.isOffered && { isMobileExpress: true }),
      ...(isByTag && { [timeType]: DELIVERY_TIMES_TYPES.DELIVERY_WITHIN_DAYS }),
    };
  }
}
