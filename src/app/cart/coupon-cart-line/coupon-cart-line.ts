import { Component, inject, input } from '@angular/core';
import { CouponDetailsDialog } from '../../catalog/specials/coupon-details-dialog';
import { COUPON_MEANINGLESS_REMAINING_VALUES } from '../../product/enums';
import { PermanentFilters } from '../../product/permanent-filters';
import { ProductMainTagPipe } from '../../product/product-tags';
import { filterProductSpecials } from '../../product/running-specials';
import { specialAudience } from '../../product/special-texts';
import { Config } from '../../frame/config/config';
import { currency } from '../../frame/filters/currency';
import { FILTERS } from '../../frame/filters/filters';
import { name } from '../../frame/filters/name';
import { translate } from '../../frame/filters/translate';
import { QvIcon } from '../../frame/icons/icon';
import { Root } from '../../frame/root';
import { Cart } from '../cart';
import type { CartLine, SpecialReminder } from '../types';

/** What the shopper must still buy for a coupon is counted in units, money or weight. */
const PURCHASE = { UNITS: 1, AMOUNT: 2, MEASURE: 3 };

/** A coupon in the cart, with what it still asks for. */
@Component({
  selector: 'coupon-cart-line',
  imports: [FILTERS, ProductMainTagPipe, QvIcon],
  templateUrl: './coupon-cart-line.html',
  styleUrl: './coupon-cart-line.scss',
  host: { '[id]': "'cart_line_' + line().id", '[class.removed]': 'line().removed' },
})
export class CouponCartLine {
  private readonly details = inject(CouponDetailsDialog);
  protected readonly cart = inject(Cart);
  protected readonly config = inject(Config);
  protected readonly permanentFilters = inject(PermanentFilters);
  protected readonly root = inject(Root);
  readonly line = input.required<CartLine>();

  protected get reminder(): SpecialReminder | undefined {
    const id = this.line().product.branch?.specials?.[0]?.id;
    return id === undefined ? undefined : this.cart.specialReminders.onCoupons?.[id];
  }

  protected get hasTerms(): boolean {
    return !!this.root.userCouponsById?.[Number(this.line().product.id)]?.description;
  }

  protected get hasPoints(): boolean {
    return !!this.root.couponsWithPoints?.includes(Number(this.line().product.id));
  }

  protected get audience(): string {
    const [special] = filterProductSpecials(this.line().product.branch);
    return special ? specialAudience(special) : '';
  }

  /** "Add 2 more products". */
  protected textOf({ purchaseType, remaining = 0 }: SpecialReminder): string {
    const say = (key: string, amount: number | string = remaining) =>
      translate(key, remaining)
        .replace('{remaining}', String(amount))
        .replace('{unit}', () => name(this.config.defaultWeightUnitNames));
    // Enough is in the cart; more of it may be added.
    if (!remaining) return translate('Add Products');
    if (purchaseType === PURCHASE.AMOUNT) return say('add_currency_cart_coupon', currency(remaining));
    if (purchaseType === PURCHASE.MEASURE) return say('add_measure_cart_coupon');
    if (purchaseType !== PURCHASE.UNITS || COUPON_MEANINGLESS_REMAINING_VALUES.includes(remaining)) {
      return translate('Add Products');
    }
    return say(remaining === 1 ? 'add_unit_cart_coupon' : 'add_units_cart_coupon');
  }

  protected goToCoupon(terms = false): void {
    if (!terms || this.hasTerms) void this.details.showOf(this.line().product, terms);
  }
}
