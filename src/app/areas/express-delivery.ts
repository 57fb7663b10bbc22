import { Injectable, inject } from '@angular/core';
import { ChosenArea } from './chosen-area';
import { isSlotUnderWay } from './current-slot';
import { DeliveryMode } from './delivery-mode';
import { DELIVERY_MODE_TOGGLE, DELIVERY_TIMES_TYPES } from './enums';
import { askAndFit } from './fit-express';
import { mostExpressProducts } from './product-limit';
import type { SlotDay, TimeSlot } from './types';
import { Cart } from '../cart/cart';
import { Config } from '../frame/config/config';
import type { Area } from '../frame/config/types';
import { MDesign } from '../frame/dialogs/m-design';
import { translate } from '../frame/filters/translate';
import { quietly } from '../frame/quietly';

type Day = SlotDay & { disabled?: boolean };

/** Express delivery that is available now. The slot picker lists it before the delivery days. */
export interface ExpressOffer {
  /** Today, with the express slot only. */
  day: SlotDay;
  slot: TimeSlot;
  text: string;
  /** URL of the retailer's own picture for express delivery. */
  picture?: string;
  /** Whether the shopper is in express mode. If so, the slot picker selects express delivery by itself. */
  isWanted: boolean;
  /** Whether the area has only express delivery. If so, the slot picker hides the delivery days. */
  isOnly?: boolean;
  /** Switches to express delivery. Returns false if the cart doesn't fit and the shopper doesn't want to change it. */
  choose: () => Promise<boolean>;
  /** Switches back to scheduled delivery, because the shopper has chosen a delivery day. */
  leave: () => void;
}

/** Returns today's express slot, with its day, if it is available now. */
export function findOpenExpress(days: readonly Day[], now = Date.now()): { day: Day; slot: TimeSlot } | undefined {
  const day = days.findLast(each => each.isToday && !each.disabled);
  const slot = day?.times.findLast(
    slot =>
      !slot.isFull &&
      !slot.disabled &&
      (slot.typeId ?? slot.type) === DELIVERY_TIMES_TYPES.EXPRESS_DELIVERY &&
      isSlotUnderWay(slot, now),
  );
  return slot && { day: day!, slot };
}

/** Offers express delivery as an alternative to the delivery days. */
@Injectable({ providedIn: 'root' })
export class ExpressDelivery {
  private readonly cart = inject(Cart);
  private readonly chosen = inject(ChosenArea);
  private readonly config = inject(Config);
  private readonly delivery = inject(DeliveryMode);
  private readonly mDesign = inject(MDesign);

  /** Returns the offer if express delivery is available now. `days` still contains the express slot after this call. */
  findOffer(days: readonly Day[], area: Area): ExpressOffer | undefined {
    const { isOffered, isExpress, setting } = this.delivery;
    const open = isOffered ? findOpenExpress(days) : undefined;
    if (!open) return undefined;
    const { icon: picture, text } = setting.expressDelivery ?? {};
    return {
      day: { ...open.day, times: [open.slot] },
      slot: open.slot,
      picture,
      text: translate(text?.[this.config.language.id] || 'delivery_mode_2'),
      isWanted: isExpress,
      choose: () => this.switchToExpress(),
      leave: () => {
        // The retailer may have added the area since the app started. Then the app doesn't know it yet, and returns to
        // the area from before express delivery. Otherwise, the next cart would have the fee for express delivery.
        const areas = this.chosen.branch?.areas ?? [];
        const isKnown = areas.some(({ id }) => id === area.id);
        const before = areas.find(({ id }) => id === this.delivery.areaIdBeforeExpress);
        this.delivery.setMode(DELIVERY_MODE_TOGGLE.SCHEDULED_DELIVERY_PICKUP);
        this.chosen.setAreaOfOrder((!isKnown && before) || area);
      },
    };
  }

  /** Switches to express delivery if the cart fits, or if the shopper agrees to change it. Otherwise returns false. */
  async switchToExpress(): Promise<boolean> {
    if (!(await this.askAndFitCart())) return false;
    this.delivery.setModeAndArea(DELIVERY_MODE_TOGGLE.EXPRESS_DELIVERY);
    return true;
  }

  private async askAndFitCart(): Promise<boolean> {
    const isConfirmed = await askAndFit(this.cart, this.mDesign, true);
    if (isConfirmed !== undefined) return isConfirmed;
    if (this.cart.total.lines <= mostExpressProducts()) return true;
    const load = () => import('./limits/limit-exceed-pop-up').then(m => m.LimitExceedWarning);
    const answer = this.mDesign.dialog<unknown, { isChangeExpressDelivery?: boolean }>({ load });
    return !!(await quietly(answer))?.isChangeExpressDelivery;
  }
}
