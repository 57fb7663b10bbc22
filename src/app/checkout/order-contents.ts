import { Component, inject } from '@angular/core';
import { Cart } from '../cart/cart';
import { isCoupon, isProduct } from '../cart/line';
import { isShowOutOfStock } from '../cart/stock';
import type { CartLine } from '../cart/types';
import { FILTERS } from '../frame/filters/filters';
import { Orders } from '../orders/orders';
import { PRODUCT_FILTERS, productName } from '../product/filters';
import { OrderSums } from './summary/order-sums';
import { type Row, taxAndPaymentRows, shownPrice } from './summary/rows';
import { SummaryRows } from './summary/summary-rows';

/** A compact list of what is being ordered, for example beside the steps of the checkout. */
@Component({
  selector: 'order-contents',
  imports: [FILTERS, PRODUCT_FILTERS, SummaryRows],
  template: `
    <h2>
      {{ 'my cart' | translate }}
      <small class="hint">{{ cart.total.lines }} {{ 'items' | translate: cart.total.lines }}</small>
    </h2>
    <ul tabindex="0">
      @for (line of lines; track line.id) {
        <li>
          @if (isProduct(line)) {
            <img alt="" loading="lazy" width="40" height="40" [src]="line.product | productImage: 'small'" errSrc />
          }
          <span>
            <span class="own-direction">{{ line.product | productName: line.isCase }}</span>
            &ngsp;
            @if (isProduct(line)) {
              <small class="hint">× {{ line | cartLineQuantity: line.quantity : line.soldBy }}</small>
            }
            @if (isOut(line)) {
              &ngsp;
              <small class="problem">{{ 'Out of stock' | translate }}</small>
            }
          </span>
          @if (priceOf(line) || !isCoupon(line)) {
            <span class="price">{{ priceOf(line) | currency }}</span>
          }
        </li>
      }
    </ul>
    <dl [summaryRows]="rows"></dl>
  `,
  styles: `
    :host {
      display: flex;
      flex-direction: column;
      min-height: 0;
    }

    h2 {
      display: flex;
      gap: var(--s2);
      align-items: baseline;
      justify-content: space-between;
      font-size: var(--size-m);
    }

    /* The list scrolls by itself, so that the rows below it stay visible. */
    ul {
      min-height: 57px;
      margin-block-start: var(--s2);
      overflow: hidden auto;
      overscroll-behavior: contain;
    }

    li {
      display: flex;
      gap: var(--s3);
      align-items: center;
      min-height: 56px;
      padding-block: var(--s2);
      border-block-start: 1px solid var(--line);
      font-size: var(--size-s);

      > span:not(.price) {
        flex: 1;
        min-width: 0;
      }
    }

    /* If there are no rows below the list, their padding isn't needed. */
    ul:has(+ dl:empty) {
      margin-block-end: calc(-1 * var(--s3));
    }

    .hint {
      white-space: nowrap;
    }

    dl {
      padding-block-start: var(--s3);
      border-block-start: 1px solid var(--line);
      font-size: var(--size-s);
    }
  `,
})
export class OrderContents {
  protected readonly cart = inject(Cart);
  private readonly orders = inject(Orders);
  private readonly sums = inject(OrderSums);
  protected readonly isCoupon = isCoupon;
  protected readonly isOut = isShowOutOfStock;
  protected readonly isProduct = isProduct;
  protected readonly priceOf = shownPrice;

  /** Leaves out lines with neither a price nor a name, such as a fee that the back end has yet to send. */
  protected get lines(): CartLine[] {
    return this.cart.getLines().filter(line => shownPrice(line) || productName(line.product));
  }

  protected get rows(): Row[] {
    const { all } = this.sums;
    // The update of a placed order is paid separately. A payment that was chosen for a new order doesn't apply to it.
    const payment = this.orders.orderInEdit ? undefined : all.payment;
    return taxAndPaymentRows({ ...all, payment }, this.cart.getLines());
  }
}
