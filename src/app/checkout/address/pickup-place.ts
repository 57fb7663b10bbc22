import { Component, inject } from '@angular/core';
import { FormsModule } from '@angular/forms';
import type { BranchArea } from '../types';
import { Config } from '../../frame/config/config';
import { TranslatePipe } from '../../frame/filters/translate';
import { CheckoutProcessCtrl } from '../process/process';

/** Where the order waits for the shopper. */
@Component({
  selector: 'pickup-place',
  imports: [FormsModule, TranslatePipe],
  template: `
    <p>
      <span>{{ 'Branch' | translate }}: {{ config.branch?.name }}</span>
      <button type="button" class="button text" (click)="wizard.delivery.showChooseAreaDialog()">
        {{ 'Switch Branch' | translate }}
      </button>
    </p>
    @if (wizard.delivery.areas.length) {
      <label class="field">
        <span>{{ 'Pickup Address' | translate }} *</span>
        <select id="multi_pickup" name="pickupPlace" [(ngModel)]="branchArea">
          @for (each of wizard.delivery.areas; track each) {
            <option [ngValue]="each">{{ each.area.name }}</option>
          }
        </select>
      </label>
    }
  `,
  styles: `
    p {
      display: flex;
      gap: var(--s2);
      align-items: center;
      justify-content: space-between;
    }
  `,
})
export class PickupPlace {
  protected readonly config = inject(Config);
  protected readonly wizard = inject(CheckoutProcessCtrl);

  constructor() {
    const { delivery, timesDetails } = this.wizard;
    // The wizard has made its areas anew since the shopper chose.
    const before = timesDetails?.branchArea?.area.id;
    const same = delivery.areas.find(({ area }) => area.id === before);
    if (delivery.areas.length) this.branchArea = same ?? delivery.getAreaByConfigAreaId() ?? delivery.areas[0];
  }

  protected get branchArea(): BranchArea | undefined {
    return this.wizard.timesDetails?.branchArea;
  }

  protected set branchArea(branchArea: BranchArea | undefined) {
    (this.wizard.timesDetails ??= {}).branchArea = branchArea;
  }
}
