import { Component, inject } from '@angular/core';
import { outageText } from '../frame/api/outage';
import { TranslatePipe } from '../frame/filters/translate';
import { CartSync } from './sync/cart-sync';

/** Tells the shopper that the cart can't be reached, with a button to retry. For screens that wait for the cart. */
@Component({
  selector: 'cart-unreachable',
  imports: [TranslatePipe],
  template: `
    @if (sync.isStuck) {
      <p class="problem" role="alert">
        {{ whatFailed() | translate }}
        <button type="button" class="link" (click)="sync.tryAgain()">{{ 'Retry' | translate }}</button>
      </p>
    }
  `,
  styles: `
    p {
      display: flex;
      gap: var(--s3);
      align-items: center;
      justify-content: space-between;
    }

    button {
      min-height: 44px;
    }
  `,
})
export class CartUnreachable {
  protected readonly sync = inject(CartSync);
  protected readonly whatFailed = outageText;
}
