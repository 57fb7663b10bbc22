import { Component, inject, input } from '@angular/core';
import { Config } from '../../frame/config/config';
import { FILTERS } from '../../frame/filters/filters';
import type { IndexedArea } from '../types';
import { AreaNotes } from './area-notes';
import { AreaType } from './area-type';
import { ChooseAreaCtrl } from './choose-area-ctrl';

/** Shows a single area, instead of a list. */
@Component({
  selector: 'qv-single-area',
  imports: [AreaNotes, AreaType, FILTERS],
  template: `
    @let area = this.area();
    @if (isMultiRetailer && (area.branch.logoUrl || area.retailer.logoUrl); as logo) {
      <img [src]="logo | image" [alt]="'Branch logo' | translate" />
    }
    <qv-area-type class="large" [type]="area.deliveryTypeId" />
    <b>{{ 'delivery_type_' + area.deliveryTypeId | translate }}</b>
    <p>
      @if (ctrl.isBranchNameHidden()) {
        {{ ctrl.searchedText }}
      } @else {
        {{ 'From branch' | translate: ':' }}
        <bdi>{{ ctrl.getBranchLocation(area) }}</bdi>
      }
    </p>
    <qv-area-notes [area]="area" />
  `,
  styles: `
    :host {
      display: flex;
      flex-direction: column;
      gap: var(--s2);
      align-items: center;
      padding-block: var(--s4);
      text-align: center;
    }

    img {
      max-height: 48px;
    }
  `,
})
export class SingleArea {
  protected readonly ctrl = inject(ChooseAreaCtrl);
  protected readonly isMultiRetailer = inject(Config).multiRetailers.is;
  readonly area = input.required<IndexedArea>();
}
