import { Component, inject, input } from '@angular/core';
import { MDesign } from '../../frame/dialogs/m-design';
import { TranslatePipe } from '../../frame/filters/translate';
import { QvIcon } from '../../frame/icons/icon';
import { ORDER_STATUSES } from '../enums';
import { Orders } from '../orders';
import type { Order } from '../types';

/** Shows the status of an order, and explains it after a tap. */
@Component({
  selector: 'order-status',
  imports: [QvIcon, TranslatePipe],
  template: `
    @if (status; as status) {
      <button type="button" [class.problem]="order().statusId === CANCELLED" (click)="openOrderDialog($event)">
        {{ status.title | translate }}
        <qv-icon name="qv-icons-info" />
        <span class="unseen">{{ 'More information' | translate }}</span>
      </button>
    }
  `,
  styles: `
    button {
      display: inline-flex;
      gap: var(--s1);
      align-items: center;
      /* Makes the tap target higher than the line of text. */
      min-height: var(--tap);
      margin-block: calc((24px - var(--tap)) / 2);
      color: var(--theme-ink);
      font-size: var(--size-s);
      font-weight: var(--strong);
    }

    .problem {
      color: var(--error);
    }

    qv-icon {
      font-size: 20px;
    }
  `,
})
export class OrderStatusButton {
  private readonly design = inject(MDesign);
  private readonly orders = inject(Orders);
  protected readonly CANCELLED = ORDER_STATUSES.CANCELLED;
  readonly order = input.required<Order>();

  protected get status() {
    const { statusId } = this.order();
    return statusId && this.orders.orderStatus[statusId];
  }

  protected openOrderDialog(event: Event): void {
    event.stopPropagation();
    const { title, description: content } = this.status || {};
    void this.design.alert({ title, content }, event);
  }
}
