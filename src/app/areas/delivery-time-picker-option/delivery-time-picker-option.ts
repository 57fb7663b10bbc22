import { Component, inject, input } from '@angular/core';
import { Config } from '../../frame/config/config';
import type { Area } from '../../frame/config/types';
import { CurrencyPipe } from '../../frame/filters/currency';
import { WrittenPipe } from '../../frame/filters/dates';
import { TranslatePipe, translate } from '../../frame/filters/translate';
import { QvIcon } from '../../frame/icons/icon';
import { DELIVERY_TIMES_TYPES } from '../enums';
import type { SlotSpecial, TimeSlot } from '../types';

/** What the screen around a picker says of its slots. */
export interface TimeOptionContext {
  isDelivery?: boolean;
  branchArea?: Area & { deliveryAreaPrice?: number };
  isSpecialShown?: (special: SlotSpecial) => boolean;
}

/** One time slot in a picker. */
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

  /** The law lets the order come up to two hours after the start. */
  protected get isTwoHourLaw(): boolean {
    return !!this.config.retailer?.twoHourLaw && !!this.global().isDelivery;
  }

  protected get within(): string {
    return withinHours(this.slot().timeRange, !!this.global().isDelivery);
  }

  /** Nothing when the price isn't known, 0 when there is none. */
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
      .map(({ description = '', descriptions }) => descriptions?.[this.config.language.culture] ?? description);
  }
}

/** How long an express order takes: a duration that is written as a time of day. */
export function withinHours(timeRange: string | undefined, isDelivery: boolean): string {
  if (!timeRange) return '';
  const time = new Date(timeRange);
  const [hours, minutes] = [time.getUTCHours(), time.getUTCMinutes()];
  if (!minutes && hours <= 2) return translate(`${hours} hours${isDelivery ? '' : 'pickup'}`);
  if (!minutes)
    return translate(`{hours} hours ${isDelivery ? 'delivery' : 'pickup'}`, hours).replace('{hours}', `${hours}`);
  if (!hours) return `${minutes} ${translate('minutes')}`;
  return `${time.toISOString().slice(11, 16)} ${translate('hours')}`;
}
