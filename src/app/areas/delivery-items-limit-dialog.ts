import { Injectable, inject } from '@angular/core';
import { MDesign } from '../frame/dialogs/m-design';
import { QvDeliveryAreasService } from './delivery-areas';
import { CHOOSE_AREA_MODE, DeliveryType } from './enums';
import { typedPlace } from './typed-place';

/** Says that the chosen area takes no more products. */
@Injectable({ providedIn: 'root' })
export class DeliveryItemsLimitDialog {
  private readonly areas = inject(QvDeliveryAreasService);
  private readonly design = inject(MDesign);

  async show(): Promise<void> {
    const deliveryMethods = await this.otherMethods().catch(() => []);
    const load = () => import('./limits/delivery-items-limit').then(m => m.DeliveryItemsLimit);
    await this.design.dialog({ load, inputs: { deliveryMethods }, escapeToClose: false });
  }

  /** How the areas deliver that match what the shopper typed, when there are several. */
  private async otherMethods(): Promise<DeliveryType[]> {
    const typed = typedPlace().area;
    if (!typed) return [];
    const mode = await this.areas.getChooseAreaMode(true);
    const areas =
      mode === CHOOSE_AREA_MODE.CHOOSE_RETAILER
        ? await this.areas.getAreas()
        : (await this.areas.filterDeliveryAreas(mode, typed)).areas;
    return areas.length > 1 ? [...new Set(areas.map(({ deliveryTypeId }) => deliveryTypeId))] : [];
  }
}
