import { Injectable, inject } from '@angular/core';
import { Api } from '../frame/api/api';
import type { ApiOptions } from '../frame/api/types';
import type { RetailerSettings } from '../frame/config/types';
import {
  CHOOSE_AREA_EVENT,
  CHOOSE_AREA_MODE,
  ChooseAreaEvent,
  ChooseAreaMode,
  DELIVERY_AREA_METHODS,
  DELIVERY_TIMES_TYPES,
  DeliveryTimesType,
  MULTI_DOMAINS_PICKERS,
} from './enums';
import { Held } from './held';
import { StartArea, StoredArea, chooseStartArea } from './start-area';
import { isOpen, isServable, visibleBranches } from './usable-areas';

/**
 * Tells how shoppers choose their area, and which one the app starts with. `AreaFinder` finds the others. The methods
 * wait until the configuration that they need is set.
 */
@Injectable({ providedIn: 'root' })
export class QvDeliveryAreasService {
  private readonly api = inject(Api);

  readonly retailer = new Held<RetailerSettings>();
  readonly retailers = new Held<RetailerSettings[]>();
  readonly organizationBranches = new Held<number[] | null>();
  private readonly timeTypes = new Map<number, DeliveryTimesType[]>();

  setRetailerConfigurations(retailer: RetailerSettings): void {
    this.retailer.set(retailer);
  }

  /** Sets the retailers whose areas the shopper can choose. */
  setMultiRetailers(retailers: RetailerSettings[]): void {
    this.retailers.set(retailers);
  }

  /** `ids` are the branches that the shopper's organisation may use, or null if the shopper has no organisation. */
  setOrganizationBranches(ids: number[] | null): void {
    this.organizationBranches.set(ids);
  }

  async getChooseAreaMode(allowRetailerChoice = false): Promise<ChooseAreaMode> {
    const { settings, deliveryAreaMethod } = await this.retailer.get();
    const retailers = await this.retailers.get();
    const picksRetailer = Number(settings.multiDomainsPicker) === MULTI_DOMAINS_PICKERS.CHOOSE_RETAILER;
    if (allowRetailerChoice && retailers.length > 1 && picksRetailer) return CHOOSE_AREA_MODE.CHOOSE_RETAILER;
    return deliveryAreaMethod === DELIVERY_AREA_METHODS.GOOGLE_MAPS
      ? CHOOSE_AREA_MODE.TYPE_GOOGLE_ADDRESS
      : CHOOSE_AREA_MODE.TYPE_AREA;
  }

  /** Returns when to ask the shopper for an area. */
  async getChooseAreaEvent(): Promise<ChooseAreaEvent> {
    const retailer = await this.retailer.get();
    const organizationBranches = await this.organizationBranches.get();
    const { chooseAreaOnEnterSite } = retailer.settings;
    if ((await this.retailers.get()).length > 1 || chooseAreaOnEnterSite) return CHOOSE_AREA_EVENT.ENTER_SITE;
    if (chooseAreaOnEnterSite === false) return CHOOSE_AREA_EVENT.CART_ACTIVITY;
    const choices = visibleBranches(retailer, organizationBranches).filter(
      branch => isOpen(branch) && branch.areas?.some(isServable),
    );
    return choices.length > 1 ? CHOOSE_AREA_EVENT.ENTER_SITE : CHOOSE_AREA_EVENT.NONE;
  }

  /**
   * Returns whether the choose-area dialog asks for a zip code, and not for a city. It does so on sites of several
   * retailers, unless `multiDomainsPicker` says otherwise.
   */
  async isZipCodeArea(): Promise<boolean> {
    const picker = Number((await this.retailer.get()).settings.multiDomainsPicker);
    const others: number[] = [MULTI_DOMAINS_PICKERS.CHOOSE_RETAILER, MULTI_DOMAINS_PICKERS.CHOOSE_AREA];
    return (await this.retailers.get()).length > 1 && !others.includes(picker);
  }

  async initBranchAndArea(stored: StoredArea): Promise<StartArea> {
    const retailer = await this.retailer.get();
    const visible = visibleBranches(retailer, await this.organizationBranches.get());
    const [event, mode] = await Promise.all([this.getChooseAreaEvent(), this.getChooseAreaMode()]);
    return chooseStartArea(stored, { retailer, visible, event, mode });
  }

  /**
   * Returns the slot types of each area, by area id. Without `force`, loads them only for retailers where a product tag
   * decides what is delivered within days (`isDeliveryWithinDaysByTag`).
   */
  async getAreasDeliveryTimeTypes(
    areas: { id: number; retailer: { id: number } }[],
    force = false,
  ): Promise<Record<number, DeliveryTimesType[]>> {
    const unknown = areas.filter(({ id }) => !this.timeTypes.has(id));
    const retailers = unknown.length ? await this.retailers.get() : [];
    await Promise.all(
      retailers.map(async ({ id, isDeliveryWithinDaysByTag }) => {
        const areaId = unknown.filter(({ retailer }) => retailer.id === id).map(area => area.id);
        if (!areaId.length || !(force || isDeliveryWithinDaysByTag)) return;
        const url = `/v2/retailers/${id}/areas/delivery-time-types`;
        const answer = await this.api.request<TimeTypesAnswer>({ url, params: { areaId } }, { fireAndForgot: true });
        for (const area of answer.areas) this.timeTypes.set(area.id, area.deliveryTimeTypes);
      }),
    );
    return Object.fromEntries(
      areas.flatMap(({ id }) => {
        const types = this.timeTypes.get(id);
        return types ? [[id, types]] : [];
      }),
    );
  }

  async isAreaDeliveryWithinDaysOnly(areaId: number, retailerId: number, force = false): Promise<boolean> {
    const types = (await this.getAreasDeliveryTimeTypes([{ id: areaId, retailer: { id: retailerId } }], force))[areaId];
    return types?.length === 1 && types[0] === DELIVERY_TIMES_TYPES.DELIVERY_WITHIN_DAYS;
  }

  /** Tells the back end which retailer the shopper has chosen. It stores the retailer in a cookie. */
  setRetailerIdCookie(retailerId: number, options?: ApiOptions): Promise<unknown> {
    return this.api.request({ method: 'PUT', url: `/frontend/${retailerId}`, unread: true }, options);
  }

  setLanguageCookie(culture: string): Promise<unknown> {
    return this.api.request({ method: 'PUT', url: `/frontend/lang/${culture}`, unread: true }, { fireAndForgot: true });
  }
}

interface TimeTypesAnswer {
  areas: { id: number; deliveryTimeTypes: DeliveryTimesType[] }[];
}
