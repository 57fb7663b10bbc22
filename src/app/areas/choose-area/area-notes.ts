import { Component, inject, input } from '@angular/core';
import { DELIVERY_PROVIDERS } from '../enums';
import { name } from '../../frame/filters/name';
import { translate } from '../../frame/filters/translate';
import type { IndexedArea } from '../types';
import { ChooseAreaCtrl } from './choose-area-ctrl';

/** Notes that the shopper should read before they choose an area, such as how many products it accepts. */
@Component({
  selector: 'qv-area-notes',
  template: `
    @for (note of notes; track note) {
      <small>{{ note }}</small>
    }
  `,
  styles: `
    :host {
      color: var(--warning);
    }

    small {
      display: block;
    }
  `,
})
export class AreaNotes {
  private readonly ctrl = inject(ChooseAreaCtrl);
  readonly area = input.required<IndexedArea>();

  protected get notes(): string[] {
    const area = this.area();
    const { deliveryItemsLimit, deliveryProviderId, providerName } = area;
    const limit = translate('Limited to {deliveryItemsLimit} products', deliveryItemsLimit);
    const tagged = translate('Limited to products marked with "{tagName}" tag only');
    const tagName = () => name(this.ctrl.deliveryWithinDaysTag?.languages, 'displayName');
    return [
      deliveryProviderId === DELIVERY_PROVIDERS.MANUAL && providerName,
      deliveryItemsLimit && limit.replace('{deliveryItemsLimit}', String(deliveryItemsLimit)),
      this.ctrl.isShowDeliveryWithinDaysWarning(area) && tagged.replace('{tagName}', tagName),
    ].filter(note => typeof note === 'string');
  }
}
