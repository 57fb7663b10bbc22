import { Injectable, Injector, inject } from '@angular/core';
import { Api } from '../frame/api/api';
import type { RequestError } from '../frame/api/types';
import type { Area } from '../frame/config/types';
import { display } from '../frame/filters/display';
import { loadWithRetries } from '../frame/later';
import { AreaIndex, indexAreas } from './area-index';
import { simplify } from './area-text';
import { QvDeliveryAreasService } from './delivery-areas';
import { CHOOSE_AREA_MODE, ChooseAreaMode, DELIVERY_TYPES } from './enums';
import type { PlacesOptions, Prediction } from './maps/maps-util';
import type { AreaSearchResult, IndexedArea } from './types';

/** Lists the areas that the shopper can choose, and finds those for a name or an address. */
@Injectable({ providedIn: 'root' })
export class AreaFinder {
  private readonly api = inject(Api);
  private readonly areas = inject(QvDeliveryAreasService);
  private readonly injector = inject(Injector);

  private preferredRetailerId?: number;
  private index?: AreaIndex;

  /** Sets the retailer whose areas come first in lists. */
  setPreferredRetailerId(id?: number): void {
    this.preferredRetailerId = id;
    for (const area of this.index?.all ?? []) area.preferredRetailerSort = +(area.retailer.id === id);
  }

  async getAreas(): Promise<IndexedArea[]> {
    return (await this.getIndex()).all;
  }

  async getPickupAreas(): Promise<IndexedArea[]> {
    return (await this.getIndex()).pickup;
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
    const index = await this.getIndex();
    if (mode !== CHOOSE_AREA_MODE.TYPE_GOOGLE_ADDRESS) return { areas: areasNamed(text, index) };

    const params = {
      query: text,
      deliveryTypeId: [DELIVERY_TYPES.DELIVERY, DELIVERY_TYPES.EXPRESS_DELIVERY],
      languageId: display.language.id,
      ignoreMultipleAddresses,
      placeId,
      isForMobileExpressDelivery,
    };
    const answers = await Promise.all(
      (await this.areas.retailers.get()).map(({ id }) =>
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

  /** Registers the shopper for a notification when the retailer begins to serve the area. */
  async addAreaNotFoundLog(area: string, userEmail: string): Promise<unknown> {
    const { id } = await this.areas.retailer.get();
    const url = `/v2/retailers/${id}/areas/_addAreaLog`;
    return this.api.request({ method: 'POST', url, data: { area, userEmail } }, { hideError: true });
  }

  private async getIndex(): Promise<AreaIndex> {
    const retailers = await this.areas.retailers.get();
    const organizationBranches = await this.areas.organizationBranches.get();
    return (this.index ??= indexAreas(retailers, organizationBranches, this.preferredRetailerId));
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
    const { byName } = await this.getIndex();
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

const isDelivery = (area: Area) => area.deliveryTypeId === DELIVERY_TYPES.DELIVERY;

function areasNamed(text: string, { byName }: AreaIndex): IndexedArea[] {
  const key = text.toLowerCase();
  const entries = key ? [...byName.values()] : [];
  const entry =
    byName.get(key) ??
    entries.find(({ areas }) => areas.some(area => isDelivery(area) && area.name?.toLowerCase() === key)) ??
    entries.find(({ name, areas }) => simplify(name) === simplify(text) && areas.some(isDelivery));
  return entry?.areas.filter(isDelivery) ?? [];
}
