import { Component, computed, input } from '@angular/core';
import { QvIcon } from '../../frame/icons/icon';
import { DELIVERY_TYPES, DeliveryType } from '../enums';

const ICONS: Partial<Record<DeliveryType, string>> = {
  [DELIVERY_TYPES.EXPRESS_DELIVERY]: 'qv-icons-express-delivery-motorcycle',
  [DELIVERY_TYPES.PICKUP]: 'qv-icons-pickup',
};

/** A round icon for a delivery type. */
@Component({
  selector: 'qv-area-type',
  imports: [QvIcon],
  template: '<qv-icon [name]="icon()" />',
  styles: `
    :host {
      display: grid;
      flex: none;
      place-items: center;
      width: var(--tap);
      height: var(--tap);
      border-radius: var(--round);
      background: var(--theme-soft);
      color: var(--theme-ink);
    }

    :host(.large) {
      width: 72px;
      height: 72px;

      qv-icon {
        font-size: 40px;
      }
    }
  `,
})
export class AreaType {
  readonly type = input<DeliveryType>();
  protected readonly icon = computed(() => ICONS[this.type()!] ?? 'qv-icons-delivery');
}
