import { Component, DoCheck, inject } from '@angular/core';
import { ChooseAreaDialog } from '../../areas/choose-area-dialog';
import { DELIVERY_MODE_TOGGLE, DeliveryModeToggle } from '../../areas/enums';
import { fitExpress } from '../../areas/fit-express';
import { Cart } from '../../cart/cart';
import { deliveryMode } from '../../cart/heavy-limits';
import { Config } from '../../frame/config/config';
import type { ByLanguage } from '../../frame/config/settings';
import type { Area } from '../../frame/config/types';
import { MDesign } from '../../frame/dialogs/m-design';
import { TranslatePipe } from '../../frame/filters/translate';
import { TrustHtmlPipe } from '../../frame/filters/trust-html';
import { tryParseJson } from '../../frame/json';
import { PRODUCT_TAG_ID } from '../../product/enums';
import { PermanentFilters } from '../filters/permanent-filters';

const { SCHEDULED_DELIVERY_PICKUP: SCHEDULED, EXPRESS_DELIVERY: EXPRESS } = DELIVERY_MODE_TOGGLE;

interface ModeSetting {
  deliveryModeToggle?: DeliveryModeToggle;
  scheduledDelivery?: { text?: ByLanguage };
  expressDelivery?: { text?: ByLanguage };
}

/**
 * The switch between scheduled and express delivery, for which the shop shows other products. The mode lies in the
 * device's storage, where other screens change it as well.
 */
@Component({
  selector: 'delivery-mode',
  imports: [TranslatePipe, TrustHtmlPipe],
  template: `
    @if (isSupported) {
      @let language = config.language.id;
      <div class="segments" role="group">
        <button
          type="button"
          [attr.aria-pressed]="mode === scheduled"
          [innerHTML]="
            setting.scheduledDelivery?.text?.[language] || ('scheduled_pickup_delivery' | translate) | trustHtml
          "
          (click)="choose(scheduled)"
        ></button>
        <button type="button" [attr.aria-pressed]="mode === express" (click)="choose(express)">
          {{ setting.expressDelivery?.text?.[language] || 'express_delivery_default' | translate }}
        </button>
      </div>
      @if (mode === express && message.isActive && message.message?.[language]; as text) {
        <p class="hint">{{ text }}</p>
      }
    }
  `,
  styles: `
    .segments {
      display: flex;
      margin: var(--s2) var(--s3);
      padding: var(--s1);
      border-radius: var(--radius);
      font-size: var(--size-s);

      > button {
        min-height: var(--tap);
        white-space: normal;
      }
    }

    .hint {
      padding: 0 var(--s4) var(--s1);
    }
  `,
})
export class DeliveryMode implements DoCheck {
  private readonly cart = inject(Cart);
  private readonly chooseArea = inject(ChooseAreaDialog);
  private readonly filters = inject(PermanentFilters);
  private readonly mDesign = inject(MDesign);
  protected readonly config = inject(Config);

  protected readonly scheduled = SCHEDULED;
  protected readonly express = EXPRESS;
  protected readonly setting = this.read<ModeSetting>('mobileExpressDelivery');
  protected readonly message = this.read<{ isActive?: boolean; message?: ByLanguage }>(
    'deliveryExpressMessageUnderToggle',
  );
  protected mode = deliveryMode() ?? SCHEDULED;
  protected isSupported = isSupported();
  /** The mode when last looked at; nothing is stored while the address names the branch. */
  private stored = deliveryMode();
  private scheduledArea = this.config.branch?.foundScheduledDeliveryOrPickupArea;
  private expressArea = this.config.branch?.foundExpressDeliveryArea;

  constructor() {
    const isWanted =
      this.filters.hasProductTagFilter(PRODUCT_TAG_ID.EXPRESS_DELIVERY) ||
      (deliveryMode() ?? this.setting.deliveryModeToggle) === EXPRESS;
    if (!this.isSupported) return;
    if (isWanted) this.filterProductExpress(EXPRESS);
    else this.mode = SCHEDULED;
  }

  /** Follows what other screens store, and the areas that they find. */
  ngDoCheck(): void {
    if (deliveryMode() !== this.stored) {
      this.stored = deliveryMode();
      this.mode = this.stored ?? SCHEDULED;
      if (this.mode === SCHEDULED) this.filterProductExpress(SCHEDULED);
    }
    if (isSupported() !== this.isSupported) {
      this.isSupported = isSupported();
      this.filterProductExpress(this.isSupported ? this.mode : SCHEDULED);
    }
    this.followAreas();
  }

  protected async choose(mode: DeliveryModeToggle): Promise<void> {
    if (!isAreaChosen()) return void this.chooseArea.show(false, true)?.catch(() => undefined);
    if (mode === this.mode) return;
    const taken = mode === EXPRESS && (await fitExpress(this.cart, this.mDesign)) === false ? SCHEDULED : mode;
    this.filterProductExpress(taken);
    const { foundExpressDeliveryArea, foundScheduledDeliveryOrPickupArea } = this.config.branch ?? {};
    this.setArea(taken === EXPRESS ? foundExpressDeliveryArea : foundScheduledDeliveryOrPickupArea);
  }

  /** The mode's products are all that the shop shows: other filters of the whole shop go. */
  private filterProductExpress(mode: DeliveryModeToggle): void {
    const tags = mode === EXPRESS && this.isSupported ? [PRODUCT_TAG_ID.EXPRESS_DELIVERY] : [];
    this.filters.addProductTagsFilters(tags, true).catch(() => undefined);
    this.config.setLocalStorageItem('zentaroModeToggle', mode);
    this.stored = deliveryMode();
    this.mode = mode;
  }

  private followAreas(): void {
    const { foundScheduledDeliveryOrPickupArea: scheduled, foundExpressDeliveryArea: express } =
      this.config.branch ?? {};
    const isNew = { scheduled: scheduled !== this.scheduledArea, express: express !== this.expressArea };
    this.scheduledArea = scheduled;
    this.expressArea = express;
    if (!isAreaChosen()) return;
    const isStored = scheduled?.id === Number(localStorage.getItem('zentaroBranchAreaId'));
    if (isNew.scheduled && isStored && this.mode === SCHEDULED) this.setArea(scheduled);
    if (isNew.express && this.mode === EXPRESS) this.setArea(express);
  }

  private setArea(area?: Area | null): void {
    if (area) this.config.setBranchArea(area.id, area.name, true);
  }

  private read<T extends object>(name: 'mobileExpressDelivery' | 'deliveryExpressMessageUnderToggle'): Partial<T> {
    return tryParseJson<Partial<T> | null>(this.config.retailer?.settings[name], null) ?? {};
  }
}

const isAreaChosen = () => localStorage.getItem('zentaroIsAreaChosen') === 'true';
/** Until an area says otherwise. */
const isSupported = () => localStorage.getItem('zentaroAreaSupportedExpressDelivery') !== 'false';
