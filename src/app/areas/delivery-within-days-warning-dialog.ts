import { Injectable, Injector, inject } from '@angular/core';
import { ChosenArea } from './chosen-area';
import { Cart } from '../cart/cart';
import { PRODUCT_TAG_TYPES } from '../product/enums';
import { Config } from '../frame/config/config';
import { MDesign } from '../frame/dialogs/m-design';
import { QvDeliveryAreasService } from './delivery-areas';

/**
 * Warns the shopper if the chosen area only delivers within some days, without a fixed time, but not all products in
 * the cart are tagged for that.
 */
@Injectable({ providedIn: 'root' })
export class DeliveryWithinDaysWarningDialog {
  private readonly areas = inject(QvDeliveryAreasService);
  private readonly chosen = inject(ChosenArea);
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly injector = inject(Injector);

  async show(): Promise<void> {
    await this.config.waitForInit();
    const { branchAreaId } = this.chosen;
    const { retailer, retailerId } = this.config;
    const tagTypes = this.injector.get(Cart).total.crossProductTagTypes;
    const hasOthers = tagTypes?.none && !tagTypes[PRODUCT_TAG_TYPES.DELIVERY_WITHIN_DAYS];
    if (!branchAreaId || !retailer?.isDeliveryWithinDaysByTag || !hasOthers) return;
    if (!(await this.areas.isAreaDeliveryWithinDaysOnly(branchAreaId, retailerId))) return;
    const load = () => import('./limits/delivery-within-days-warning').then(m => m.DeliveryWithinDaysWarning);
    await this.design.dialog({ load, clickOutsideToClose: false, escapeToClose: false });
  }
}
