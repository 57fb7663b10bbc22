import { Injectable, inject } from '@angular/core';
import { isCurrent } from './current-slot';
import { DeliveryMode } from './delivery-mode';
import { DELIVERY_MODE_TOGGLE, DELIVERY_TIMES_TYPES } from './enums';
import { fitExpress } from './fit-express';
import { productLimit } from './product-limit';
import type { SlotDay, TimeSlot } from './types';
import { Cart } from '../cart/cart';
import { Config } from '../frame/config/config';
import { MDesign } from '../frame/dialogs/m-design';
import { translate } from '../frame/filters/translate';
import type { LeadOption } from '../frame/widgets/vertical-slider-picker/vertical-slider-picker';

type Day = SlotDay & { disabled?: boolean };
type Slot = TimeSlot & { disabled?: boolean };

/** Today's express slot if it is open now. */
export function openExpress(days: readonly Day[], now = Date.now()): { day: Day; slot: Slot } | undefined {
  const day = days.findLast(each => each.isToday && !each.disabled);
  const slot = day?.times.findLast(
    (slot: Slot) =>
      !slot.isFull &&
      !slot.disabled &&
      (slot.typeId ?? slot.type) === DELIVERY_TIMES_TYPES.EXPRESS_DELIVERY &&
      isCurrent(slot, now),
  );
  return slot && { day: day!, slot };
}

/** Express delivery as a choice before the delivery days. */
@Injectable({ providedIn: 'root' })
export class ExpressDelivery {
  private readonly cart = inject(Cart);
  private readonly config = inject(Config);
  private readonly delivery = inject(DeliveryMode);
  private readonly mDesign = inject(MDesign);

  /** The days stay as they are: they are shared with whoever else shows them. */
  find(days: readonly Day[]): LeadOption<Day, Slot> | undefined {
    const { isOffered, isSupported, isExpress, setting } = this.delivery;
    const open = isOffered && isSupported ? openExpress(days) : undefined;
    if (!open) return undefined;
    const { icon: picture, text } = setting.expressDelivery ?? {};
    return {
      option: { ...open.day, times: [open.slot] },
      own: open.slot,
      picture,
      icon: 'qv-icon-express-delivery',
      text: translate(text?.[this.config.language.id] || 'delivery_mode_2'),
      isWanted: isExpress,
      choose: () => this.choose(),
    };
  }

  /** Makes express delivery the shopper's way, unless the cart doesn't fit and is to stay as it is. */
  async choose(): Promise<boolean> {
    if (!(await this.doesCartFit())) return false;
    this.delivery.choose(DELIVERY_MODE_TOGGLE.EXPRESS_DELIVERY);
    return true;
  }

  private async doesCartFit(): Promise<boolean> {
    const isConfirmed = await fitExpress(this.cart, this.mDesign, true);
    if (isConfirmed !== undefined) return isConfirmed;
    const { isActive, itemLimitExceededWarning } = productLimit();
    const most = (isActive && itemLimitExceededWarning?.maxProduct) || Infinity;
    if (this.cart.total.lines <= most) return true;
    const load = () => import('./limits/limit-exceed-pop-up').then(m => m.LimitExceedWarning);
    const answer = this.mDesign.dialog<unknown, { isChangeExpressDelivery?: boolean }>({ load });
    return !!(await answer.catch(() => undefined))?.isChangeExpressDelivery;
  }
}
