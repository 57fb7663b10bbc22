import { Component, inject } from '@angular/core';
import { onDevice } from '../../frame/kept';
import { ChosenArea } from '../chosen-area';
import { DeliveryMode } from '../delivery-mode';
import { productLimit } from '../product-limit';
import { Cart } from '../../cart/cart';
import { Config } from '../../frame/config/config';
import { TranslatePipe } from '../../frame/filters/translate';
import { QvIcon } from '../../frame/icons/icon';
import { IconButton } from '../../frame/widgets/icon-button';

const CLOSED_KEY = 'zentaroDeviceShowPopUpWarning';

/**
 * Warns that the cart has more products than express delivery accepts. After the shopper has closed the warning, it
 * usually doesn't appear on this device again.
 */
@Component({
  selector: 'item-limit-warning',
  imports: [IconButton, QvIcon, TranslatePipe],
  template: `
    @if (shouldShowItemLimitWarning()) {
      <div class="notice warning" role="status">
        <qv-icon name="qv-icons-error-alert-v2" />
        <p>
          {{
            limit.itemLimitExceededWarning?.cartMessage?.[config.language.id] || 'limit_exceed_message_default'
              | translate
          }}
        </p>
        <button icon="qv-icons-close" label="Close" (click)="close()"></button>
      </div>
    }
  `,
  styles: `
    .notice {
      padding-block: 0;
      border-radius: 0;
    }

    p {
      flex: 1;
      padding-block: var(--s2);
    }
  `,
})
export class ItemLimitWarning {
  private readonly cart = inject(Cart);
  private readonly chosen = inject(ChosenArea);
  private readonly delivery = inject(DeliveryMode);
  protected readonly config = inject(Config);
  protected readonly limit = productLimit();
  private isWarningClosed = onDevice.getItem(CLOSED_KEY) === 'true';

  protected shouldShowItemLimitWarning(): boolean {
    const { maxProduct } = this.limit.itemLimitExceededWarning ?? {};
    return (
      this.delivery.isExpress &&
      !!this.limit.isActive &&
      !!maxProduct &&
      this.cart.totalLinesWithoutCoupon() > maxProduct &&
      !this.isWarningClosed
    );
  }

  protected close(): void {
    this.isWarningClosed = true;
    this.chosen.setLocalStorageItem(CLOSED_KEY, true);
  }
}
