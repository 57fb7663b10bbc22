import { NgTemplateOutlet } from '@angular/common';
import { Component, TemplateRef, contentChild, inject, input } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { image } from '../../frame/filters/image';
import { TranslatePipe } from '../../frame/filters/translate';
import { Config } from '../../frame/config/config';
import { QvIcon } from '../../frame/icons/icon';
import { NearRows } from '../../frame/widgets/near-rows';
import { getAreaAddressText } from '../area-text';
import { DELIVERY_TYPES } from '../enums';
import type { IndexedArea } from '../types';
import { AreaNotes } from './area-notes';
import { AreaType } from './area-type';
import { ChooseAreaCtrl } from './choose-area-ctrl';

/**
 * The list of found areas, with a field that filters them. If the content has an `<ng-template>`, it replaces the
 * "Choose" button of each area.
 */
@Component({
  selector: 'qv-area-list',
  imports: [AreaNotes, AreaType, FormsModule, NearRows, NgTemplateOutlet, QvIcon, TranslatePipe],
  templateUrl: './area-list.html',
  styleUrl: './area-list.scss',
})
export class AreaList {
  private readonly config = inject(Config);
  protected readonly ctrl = inject(ChooseAreaCtrl);
  /** The filter field is visible if there are more areas than this. */
  readonly filterAbove = input(3);
  /** URL of the retailer's own picture of a store. */
  readonly storeIcon = input<string>();
  protected readonly actions = contentChild<TemplateRef<{ $implicit: IndexedArea }>>(TemplateRef);

  protected logo({ branch, retailer }: IndexedArea): string | undefined {
    const address = this.config.multiRetailers.is && (branch.logoUrl || retailer.logoUrl);
    return address ? image(address) : undefined;
  }

  protected placeName(area: IndexedArea): string | undefined {
    return area.deliveryTypeId === DELIVERY_TYPES.PICKUP ? getAreaAddressText(area, false) : area.name;
  }
}
