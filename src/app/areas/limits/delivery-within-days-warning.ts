import { Component, inject } from '@angular/core';
import { Cart } from '../../cart/cart';
import { PRODUCT_TAG_TYPES } from '../../product/enums';
import type { ProductTag } from '../../product/product-tag';
import { QvProductTags } from '../../product/product-tags';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { name } from '../../frame/filters/name';
import { TranslatePipe, translate } from '../../frame/filters/translate';
import { QvIcon } from '../../frame/icons/icon';
import { quietly } from '../../frame/quietly';
import { ChooseAreaDialog } from '../choose-area-dialog';

/**
 * Tells the shopper that the area doesn't deliver some products in the cart. Offers to remove them, or to choose
 * another area.
 */
@Component({
  selector: 'qv-delivery-within-days-warning',
  imports: [QvDialog, QvIcon, TranslatePipe],
  template: `
    <qv-dialog [heading]="('Sorry' | translate) + '...'" [close]="null">
      <p class="icons"><qv-icon name="qv-icons-cart-warning" /></p>
      <p>{{ explanation }}</p>
      <p class="hint">{{ 'You either remove the product from the cart or change the delivery area' | translate }}.</p>
      <button type="button" class="button" actions (click)="removeLines()">
        {{ 'remove item from cart' | translate }}
      </button>
      <button type="button" class="button second" actions (click)="chooseArea()">
        {{ 'Or change the delivery area' | translate }}
      </button>
    </qv-dialog>
  `,
  styleUrl: './limits.scss',
})
export class DeliveryWithinDaysWarning {
  private readonly areaDialog = inject(ChooseAreaDialog);
  private readonly cart = inject(Cart);
  private readonly dialog = inject(OpenDialog);
  private deliveryWithinDaysTag?: ProductTag;

  constructor() {
    quietly(
      inject(QvProductTags)
        .getDeliveryWithinDaysTag()
        .then(tag => (this.deliveryWithinDaysTag = tag)),
    );
  }

  protected get explanation(): string {
    const text = translate('To the selected delivery area we only send products marked with "{tagName}" tag');
    return text.replace('{tagName}', () => name(this.deliveryWithinDaysTag?.languages, 'displayName'));
  }

  protected removeLines(): void {
    const isLate = PRODUCT_TAG_TYPES.DELIVERY_WITHIN_DAYS;
    for (const line of this.cart.getLines()) if (!line.productTagTypes?.[isLate]) this.cart.removeLine(line);
    this.dialog.hide();
  }

  protected chooseArea(): void {
    quietly(this.areaDialog.show({ doNotAllowChooseRetailers: true }));
    this.dialog.hide();
  }
}
