import { Component, inject, input } from '@angular/core';
import { Config } from '../../frame/config/config';
import type { Area } from '../../frame/config/types';
import { CurrencyPipe } from '../../frame/filters/currency';
import { WrittenPipe } from '../../frame/filters/dates';
import { TranslatePipe, translate } from '../../frame/filters/translate';
import { QvIcon } from '../../frame/icons/icon';
import { DELIVERY_TIMES_TYPES } from '../enums';
import type { SlotSpecial, TimeSlot } from '../types';

/** What the texts of a slot depend on, apart from the slot itself. */
export interface TimeOptionContext {
  isDelivery?: boolean;
  branchArea?: Area & { deliveryAreaPrice?: number };
  isSpecialShown?: (special: SlotSpecial) => boolean;
}

/** A slot in a picker of delivery times. */
@Component({
  selector: 'delivery-time-picker-option',
  imports: [CurrencyPipe, QvIcon, TranslatePipe, WrittenPipe],
  templateUrl: './delivery-time-picker-option.html',
  styleUrl: './delivery-time-picker-option.scss',
  host: { '[class.delivery-within]': 'slot().type !== types.REGULAR' },
})
export class DeliveryTimePickerOption {
  private readonly config = inject(Config);
  protected readonly types = DELIVERY_TIMES_TYPES;
  readonly slot = input.required<TimeSlot>();
  readonly global = input<TimeOptionContext>({});
  readonly mobileExpressDelivery = input<{ isActive?: boolean }>({});

  /** Whether to show only when the slot starts. The retailer promises the delivery within two hours after that time. */
  protected get isTwoHourLaw(): boolean {
    return !!this.config.retailer?.twoHourLaw && !!this.global().isDelivery;
  }

  protected get duration(): string {
    return durationText(this.slot().timeRange, !!this.global().isDelivery);
  }

  /** The delivery fee. 0 appears as "Free", and undefined doesn't appear. */
  protected get cost(): number | undefined {
    const { deliveryFeeForEntireDay, deliveryTimePrice } = this.slot();
    const areaPrice = this.global().branchArea?.deliveryAreaPrice;
    return (
      deliveryFeeForEntireDay?.retailerProductPrice ||
      deliveryTimePrice ||
      areaPrice ||
      (deliveryFeeForEntireDay ? undefined : 0)
    );
  }

  protected get specials(): string[] {
    const { isSpecialShown = () => false } = this.global();
    return (this.slot().deliveryProduct?.branch?.specials ?? [])
      .filter(isSpecialShown)
      .map(({ description = '', descriptions }) => descriptions?.[this.config.language.culture] || description);
  }
}

/** Returns a duration as text. `timeRange` contains it as a time of day, such as 02:30 for two and a half hours. */
export function durationText(timeRange: string | undefined, isDelivery: boolean): string {
  if (!timeRange) return '';
  const time = new Date(timeRange);
  const [hours, minutes] = [time.getUTCHours(), time.getUTCMinutes()];
  if (!minutes && hours <= 2) return translate(`${hours} hours${isDelivery ? '' : 'pickup'}`);
  if (!minutes)
    return translate(`{hours} hours ${isDelivery ? 'delivery' : 'pickup'}`, hours).replace('{hours}', `${hours}`);
  if (!hours) return `${minutes} ${translate('minutes')}`;
  return `${time.toISOString().slice(11, 16)} ${translate('hours')}`;
}
