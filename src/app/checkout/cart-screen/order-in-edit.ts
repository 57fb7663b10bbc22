import { Component, input, output } from '@angular/core';
import { DELIVERY_TIMES_TYPES } from '../../areas/enums';
import { weekday, formatMoment } from '../../frame/filters/dates';
import { TranslatePipe } from '../../frame/filters/translate';
import { hoursText, slotText } from '../../orders/slot-text';
import type { NewTimeSlot, Order } from '../../orders/types';

/** Shows at the top of the cart which order is being edited. */
@Component({
  selector: 'qv-order-in-edit',
  imports: [TranslatePipe],
  template: `
    <p>
      <b>{{ 'Order' | translate }} {{ order().id }}</b>
      <small>
        <bdi>{{ deliveryTimeText }}</bdi>
      </small>
    </p>
    <button type="button" class="button text danger" [attr.aria-busy]="isCancelling()" (click)="cancelled.emit()">
      {{ 'Cancel update' | translate }}
    </button>
  `,
  styles: `
    :host {
      display: flex;
      gap: var(--s3);
      align-items: center;
      margin-inline: var(--s3);
      padding: var(--s2) var(--s4);
      border-radius: var(--radius);
      background: var(--warning-soft);
    }

    p {
      display: grid;
      flex: 1;
    }

    small {
      color: var(--text-soft);
      text-wrap: balance;

      &::first-letter {
        text-transform: uppercase;
      }
    }
  `,
})
export class OrderInEdit {
  readonly order = input.required<Order>();
  /** The new slot, if the shopper has chosen one for the order. */
  readonly slot = input<NewTimeSlot | null>();
  /** Whether the edit is being cancelled. */
  readonly isCancelling = input(false);
  readonly cancelled = output();

  /**
   * The weekday and hours of the delivery. For a delivery within some days: the date from which the days count, and how
   * many they are.
   */
  protected get deliveryTimeText(): string {
    const order = { ...this.order(), ...this.slot() };
    const { deliveryTimeTypeId, shippingTimeFrom: from } = order;
    const isWithinDays = deliveryTimeTypeId === DELIVERY_TIMES_TYPES.DELIVERY_WITHIN_DAYS;
    if (!isWithinDays) return `${weekday(from)} \u2066${hoursText(order)}\u2069`;
    return [formatMoment(from, 'date'), slotText(order)].filter(Boolean).join(', ');
  }
}
