import { Injectable, inject } from '@angular/core';
import { QvDeliveryTimesService } from '../../areas/delivery-times';
import { DeliveryMode } from '../../areas/delivery-mode';
import { DELIVERY_TIMES_TYPES } from '../../areas/enums';
import type { TimeSlot } from '../../areas/types';
import { Config } from '../../frame/config/config';
import { translate } from '../../frame/filters/translate';

const { DELIVERY_WITHIN_HOURS, EXPRESS_DELIVERY } = DELIVERY_TIMES_TYPES;

/** Checks whether the cart may be delivered in an express slot. */
@Injectable({ providedIn: 'root' })
export class ExpressFit {
  private readonly config = inject(Config);
  private readonly mode = inject(DeliveryMode);
  private readonly times = inject(QvDeliveryTimesService);

  /**
   * The type of slots that count as express. If the retailer has no express mode, these are deliveries within hours.
   */
  get expressType(): typeof DELIVERY_WITHIN_HOURS | typeof EXPRESS_DELIVERY {
    return this.mode.isOffered ? EXPRESS_DELIVERY : DELIVERY_WITHIN_HOURS;
  }

  /**
   * Returns why the cart can't be delivered in this express slot. Undefined if it can, or if the slot isn't express.
   */
  findProblem(slot?: TimeSlot | null): string | undefined {
    if (slot?.type !== this.expressType) return undefined;
    const { isExpressDeliveryByTag, expressDeliveryProductsLimit: most } = this.config.retailer!;
    const { isEnabled, isUnderQuantityLimit } = this.times.getExpressTimeProductTagLimits(isExpressDeliveryByTag, most);
    if (!isUnderQuantityLimit) {
      const advice = translate('items. To enable this service, remove items from your cart');
      return `${translate('Express delivery is limited to')} ${most} ${advice}.`;
    }
    const only =
      'This service is available for Express items only. Removing Non Express items from your cart will enable using this option';
    return isEnabled ? undefined : `${translate(only)}.`;
  }
}
