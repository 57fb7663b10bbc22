import { Component, input } from '@angular/core';
import { TranslatePipe } from '../../../frame/filters/translate';
import type { Order } from '../../types';
import { paymentRows } from './payment-rows';

/** Shows what an order costs and how it is paid, with a button for more details. */
@Component({
  selector: 'order-payment',
  imports: [TranslatePipe],
  template: `
    <h2>{{ 'Payment information' | translate }}</h2>
    <dl class="pairs">
      @for (row of paymentRows(order(), itemsCount(), expandedPaymentInfo); track $index) {
        <div [class.total]="row.isTotal">
          <dt>{{ row.label }}</dt>
          <dd>
            <bdi>{{ row.value }}</bdi>
          </dd>
        </div>
      }
    </dl>
    <button type="button" class="link" [attr.aria-expanded]="expandedPaymentInfo" (click)="togglePaymentInfo()">
      {{ (expandedPaymentInfo ? 'View less' : 'View more') | translate }}
    </button>
  `,
  styles: `
    h2 {
      margin-block-end: var(--s2);
      font-size: var(--size-m);
    }

    dd {
      font-variant-numeric: tabular-nums;
    }

    .link {
      min-height: var(--tap);
      margin-block-end: calc(-1 * var(--s3));
    }
  `,
})
export class OrderPayment {
  readonly order = input.required<Order>();
  readonly itemsCount = input(0);
  protected readonly paymentRows = paymentRows;
  protected expandedPaymentInfo = false;

  protected togglePaymentInfo(): void {
    this.expandedPaymentInfo = !this.expandedPaymentInfo;
  }
}
