import { Component, input } from '@angular/core';
import { CONTENT_HOST } from '../frame/content-host';
import { TranslatePipe } from '../frame/filters/translate';

/** The message for a day without slots, in a picker of delivery times. */
@Component({
  selector: 'qv-picker-no-delivery-times',
  imports: [TranslatePipe],
  template: `
    <img [src]="picture" alt="" width="32" height="32" />
    <p>{{ 'no_' + kind + '_first_row' | translate }}</p>
    <p>{{ 'no_' + kind + '_second_row' | translate }}</p>
  `,
  styles: `
    :host {
      display: grid;
      gap: var(--s1);
      justify-items: center;
      padding: var(--s5);
      text-align: center;
    }
  `,
})
export class PickerNoDeliveryTimes {
  protected readonly picture = `${CONTENT_HOST}/global/frontend-icons/cancel-icon-gray.png`;
  readonly isDelivery = input.required<boolean>();

  protected get kind(): string {
    return this.isDelivery() ? 'deliveries' : 'pickup';
  }
}
