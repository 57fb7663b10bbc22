import { Injectable, Injector, inject } from '@angular/core';
import { Api } from '../frame/api/api';
import type { ApiOptions, RequestError } from '../frame/api/types';
import type { Area, Branch, RetailerSettings } from '../frame/config/types';
import { loadWithRetries } from '../frame/later';
import { normalizeText } from '../frame/typed';
import { constructAdrsText1 } from './address-parts';
import { AreaIndex, indexAreas, isOpen, isServable, visibleBranches } from './area-index';
import {
  CHOOSE_AREA_EVENT,
  CHOOSE_AREA_MODE,
  ChooseAreaEvent,
  ChooseAreaMode,
  DELIVERY_AREA_METHODS,
  DELIVERY_TIMES_TYPES,
  DELIVERY_TYPES,
  DeliveryTimesType,
  MULTI_DOMAINS_PICKERS,
} from './enums';
import { Held } from './held';
import type { PlacesOptions, Prediction } from './maps/maps-util';
import { StartArea, StoredArea, chooseStartArea } from './start-area';
import type { AddressComponent, AreaSearchResult, IndexedArea } from './types';

/** Finds areas for delivery and pickup. The methods wait until the configuration that they need is set. */
@Injectable({ providedIn: 'root' })
export class QvDeliveryAreasService {
  private readonly api = inject(Api);
  private readonly injector = inject(Injector);

  private languageId = 2;
  private readonly retailer = new Held<RetailerSettings>();
  private readonly retailers = new Held<RetailerSettings[]>();
  private readonly organizationBranches = new Held<number[] | null>();
  private preferredRetailerId?: number;
  private readonly index = new Held<AreaIndex>();
  private readonly timeTypes = new Map<number, DeliveryTimesType[]>();

  setLanguageId(id: number): void {
    this.languageId = id;
  }

  setRetailerConfigurations(retailer: RetailerSettings): void {
    this.retailer.set(retailer);
  }

  /** Sets the retailers whose areas the shopper can choose. */
  setMultiRetailers(retailers: RetailerSettings[]): void {
    if (retailers === this.retailers.value) return;
    this.retailers.set(retailers);
    this.indexAreas();
  }

  /** Sets the retailer whose areas come first in lists. */
  setPreferredRetailerId(id?: number): void {
    this.preferredRetailerId = id;
    for (const area of this.index.value?.all ?? []) area.preferredRetailerSort = +(area.retailer.id === id);
  }

  /** `ids` are the branches that the shopper's organisation may use, or null if the shopper has no organisation. */
  setOrganizationBranches(ids: number[] | null): void {
    this.organizationBranches.set(ids);
    if (!this.index.value) this.indexAreas();
  }

  async getAreas(): Promise<IndexedArea[]> {
    return (await this.index.get()).all;
  }

  async getPickupAreas(): Promise<IndexedArea[]> {
    return (await this.index.get()).pickup;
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

  /** Suggests names of areas, or addresses, while the shopper types. No screen uses this method yet. */
  async autoCompleteDeliveryAreas(mode: ChooseAreaMode, text: string): Promise<string[]> {
    if (mode !== CHOOSE_AREA_MODE.TYPE_GOOGLE_ADDRESS) return this.suggestNames(text);
    return (await this.suggestPlaces(text)).map(({ description }) => description);
  }

  /**
   * Suggests names of delivery areas, or addresses, while the shopper types. For addresses, also returns the maps
   * service's full suggestions, which contain the place ids.
   */
  async autoCompleteDeliveryAreasWithFullData(
    mode: ChooseAreaMode,
    text: string,
    options: PlacesOptions = {},
  ): Promise<{ names: string[]; places: Prediction[] | null }> {
    if (mode !== CHOOSE_AREA_MODE.TYPE_GOOGLE_ADDRESS) {
      return { names: await this.suggestNames(text, isDelivery), places: null };
    }
    const places = await this.suggestPlaces(text, options);
    return { names: places.map(({ description }) => description), places };
  }

  /** Finds the areas that deliver to an address, or the delivery areas that have the given name. */
  async filterDeliveryAreas(
    mode: ChooseAreaMode,
    text: string,
    ignoreMultipleAddresses?: boolean,
    placeId?: string,
    { isForMobileExpressDelivery = false } = {},
  ): Promise<AreaSearchResult> {
    const index = await this.index.get();
    if (mode !== CHOOSE_AREA_MODE.TYPE_GOOGLE_ADDRESS) return { areas: areasNamed(text, index) };

    const params = {
      query: text,
      deliveryTypeId: [DELIVERY_TYPES.DELIVERY, DELIVERY_TYPES.EXPRESS_DELIVERY],
      languageId: this.languageId,
      ignoreMultipleAddresses,
      placeId,
      isForMobileExpressDelivery,
    };
    const answers = await Promise.all(
      (await this.retailers.get()).map(({ id }) =>
        this.api
          .request<AreasAnswer>(
            { url: `/v2/retailers/${id}/areas`, params, cache: !isForMobileExpressDelivery },
            { fireAndForgot: true },
          )
          .catch((failure: RequestError) => {
            if (failure.statusCode === 404) return {} as AreasAnswer;
            throw failure;
          }),
      ),
    );
    const addressComponents = answers.find(answer => answer.addressComponents)?.addressComponents;
    return {
      areas: answers.flatMap(({ areas = [] }) =>
        areas.flatMap(({ id, times }) => {
          const area = index.byId.get(id);
          return area ? Object.assign(area, { times }) : [];
        }),
      ),
      boundsAddress: answers.find(answer => answer.boundsAddress)?.boundsAddress,
      addressComponents,
      hasStreetNumber: !!addressComponents?.some(({ types }) => types.includes('street_number')),
    };
  }

  addressComponentsToQvAddress(components: AddressComponent[]): { city?: string; text1: string; zipCode?: string } {
    const parts: Partial<Record<string, string>> = {};
    for (const { types, long_name } of components) {
      for (const type of types) if (type !== 'locality' || !parts[type]) parts[type] = long_name;
    }
    const { route = '', premise, street_number: number = '' } = parts;
    const street = (premise ? premise + ' ' : '') + route;
    const country = components.find(({ types }) => types.includes('country'))?.short_name ?? '';
    return {
      // British and Swedish addresses have a postal town instead of a locality.
      city: parts['sublocality'] ?? parts['locality'] ?? parts['postal_town'],
      // In the country's order, or the maps service wouldn't recognize the address in the checkout.
      text1: constructAdrsText1(country, number, street, street || number).value,
      zipCode: parts['postal_code'],
    };
  }

  /**
   * Returns the branch's name and address. If the area is one of the branch's several pickup points, the area's name
   * replaces the address.
   */
  getAreaAddressText(area: Area & { branch?: Branch }, showBranchName = true, branch = area.branch): string {
    if (!branch) return '';
    branch.pickupAreasCount ??= (branch.areas ?? []).filter(isPickup).length;
    const { location = '', city = '' } = branch;
    const address = location.includes(city) ? location : [location, city].filter(Boolean).join(', ');
    const place = isPickup(area) && branch.pickupAreasCount > 1 ? area.name : address;
    return [showBranchName && branch.name, place].filter(Boolean).join(' - ');
  }

  isAreaMatchTerm(area: IndexedArea, term?: string): boolean {
    const texts = [area.name, this.getAreaAddressText(area), area.branch.name];
    return !term || texts.some(text => text && simplify(text).includes(simplify(term)));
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

  /** Registers the shopper for a notification when the retailer begins to serve the area. */
  async addAreaNotFoundLog(area: string, userEmail: string): Promise<unknown> {
    const { id } = await this.retailer.get();
    const url = `/v2/retailers/${id}/areas/_addAreaLog`;
    return this.api.request({ method: 'POST', url, data: { area, userEmail } }, { hideError: true });
  }

  private indexAreas(): void {
    const { value: organizationBranches } = this.organizationBranches;
    if (!this.retailers.value || organizationBranches === undefined) return;
    this.index.set(indexAreas(this.retailers.value, organizationBranches, this.preferredRetailerId));
  }

  private async suggestPlaces(text: string, options?: PlacesOptions): Promise<Prediction[]> {
    const { QvGoogleMapsUtil } = await loadWithRetries(() => import('./maps/maps-util'));
    return this.injector.get(QvGoogleMapsUtil).placesAutocomplete(text, options);
  }

  /**
   * Returns the first eight names that contain the text, in alphabetical order. Ignores accents, spaces and punctuation
   * only if there are no such names. Otherwise, "tel" would also find "Beit El".
   */
  private async suggestNames(text = '', filter: (area: Area) => boolean = () => true): Promise<string[]> {
    const { byName } = await this.index.get();
    const entries = [...byName].filter(([, { areas }]) => areas.some(filter));
    const exact = entries.filter(([key]) => key.includes(text.toLowerCase()));
    const typed = simplify(text);
    return (exact.length ? exact : entries.filter(([key]) => simplify(key).includes(typed)))
      .map(([, { name }]) => name)
      .sort((a, b) => a.localeCompare(b, undefined, { sensitivity: 'accent' }))
      .slice(0, 8);
  }
}

interface AreasAnswer extends Omit<AreaSearchResult, 'areas' | 'hasStreetNumber'> {
  areas?: Pick<IndexedArea, 'id' | 'times'>[];
}

interface TimeTypesAnswer {
  areas: { id: number; deliveryTimeTypes: DeliveryTimesType[] }[];
}

/**
 * Removes case, accents, spaces and punctuation, because shoppers may type "saint etienne" for "Saint-Étienne",
 * "SW1A1AA" for "SW1A 1AA", or "Ra’anana" with another apostrophe.
 */
export const simplify = (name: string): string =>
  normalizeText(name)
    .normalize('NFD')
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]/gu, '');

const isDelivery = (area: Area) => area.deliveryTypeId === DELIVERY_TYPES.DELIVERY;
const isPickup = (area: Area) => area.deliveryTypeId === DELIVERY_TYPES.PICKUP;

function areasNamed(text: string, { byName }: AreaIndex): IndexedArea[] {
  const key = text.toLowerCase();
  const entries = key ? [...byName.values()] : [];
  const entry =
    byName.get(key) ??
    entries.find(({ areas }) => areas.some(area => isDelivery(area) && area.name?.toLowerCase() === key)) ??
    entries.find(({ name, areas }) => simplify(name) === simplify(text) && areas.some(isDelivery));
  return entry?.areas.filter(isDelivery) ?? [];
}
