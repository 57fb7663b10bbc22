import { Component, inject, input } from '@angular/core';
import { ChosenArea } from '../chosen-area';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe, translate } from '../../frame/filters/translate';
import { QvIcon } from '../../frame/icons/icon';
import { quietly } from '../../frame/quietly';
import { ChooseAreaDialog } from '../choose-area-dialog';
import { DELIVERY_TYPES, DeliveryType } from '../enums';
import { storedTypedPlace } from '../typed-place';

const ICONS: Partial<Record<DeliveryType, string>> = {
  [DELIVERY_TYPES.EXPRESS_DELIVERY]: 'qv-icons-express-delivery-motorcycle',
  [DELIVERY_TYPES.DELIVERY]: 'qv-icons-delivery',
  [DELIVERY_TYPES.PICKUP]: 'qv-icons-retailer-details',
};

/**
 * Opens when the cart had more products than the shopper's area accepts. Says how many it accepts, and may offer to
 * change the delivery method.
 */
@Component({
  selector: 'qv-delivery-items-limit',
  imports: [QvDialog, QvIcon, TranslatePipe],
  template: `
    @if (changeDeliveryTab) {
      <qv-dialog [heading]="'Change delivery method' | translate" [close]="null">
        <p class="icons">
          @for (method of deliveryMethods(); track method) {
            {{ $first ? '' : '/' }}
            <qv-icon [name]="icons[method] ?? 'qv-icons-delivery'" />
          }
        </p>
        <p>{{ 'Are you sure you want to change the delivery type' | translate: '?' }}</p>
        <p class="hint">
          {{ 'Changes in delivery times may apply' | translate }}
          <br />
          {{ 'Changes in inventory between the stores may apply' | translate }}
        </p>
        <button type="button" class="button" actions (click)="changeDeliveryType()">
          {{ 'Yes, change delivery method' | translate }}
        </button>
        <button type="button" class="button second" actions (click)="dialog.hide()">
          {{ 'No, stay in current delivery' | translate }}
        </button>
      </qv-dialog>
    } @else {
      <qv-dialog [heading]="'Products limit' | translate" [close]="null">
        <p class="icons"><qv-icon name="qv-icons-cart-warning" /></p>
        <p>{{ limitText }}</p>
        <p class="hint">{{ 'If you wish to add another product, remove one from the cart first' | translate }}.</p>
        <button type="button" class="button" actions (click)="dialog.hide()">{{ 'Continue' | translate }}</button>
        @if (deliveryMethods().length) {
          <button type="button" class="button text" actions (click)="changeDeliveryTab = true">
            {{ 'Or change the delivery method' | translate }}
          </button>
        }
      </qv-dialog>
    }
  `,
  styleUrl: './limits.scss',
})
export class DeliveryItemsLimit {
  private readonly chooseArea = inject(ChooseAreaDialog);
  private readonly chosen = inject(ChosenArea);
  protected readonly dialog = inject(OpenDialog);
  protected readonly icons = ICONS;
  protected changeDeliveryTab = false;
  /** The delivery types that the shopper can choose from. If this is empty, the dialog doesn't offer a change. */
  readonly deliveryMethods = input<DeliveryType[]>([]);

  protected get limitText(): string {
    const limit = this.chosen.getBranchArea()?.deliveryItemsLimit;
    return translate('This delivery has a limit of {deliveryItemsLimit} products', limit).replace(
      '{deliveryItemsLimit}',
      String(limit),
    );
  }

  protected changeDeliveryType(): void {
    this.dialog.hide();
    const areaName = storedTypedPlace().area;
    quietly(this.chooseArea.show({ allowClosing: true, areaName }));
  }
}
