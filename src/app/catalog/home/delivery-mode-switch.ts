import { Component, inject } from '@angular/core';
import { AreaChoice } from '../../areas/choose-area/area-choice';
import { ChooseAreaDialog } from '../../areas/choose-area-dialog';
import { ChosenArea, isStoredAreaChosen } from '../../areas/chosen-area';
import { ShopperArea } from '../../areas/shopper-area';
import { DeliveryMode } from '../../areas/delivery-mode';
import { DELIVERY_MODE_TOGGLE, DeliveryModeToggle } from '../../areas/enums';
import { askAndFit } from '../../areas/fit-express';
import { Cart } from '../../cart/cart';
import { waitUntilSyncedOrLate } from '../../cart/sync/settled';
import { Loading } from '../../frame/api/loading';
import { outageText } from '../../frame/api/outage';
import { Config } from '../../frame/config/config';
import type { ByLanguage } from '../../frame/config/settings';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { TranslatePipe } from '../../frame/filters/translate';
import { TrustHtmlPipe } from '../../frame/filters/trust-html';
import { tryParseJson } from '../../frame/json';
import { quietly } from '../../frame/quietly';
import { OrderEdit } from '../../orders/edit/order-edit';

const { SCHEDULED_DELIVERY_PICKUP: SCHEDULED, EXPRESS_DELIVERY: EXPRESS } = DELIVERY_MODE_TOGGLE;

/** The switch between scheduled and express delivery. In express mode, the shop shows only express products. */
@Component({
  selector: 'delivery-mode-switch',
  imports: [TranslatePipe, TrustHtmlPipe],
  template: `
    @if (delivery.isSupported !== false) {
      @let language = config.language.id;
      <div class="segments large" role="group">
        <button
          type="button"
          [attr.aria-pressed]="!delivery.isExpress"
          [innerHTML]="
            setting.scheduledDelivery?.text?.[language] || ('scheduled_pickup_delivery' | translate) | trustHtml
          "
          (click)="changeDeliveryMode(scheduled)"
        ></button>
        <button type="button" [attr.aria-pressed]="delivery.isExpress" (click)="changeDeliveryMode(express)">
          {{ setting.expressDelivery?.text?.[language] || 'express_delivery_default' | translate }}
        </button>
      </div>
      @if (delivery.isExpress && message.isActive && message.message?.[language]; as text) {
        <p class="hint">{{ text }}</p>
      }
    }
  `,
  styles: `
    .segments.large {
      margin-inline: var(--s3);
      font-size: var(--size-s);

      > button {
        flex: 1;
        min-height: 36px;
      }
    }

    .hint {
      padding: 0 var(--s4) var(--s1);
    }
  `,
})
export class DeliveryModeSwitch {
  private readonly areaChoice = inject(AreaChoice);
  private readonly cart = inject(Cart);
  private readonly chosen = inject(ChosenArea);
  private readonly chooseArea = inject(ChooseAreaDialog);
  private readonly edit = inject(OrderEdit);
  private readonly events = inject(Events);
  private readonly loading = inject(Loading);
  private readonly mDesign = inject(MDesign);
  protected readonly config = inject(Config);
  protected readonly delivery = inject(DeliveryMode);
  private readonly shopperArea = inject(ShopperArea);

  protected readonly scheduled = SCHEDULED;
  protected readonly express = EXPRESS;
  protected readonly setting = this.delivery.setting;
  protected readonly message = tryParseJson<{ isActive?: boolean; message?: ByLanguage }>(
    this.config.retailer?.settings.deliveryExpressMessageUnderToggle,
    {},
  );

  /**
   * Whether a dialog is asking to remove products that express delivery doesn't accept. Until it closes, taps are
   * ignored.
   */
  private isAsking = false;
  /** The mode that the shopper has tapped while the cart was still loading. */
  private pressed?: DeliveryModeToggle;

  constructor() {
    this.delivery.applyInitialMode();
  }

  protected async changeDeliveryMode(mode: DeliveryModeToggle): Promise<void> {
    if (!isStoredAreaChosen()) return void quietly(this.chooseArea.show({ doNotAllowChooseRetailers: true }));
    const { underWay } = this.areaChoice;
    this.pressed = mode;
    // Waits for the cart, because it may contain products that express delivery doesn't accept.
    if (!this.cart.isRead) await waitUntilSyncedOrLate(this.cart, this.events).finally(this.loading.showLoading(null));
    // Stops if the shopper has tapped the other mode or chosen an area meanwhile. Only the last choice counts.
    if (this.pressed !== mode || this.areaChoice.underWay !== underWay) return;
    this.pressed = undefined;
    if (this.isAsking || mode === (this.delivery.mode ?? SCHEDULED)) return;
    if (!this.cart.isRead) return void this.mDesign.alert(outageText());
    // While an order is being edited, its delivery can't be changed here. `show` only opens an alert that says so.
    if (this.edit.isOn) return void quietly(this.chooseArea.show());
    this.isAsking = true;
    const isRefused = mode === EXPRESS && (await askAndFit(this.cart, this.mDesign)) === false;
    this.isAsking = false;
    // The shopper wants to keep the products, so the mode stays scheduled, which includes pickup. Doesn't call
    // `setModeAndArea`, because that might move a shopper who has chosen pickup to an area for delivery.
    if (isRefused) return this.delivery.setMode(SCHEDULED);
    this.delivery.setModeAndArea(mode);
    // Right after the start of the app, the search for the area may still be in progress. Waits for its end.
    if (this.delivery.isAreaDue) await this.events.next('user.fetchArea.finish');
    const area = !this.chosen.isVisiting && this.chosen.getBranchArea();
    if (area) await this.shopperArea.switchArea(area);
  }
}
