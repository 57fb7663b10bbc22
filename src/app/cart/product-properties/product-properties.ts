import { Component, computed, input } from '@angular/core';
import { FILTERS } from '../../frame/filters/filters';
import type { NewLine } from '../types';

/** Lets the shopper choose a property of a list item's product, such as its cut. */
@Component({
  selector: 'product-properties',
  imports: [FILTERS],
  template: `
    @let value = item().productPropertyValueId;
    <label [class.problem]="!value">
      {{ productProperty()?.names | name: 'name' }}{{ ':' | translate }}
      <select #choice [attr.aria-invalid]="!value" (change)="item().productPropertyValueId = Number(choice.value)">
        <option value="" disabled [selected]="!value">{{ 'Select' | translate }}</option>
        @for (each of productProperty()?.values; track each.id) {
          <option [value]="each.id" [selected]="each.id === value">{{ each.names | name: 'name' }}</option>
        }
      </select>
    </label>
  `,
  styles: `
    label {
      display: flex;
      gap: var(--s2);
      align-items: center;
      font-size: var(--size-s);
    }

    select {
      min-height: var(--tap);
    }
  `,
})
export class ProductProperties {
  readonly item = input.required<Pick<NewLine, 'product' | 'productPropertyValueId'>>();
  protected readonly productProperty = computed(() => this.item().product.productProperties?.[0]);
  protected readonly Number = Number;
}
