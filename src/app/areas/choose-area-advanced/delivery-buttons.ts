import { Component, inject, input } from '@angular/core';
import { Config } from '../../frame/config/config';
import { TranslatePipe } from '../../frame/filters/translate';
import { QvIcon } from '../../frame/icons/icon';
import { ChooseAreaCtrl } from '../choose-area/choose-area-ctrl';
import type { IndexedArea } from '../types';

/** Buttons for scheduled and for express delivery from the branch of a found area. */
@Component({
  selector: 'qv-delivery-buttons',
  imports: [QvIcon, TranslatePipe],
  template: `
    @if (ctrl.scheduledArea(area()); as scheduled) {
      <button
        type="button"
        class="button second"
        [attr.aria-busy]="ctrl.chosen === scheduled"
        (click)="ctrl.chooseArea(scheduled)"
      >
        <qv-icon name="qv-icon-scheduled-delivery" />
        <span>{{ settings?.scheduledDeliveryButtonText || 'default_scheduled_btn_text' | translate }}</span>
      </button>
    }
    @if (ctrl.expressArea(area()); as express) {
      <button
        type="button"
        class="button"
        [attr.aria-busy]="ctrl.chosen === express"
        (click)="ctrl.handleExpressDeliverySelection(express)"
      >
        <qv-icon name="qv-icon-express-delivery" />
        <span>{{ settings?.expressDeliveryButtonText || 'default_express_btn_text' | translate }}</span>
      </button>
    }
  `,
  styles: `
    :host {
      display: flex;
      flex: 1 0 100%;
      flex-wrap: wrap;
      gap: var(--s2);
    }

    .button {
      flex: 1 0 auto;
      max-width: 100%;
    }
  `,
})
export class DeliveryButtons {
  private readonly config = inject(Config);
  protected readonly ctrl = inject(ChooseAreaCtrl);
  readonly area = input.required<IndexedArea>();
  protected readonly settings = this.config.advancedAreaAvailabilitySettings[this.config.language.id];
}
