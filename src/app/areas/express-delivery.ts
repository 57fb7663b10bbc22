import { Injectable, inject } from '@angular/core';
import { ChosenArea } from './chosen-area';
import { isCurrent } from './current-slot';
import { DeliveryMode } from './delivery-mode';
import { DELIVERY_MODE_TOGGLE, DELIVERY_TIMES_TYPES } from './enums';
import { fitExpress } from './fit-express';
import { productLimit } from './product-limit';
import type { SlotDay, TimeSlot } from './types';
import { Cart } from '../cart/cart';
import { Config } from '../frame/config/config';
import type { Area } from '../frame/config/types';
import { MDesign } from '../frame/dialogs/m-design';
import { translate } from '../frame/filters/translate';
import { quietly } from '../frame/quietly';

type Day = SlotDay & { disabled?: boolean };

/** An express delivery that can be had now, as it is offered before the delivery days. */
export interface ExpressOffer {
  /** Today, with nothing but that slot. */
  day: SlotDay;
  slot: TimeSlot;
  text: string;
  /** The address of the retailer's own picture for it. */
  picture?: string;
  /** The shopper has chosen express delivery before. */
  isWanted: boolean;
  /** The other days have nothing to choose, and don't show. */
  isOnly?: boolean;
  /** Answers whether the cart fits. */
  choose: () => Promise<boolean>;
  /** The shopper takes one of the days after all. */
  leave: () => void;
}

/** Today's express slot if it is open now. */
export function openExpress(days: readonly Day[], now = Date.now()): { day: Day; slot: TimeSlot } | undefined {
  const day = days.findLast(each => each.isToday && !each.disabled);
  const slot = day?.times.findLast(
    slot =>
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
  private readonly chosen = inject(ChosenArea);
  private readonly config = inject(Config);
  private readonly delivery = inject(DeliveryMode);
  private readonly mDesign = inject(MDesign);

  /** The days, which are the area's, stay as they are: they are shared with whoever else shows them. */
  find(days: readonly Day[], area: Area): ExpressOffer | undefined {
    const { isOffered, isExpress, setting } = this.delivery;
    const open = isOffered ? openExpress(days) : undefined;
    if (!open) return undefined;
    const { icon: picture, text } = setting.expressDelivery ?? {};
    return {
      day: { ...open.day, times: [open.slot] },
      slot: open.slot,
      picture,
      text: translate(text?.[this.config.language.id] || 'delivery_mode_2'),
      isWanted: isExpress,
      choose: () => this.choose(),
      leave: () => {
        this.delivery.follow(DELIVERY_MODE_TOGGLE.SCHEDULED_DELIVERY_PICKUP);
        this.chosen.setBranchArea(area.id, area.name, true);
      },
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
    return !!(await quietly(answer))?.isChangeExpressDelivery;
  }
}
