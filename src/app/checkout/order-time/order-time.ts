import { Component, computed, inject, input } from '@angular/core';
import { DeliveryMode } from '../../areas/delivery-mode';
import { durationText } from '../../areas/delivery-time-picker-option/delivery-time-picker-option';
import { DELIVERY_PROVIDERS, DELIVERY_TIMES_TYPES } from '../../areas/enums';
import type { ShippingOption, SlotDay } from '../../areas/types';
import { Config } from '../../frame/config/config';
import { WrittenPipe } from '../../frame/filters/dates';
import { TranslatePipe } from '../../frame/filters/translate';
import { QvIcon } from '../../frame/icons/icon';
import type { TimesDetails } from '../types';

const { REGULAR, DELIVERY_WITHIN_HOURS, DELIVERY_WITHIN_DAYS, EXPRESS_DELIVERY } = DELIVERY_TIMES_TYPES;

/** Shows when an order will be delivered or ready for pickup. Used before and after it is placed. */
@Component({
  selector: 'order-time',
  imports: [QvIcon, TranslatePipe, WrittenPipe],
  templateUrl: './order-time.html',
  styleUrl: './order-time.scss',
})
export class OrderTime {
  protected readonly config = inject(Config);
  private readonly mode = inject(DeliveryMode);
  readonly times = input<TimesDetails | undefined>({});
  /** The day and hours as text. Shown instead of the slot in `times`, which may be missing or out of date. */
  readonly when = input('');
  readonly isDelivery = input(false);
  readonly isPickAndGo = input(false);

  protected readonly types = { REGULAR, DELIVERY_WITHIN_HOURS, DELIVERY_WITHIN_DAYS };

  protected readonly slot = computed(() => this.times()?.deliveryTime);
  protected readonly day = computed(() => this.times()?.deliveryDay as Partial<SlotDay & ShippingOption> | undefined);

  protected get isExpress(): boolean {
    return this.mode.isOffered && this.slot()?.type === EXPRESS_DELIVERY;
  }

  /** Whether a law limits the wait to two hours from the start of the slot, so that only the start is shown. */
  protected get isTwoHourLaw(): boolean {
    return !!this.config.retailer?.twoHourLaw && this.isDelivery() && this.slot()?.type === REGULAR;
  }

  protected get provider(): string | undefined {
    const { deliveryProviderId, providerName } = this.times()?.branchArea?.area ?? {};
    return deliveryProviderId === DELIVERY_PROVIDERS.MANUAL ? providerName : undefined;
  }

  protected get within(): string {
    return durationText(this.slot()?.timeRange, this.isDelivery());
  }

  protected get icon(): string {
    if (this.isPickAndGo()) return 'qv-cart';
    return this.isDelivery() ? 'qv-icons-delivery' : 'qv-icons-pickup';
  }
}
