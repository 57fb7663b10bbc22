import { Injectable, inject } from '@angular/core';
import { MDesign } from '../frame/dialogs/m-design';
import { AreaFinder } from './area-finder';
import { QvDeliveryAreasService } from './delivery-areas';
import { CHOOSE_AREA_MODE, DeliveryType } from './enums';
import { storedTypedPlace } from './typed-place';

/** Tells the shopper that the cart had more products than their area accepts. */
@Injectable({ providedIn: 'root' })
export class DeliveryItemsLimitDialog {
  private readonly areas = inject(QvDeliveryAreasService);
  private readonly design = inject(MDesign);
  private readonly finder = inject(AreaFinder);

  async show(): Promise<void> {
    const deliveryMethods = await this.loadDeliveryMethods().catch(() => []);
    const load = () => import('./limits/delivery-items-limit').then(m => m.DeliveryItemsLimit);
    await this.design.dialog({ load, inputs: { deliveryMethods }, escapeToClose: false });
  }

  /**
   * Repeats the search by which the shopper found their area, and returns the delivery types of the found areas.
   * Returns an empty list if the shopper typed nothing, or if there is only one area.
   */
  private async loadDeliveryMethods(): Promise<DeliveryType[]> {
    const typed = storedTypedPlace().area;
    if (!typed) return [];
    const mode = await this.areas.getChooseAreaMode(true);
    const areas =
      mode === CHOOSE_AREA_MODE.CHOOSE_RETAILER
        ? await this.finder.getAreas()
        : (await this.finder.filterDeliveryAreas(mode, typed)).areas;
    return areas.length > 1 ? [...new Set(areas.map(({ deliveryTypeId }) => deliveryTypeId))] : [];
  }
}
