import { Component, ElementRef, Injector, inject, input } from '@angular/core';
import { AnchorUISref, UISref } from '@uirouter/angular';
import type { DeliveryType } from '../../areas/enums';
import { FILTERS } from '../../frame/filters/filters';
import { QvIcon } from '../../frame/icons/icon';
import { focusHeading } from '../../frame/widgets/focus-heading';
import { isDelivery } from '../../orders/slot-text';
import type { OrderSummary } from './order-summary';

/** Confirms that an order was updated. With a `summary`, also shows what the order costs now. */
@Component({
  selector: 'qv-updated-order',
  imports: [AnchorUISref, FILTERS, QvIcon, UISref],
  template: `
    <div class="empty">
      <qv-icon name="qv-icons-v" />
      <h2>{{ 'Your order' | translate }} {{ 'has been updated' | translate }}</h2>
      <p>{{ 'Order ID' | translate: ':' }} {{ orderId() }}</p>
      <p>{{ 'Please check your email for order details' | translate }}.</p>
      <p>{{ 'Thank you' | translate: '!' }}</p>
      <a class="button" uiSref="app.home">{{ 'Back to home screen' | translate }}</a>
    </div>
    @if (summary(); as summary) {
      <section class="card">
        <h3>{{ 'Order Summary' | translate }}</h3>
        <p>
          {{ (isDelivery ? 'Delivery' : 'Pickup') | translate: ':' }} {{ summary.day }}
          <bdi>{{ summary.time }}</bdi>
        </p>
        <dl class="pairs">
          @for (line of summary.columns.flat(); track line.text) {
            @if (line.value || line.withoutValue) {
              <div [class.total]="line.isTotal">
                <dt>{{ line.text | translate | creditCardName }}{{ ':' | translate }}</dt>
                <dd>
                  <bdi>{{ line.value }}</bdi>
                </dd>
              </div>
            }
          }
        </dl>
        <p class="hint">{{ 'An order summary email was sent to your inbox' | translate }}</p>
      </section>
    }
  `,
  styles: `
    .empty qv-icon {
      color: var(--success);
    }

    /* In some languages, the text begins in lower case, because it is also used within sentences. */
    h2::first-letter {
      text-transform: uppercase;
    }

    section {
      display: grid;
      gap: var(--s2);
      width: min(100% - 2 * var(--s3), 520px);
      margin: 0 auto var(--s4);
      padding: var(--s4);
    }

    .total {
      color: var(--theme-ink);
    }
  `,
})
export class UpdatedOrder {
  readonly orderId = input<number>();
  readonly branchDeliveryTypeId = input<DeliveryType>();
  readonly summary = input<OrderSummary>();

  constructor() {
    focusHeading(inject(Injector), inject<ElementRef<HTMLElement>>(ElementRef).nativeElement);
  }

  protected get isDelivery(): boolean {
    return isDelivery({ branchDeliveryTypeId: this.branchDeliveryTypeId() });
  }
}
