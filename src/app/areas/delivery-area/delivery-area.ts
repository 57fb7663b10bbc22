import { Component, inject } from '@angular/core';
import { ChooseAreaDialog } from '../choose-area-dialog';
import { ChosenArea } from '../chosen-area';
import { QvDeliveryAreasService } from '../delivery-areas';
import { MDesign } from '../../frame/dialogs/m-design';
import { TranslatePipe } from '../../frame/filters/translate';
import { QvIcon } from '../../frame/icons/icon';
import { quietly } from '../../frame/quietly';
import { IconButton } from '../../frame/widgets/icon-button';
import { CHOOSE_AREA_EVENT, CHOOSE_AREA_MODE } from '../enums';

/** Whether the shopper has tapped or closed the button. It stays hidden until the app is restarted. */
let isClosed = false;

/**
 * A button to look up the delivery area. It appears if the shopper has no area yet, and the shop will only ask for one
 * when they add a product.
 */
@Component({
  selector: 'delivery-area',
  imports: [IconButton, QvIcon, TranslatePipe],
  template: `
    @if (isShown) {
      <button type="button" class="offer" (click)="openAreasDialog()">
        <qv-icon name="qv-icons-location" />
        {{ 'Choose your delivery area' | translate }}
      </button>
      <button icon="qv-icons-close" label="Close" (click)="closeToast()"></button>
    }
  `,
  styles: `
    :host {
      position: fixed;
      z-index: 5;
      inset-block-end: calc(var(--footer) + var(--s2));
      inset-inline: var(--s3);
      display: flex;
      max-width: 480px;
      margin-inline: auto;
      border-radius: var(--radius);
      background: var(--text);
      color: #fff;
      box-shadow: var(--shadow-3);
    }

    .offer {
      display: flex;
      flex: 1;
      gap: var(--s3);
      align-items: center;
      min-height: 48px;
      padding: var(--s2) var(--s4);
      text-align: start;
    }

    .icon-button {
      align-self: center;
      color: inherit;
    }
  `,
})
export class DeliveryArea {
  private readonly areas = inject(QvDeliveryAreasService);
  private readonly chooseArea = inject(ChooseAreaDialog);
  private readonly chosen = inject(ChosenArea);
  private readonly design = inject(MDesign);

  protected get isShown(): boolean {
    const { chooseAreaEvent, branchAreaId } = this.chosen;
    return !isClosed && chooseAreaEvent === CHOOSE_AREA_EVENT.CART_ACTIVITY && !branchAreaId;
  }

  protected closeToast(): void {
    isClosed = true;
  }

  protected async openAreasDialog(): Promise<void> {
    this.closeToast();
    const load = () => import('../delivery-area-alert/delivery-area-alert').then(m => m.DeliveryAreaAlert);
    // If areas are found by address, shoppers don't know their names, and can't search for them.
    const isByAddress = (await this.areas.getChooseAreaMode()) === CHOOSE_AREA_MODE.TYPE_GOOGLE_ADDRESS;
    await quietly(isByAddress ? this.chooseArea.show({ allowClosing: true }) : this.design.dialog({ load }));
  }
}
