import { Component, Injector, OnInit, inject, input, runInInjectionContext } from '@angular/core';
import { DataLayer } from '../../../analytics/data-layer';
import { EVENTS } from '../../../analytics/enums';
import { ShopperCoupons } from '../../../loyalty/shopper-coupons';
import { Cart } from '../../../cart/cart';
import { missingForCoupon } from '../../../cart/coupon-needs';
import { CART_LINE_TYPES } from '../../../cart/enums';
import type { SpecialReminder } from '../../../cart/types';
import { Config } from '../../../frame/config/config';
import { OpenDialog } from '../../../frame/dialogs/open-dialog';
import { QvDialog } from '../../../frame/dialogs/qv-dialog/qv-dialog';
import { FILTERS } from '../../../frame/filters/filters';
import { name } from '../../../frame/filters/name';
import { translate } from '../../../frame/filters/translate';
import { QvIcon } from '../../../frame/icons/icon';
import { prepareRemoval } from '../../../frame/widgets/move-up';
import { PagesEnd } from '../../lists/pages-end/pages-end';
import { couponEnd } from '../../../loyalty/single-coupon-content/single-coupon-content';
import { specialAudience, specialName } from '../../../product/special-texts';
import { ProductList } from '../../lists/product-list/product-list';
import type { CouponLike } from '../coupon-details-dialog';
import { SpecialBuckets } from '../special-details/special-buckets';
import { SpecialPages } from '../special-details/special-pages';

/** Name of the dialog for analytics. */
const NAME = 'Coupon Details Dialog';

/**
 * The dialog of a coupon. With `terms`, it shows the coupon's terms. Otherwise, it shows the products of the coupon's
 * special, and the shopper can add the coupon to the cart.
 */
@Component({
  selector: 'qv-coupon-details',
  imports: [FILTERS, PagesEnd, ProductList, QvDialog, QvIcon, SpecialBuckets],
  templateUrl: './coupon-details.html',
  styleUrl: './coupon-details.scss',
})
export class CouponDetailsCtrl implements OnInit {
  private readonly cart = inject(Cart);
  private readonly dataLayer = inject(DataLayer);
  private readonly injector = inject(Injector);
  protected readonly config = inject(Config);
  protected readonly dialog = inject(OpenDialog);
  private readonly shopperCoupons = inject(ShopperCoupons);
  readonly coupon = input.required<CouponLike>();
  readonly terms = input(false);
  /** The coupon. One from the cart has little data, so the rest is taken from the shopper's coupons. */
  protected all!: CouponLike;
  protected pages?: SpecialPages;

  ngOnInit(): void {
    const { special } = this.coupon();
    this.all = { ...this.shopperCoupons.userCouponsById?.[Number(this.coupon().id)], ...this.coupon() };
    if (this.terms() || !special) {
      this.dataLayer.push(EVENTS.SELECT_CONTENT, { data: { category: 'Dialog', action: 'Open', label: NAME } });
      return;
    }
    const options = {
      special: special.id,
      // Only the shopper's list of coupons contains this field. For a coupon from the cart, the reminder has it.
      showProductsFrom: special.showProductsFrom || this.reminder?.showProductsFrom || 'gifts',
      name: NAME,
      currentPurchase: null,
      giftsAsProducts: true,
      onChange: () => void this.pages?.updateFromCart(),
    };
    this.pages = runInInjectionContext(this.injector, () => new SpecialPages(options));
  }

  protected get name(): string {
    const { couponName, localName, names } = this.all;
    const special = this.pages?.special;
    return couponName || name(names, 'long') || localName || (special && specialName(special)) || translate('Coupon');
  }

  protected get audience(): string {
    return this.all.special ? specialAudience(this.all.special) : '';
  }

  protected get endText(): string {
    return couponEnd(this.all);
  }

  protected get redemptionsText(): string {
    const { remainingredemptions: times } = this.all;
    if (!times) return '';
    return times === 1
      ? translate('Can be redeemed once')
      : translate('Can be redeemed {x} times', times).replace('{x}', String(times));
  }

  protected get clipText(): string {
    const { notEnoughPoints, pointrequirement: points } = this.all;
    if (notEnoughPoints) return translate('Not enough points');
    return points ? translate('Clip for X points', points).replace('{X}', String(points)) : translate('Clip');
  }

  private get reminder(): SpecialReminder | undefined {
    return this.cart.specialReminders.onCoupons?.[this.all.special?.id ?? 0];
  }

  /**
   * Whether the coupon is in the cart. Also looks for its line there, because a coupon that was just added has no
   * `reminder` yet.
   */
  protected get isInCart(): boolean {
    const { id } = this.all;
    return !!this.reminder || this.cart.getLines().some(({ type, product }) => type === COUPON && product.id === id);
  }

  /**
   * Says what the shopper still has to buy for the coupon. Empty if the special has several groups of products
   * ("buckets"), because each group shows its own text.
   */
  protected get missingText(): string {
    const { reminder, pages } = this;
    if (!reminder || !pages?.special || pages.special.hasMultipleBuckets) return '';
    return reminder.remaining
      ? missingForCoupon(reminder, 'details') || translate('add_units_coupon_no_remaining')
      : '';
  }

  protected addCouponToCart(): void {
    const { id, names, special } = this.all;
    if (this.isInCart) return;
    // Creates the product that represents the coupon in the cart. The back end adds the rest of its data.
    const own = { [this.config.language.id]: { short: this.name, long: this.name } };
    const product = { id, names: names ?? own, isCoupon: true, special };
    const isCouponPriceZero = String(this.config.retailer?.isCouponPriceZero);
    const line = { product, type: COUPON, metaData: id, isCouponPriceZero };
    prepareRemoval();
    void this.cart.addLine(line, undefined, { source: 'Coupons' });
  }
}

const { COUPON } = CART_LINE_TYPES;
