import { Component, input } from '@angular/core';
import { FILTERS } from '../frame/filters/filters';
import { WrittenPipe } from '../frame/filters/dates';
import type { ShippingOption, SlotDay } from './types';

/** A day or a shipping option in a picker of delivery times. */
@Component({
  selector: 'delivery-day-picker-option',
  imports: [FILTERS, WrittenPipe],
  template: `
    @let each = option();
    @if ('day' in each) {
      {{ 'day' + each.day | translate }}
      <b>{{ each.date | written: 'day' }}</b>
    } @else {
      {{ each.serviceName }}
      <b class="price">{{ each.price | currency }}</b>
    }
  `,
  styles: `
    :host {
      display: grid;
      align-content: center;
      min-height: 56px;
      margin: var(--s1) 2px;
      border: 1px solid var(--line);
      border-radius: var(--radius);
      background: var(--surface);
      font-size: var(--size-xs);
      text-align: center;
    }

    :host-context(.disabled) {
      background: var(--page);
      color: var(--text-soft);
    }

    :host-context(.active) {
      border-color: var(--theme-ink);
      background: var(--theme-soft);
      color: var(--theme-ink);
    }
  `,
})
export class DeliveryDayPickerOption {
  readonly option = input.required<SlotDay | ShippingOption>();
}
