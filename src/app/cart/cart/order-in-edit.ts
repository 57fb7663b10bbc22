/*
 * Shows the id and slot text of the order being edited, with a button that only emits `cancelled`:
 * nothing here ends the edit, so the parent has to do that when the event arrives.
 */
import { Component, input, output } from '@angular/core';
import { TranslatePipe } from '../../frame/filters/translate';
import { slotText } from '../../orders/slot-text';
import type { Order } from '../../orders/types';

/** The order that the cart edits, in place of the next delivery. */
@Component({
  selector: 'qv-order-in-edit',
  imports: [TranslatePipe],
  template: `
    <p>
      <b>{{ 'Order' | translate }} {{ order().id }}</b>
      <small>{{ slotText(order()) }}</small>
    </p>
    <button type="button" class="button text danger" (click)="cancelled.emit()">
      {{ 'Cancel Update' | translate }}
    </button>
  `,
  styles: `
    :host {
      display: flex;
      gap: var(--s3);
      align-items: center;
      padding: var(--s2) var(--s4);
      background: var(--warning-soft);
    }

    p {
      display: grid;
      flex: 1;
    }

    small {
      color: var(--text-soft);
    }
  `,
})
export class OrderInEdit {
  readonly order = input.required<Order>();
  readonly cancelled = output();
  /**
   * Templates reach only members of their class, so the imported function needs this field to be
   * callable there.
   */
  protected readonly slotText = slotText;
}
