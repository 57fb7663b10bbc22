import { Component, inject, input } from '@angular/core';
import { Config } from '../../../frame/config/config';
import { currency } from '../../../frame/filters/currency';
import { translate } from '../../../frame/filters/translate';
import { name } from '../../../frame/filters/name';
import { QvIcon } from '../../../frame/icons/icon';
import { ProductList } from '../../lists/product-list/product-list';
import { PURCHASE_TYPES } from '../../../product/enums';
import type { SpecialPurchase } from '../../../product/special';
import type { SpecialPages } from './special-pages';

/**
 * The buckets of a special. A bucket is a group of products, of which the shopper has to buy a certain quantity or
 * amount. Only one bucket is open at a time.
 */
@Component({
  selector: 'qv-special-buckets',
  imports: [ProductList, QvIcon],
  template: `
    @for (bucket of pages().special?.levels?.[0]?.purchases; track $index) {
      @let isOpen = $index === pages().currentPurchase;
      <section>
        <button type="button" [attr.aria-expanded]="isOpen" (click)="pages().togglePurchase($index)">
          {{ titleOf(bucket) }}
          @if (bucket.quantity && !bucket.remainder) {
            <qv-icon name="qv-icons-v" />
          }
          <qv-icon name="qv-icons-arrow-down" [class.open]="isOpen" />
        </button>
        @if (isOpen) {
          @if (bucket.remainder) {
            <p class="notice warning">{{ missingText(bucket) }}</p>
          }
          <product-list [products]="bucket.esProducts ?? []" [isSpecialsDialog]="true" [source]="source()" />
        }
      </section>
    }
  `,
  styles: `
    section {
      border-block-start: 1px solid var(--line);
    }

    button {
      display: flex;
      gap: var(--s2);
      align-items: center;
      width: 100%;
      min-height: 52px;
      font-weight: var(--strong);
    }

    qv-icon:last-child {
      margin-inline-start: auto;
      transition: rotate var(--motion);

      &.open {
        rotate: 180deg;
      }
    }

    .notice {
      margin-block-end: var(--s3);
    }
  `,
})
export class SpecialBuckets {
  private readonly config = inject(Config);
  readonly pages = input.required<SpecialPages>();
  /** Name of the list for analytics. */
  readonly source = input('Specials');

  /** Returns the title of a bucket, such as "Buy 3 products". */
  protected titleOf({ type, total = 0 }: SpecialPurchase): string {
    const { AMOUNT, MEASURE } = PURCHASE_TYPES;
    const units = total === 1 ? 'buy_unit_total' : 'buy_units_total';
    return translate(type === AMOUNT ? 'buy_currency_total' : type === MEASURE ? 'buy_measure_total' : units, total)
      .replace('{total}', type === AMOUNT ? currency(total) : String(total))
      .replace('{unit}', () => name(this.config.defaultWeightUnitNames));
  }

  protected missingText({ type, remainder = 0 }: SpecialPurchase): string {
    const { AMOUNT, MEASURE } = PURCHASE_TYPES;
    const unit = type === MEASURE ? ` ${name(this.config.defaultWeightUnitNames)}` : '';
    const missing = type === AMOUNT ? currency(remainder) : remainder + unit;
    return translate('add_units_special_purchase').replace('{remaining}', missing);
  }
}
