import { Component, booleanAttribute, inject, input } from '@angular/core';
import { TranslatePipe } from '../frame/filters/translate';
import { QvIcon } from '../frame/icons/icon';
import type { Product } from '../product/product';
import { Cart } from './cart';
import { type Stocked, isEnableSuggestion } from './stock';

/**
 * Shows "Out of stock" and, if there are replacements, a button that opens them. A tap anywhere on this component
 * counts as a tap on the button.
 */
@Component({
  selector: 'out-of-stock',
  imports: [QvIcon, TranslatePipe],
  template: `
    {{ 'Out of stock' | translate }}
    @if (!isAlone() && hasReplacement) {
      <button type="button" class="link" (click)="cart.showSuggestionsDialog(wanted() ?? product()!, $event)">
        <qv-icon name="qv-icons-replace-arrow-ltr" class="directed" />
        {{ 'replace_2' | translate }}
      </button>
    }
  `,
  styles: `
    :host {
      position: relative;
    }

    button {
      display: inline-flex;
      gap: var(--s1);
      align-items: center;
      vertical-align: middle;
      white-space: nowrap;
      pointer-events: auto;

      &::after {
        content: '';
        position: absolute;
        inset: -10px 0;
      }
    }

    qv-icon {
      font-size: 16px;
    }
  `,
})
export class OutOfStock {
  protected readonly cart = inject(Cart);
  readonly product = input.required<Product | undefined>();
  /**
   * The list item or order line that contains the product. A replacement is added in a similar quantity. But if the
   * product is also in the cart, the quantity there counts.
   */
  readonly wanted = input<Stocked>();
  /** Whether to leave out the button, because the replacements are already visible. */
  readonly isAlone = input(false, { transform: booleanAttribute });

  protected get hasReplacement(): boolean {
    return !!isEnableSuggestion({ product: this.product() });
  }
}
