/*
 * Presents one coupon line of the cart by joining the line's product with data that shared
 * services hold. The getters read the cart's reminders and the shopper's coupons anew at each
 * access, so the component keeps no copy that could go stale. Data that is absent gives undefined,
 * false or an empty text instead of an error.
 */
import { Component, inject, input } from '@angular/core';
import { ShopperCoupons } from '../../loyalty/shopper-coupons';
import { CouponDetailsDialog } from '../../catalog/specials/coupon-details-dialog';
import { PermanentFilters } from '../../product/permanent-filters';
import { ProductMainTagPipe } from '../../product/product-tags';
import { filterProductSpecials } from '../../product/running-specials';
import { specialAudience } from '../../product/special-texts';
import { Config } from '../../frame/config/config';
import { FILTERS } from '../../frame/filters/filters';
import { translate } from '../../frame/filters/translate';
import { QvIcon } from '../../frame/icons/icon';
import { IconButton } from '../../frame/widgets/icon-button';
import { Cart } from '../cart';
import { missingForCoupon } from '../coupon-needs';
import type { CartLine, SpecialReminder } from '../types';

/** A coupon in the cart, with what the shopper still has to add to use it. */
@Component({
  selector: 'coupon-cart-line',
  imports: [FILTERS, IconButton, ProductMainTagPipe, QvIcon],
  templateUrl: './coupon-cart-line.html',
  styleUrl: './coupon-cart-line.scss',
  host: { '[id]': "'cart_line_' + line().id", '[class.removed]': 'line().removed' },
})
export class CouponCartLine {
  private readonly details = inject(CouponDetailsDialog);
  protected readonly cart = inject(Cart);
  protected readonly config = inject(Config);
  protected readonly permanentFilters = inject(PermanentFilters);
  private readonly shopperCoupons = inject(ShopperCoupons);
  readonly line = input.required<CartLine>();

  /**
   * Reminders are keyed by the id of the special, not of the line or product. Only the first
   * special of the branch counts, and the check against undefined still lets an id of 0 through.
   */
  protected get reminder(): SpecialReminder | undefined {
    const id = this.line().product.branch?.specials?.[0]?.id;
    return id === undefined ? undefined : this.cart.specialReminders.onCoupons?.[id];
  }

  protected get hasTerms(): boolean {
    return !!this.shopperCoupons.userCouponsById?.[Number(this.line().product.id)]?.description;
  }

  /**
   * `includes` compares strictly, so an id held as a string, such as "9", would not match the
   * number 9 without the conversion.
   */
  protected get hasPoints(): boolean {
    return !!this.shopperCoupons.couponsWithPoints?.includes(Number(this.line().product.id));
  }

  /**
   * Takes the first special that the filter leaves, which may differ from the one `reminder` uses,
   * as that reads the unfiltered list.
   */
  protected get audience(): string {
    const [special] = filterProductSpecials(this.line().product.branch);
    return special ? specialAudience(special) : '';
  }

  /**
   * Returns what the shopper still has to add to use the coupon. If there is no number to show, returns an invitation
   * to add products.
   */
  protected reminderText(reminder: SpecialReminder): string {
    return missingForCoupon(reminder, 'cart') || translate('Add Products');
  }

  /**
   * With `terms` set, does nothing for a coupon without a description. Without it, the dialog is
   * opened in any case.
   */
  protected goToCoupon(terms = false): void {
    if (!terms || this.hasTerms) void this.details.showForProduct(this.line().product, terms);
  }
}
