import { Component, inject, input } from '@angular/core';
import { OpenDialog } from '../../../frame/dialogs/open-dialog';
import { QvDialog } from '../../../frame/dialogs/qv-dialog/qv-dialog';
import { CurrencyPipe } from '../../../frame/filters/currency';
import { ImagePipe } from '../../../frame/filters/image';
import { TranslatePipe, translate } from '../../../frame/filters/translate';
import { retailerNameReplacement } from '../../../frame/filters/words';
import type { Special } from '../../../product/special';
import { specialName } from '../../../product/special-texts';
import { SingleCouponContent } from '../../../loyalty/single-coupon-content/single-coupon-content';
import type { UserCoupon } from '../../../loyalty/types';
import { QvCartLine } from '../../cart-line/cart-line';
import type { CartLine } from '../../types';

/**
 * The products, specials and coupons that won't be available or valid any more at the delivery time, and the price of
 * the cart without these products.
 */
export interface Unavailable {
  lines: CartLine[];
  specials?: Special[];
  coupons?: UserCoupon[];
  potentialCartTotal?: number;
}

/**
 * Lists what won't be available or valid any more at the delivery time. Returns undefined to continue, or false to
 * stop.
 */
@Component({
  selector: 'qv-irrelevant-sales',
  imports: [CurrencyPipe, ImagePipe, QvCartLine, QvDialog, SingleCouponContent, TranslatePipe],
  templateUrl: './irrelevant-sales.html',
  styleUrl: './irrelevant-sales.scss',
})
export class IrrelevantSalesDialog {
  protected readonly dialog = inject(OpenDialog);
  protected readonly specialName = specialName;
  /** The caller may change this object while the dialog is open. */
  readonly unavailable = input.required<Unavailable>();
  /** Whether to show the new price of the cart, and a button for choosing another time. */
  readonly displayChoosenDateButton = input(false);

  protected readonly stop = () => this.dialog.hide(false);

  protected get heading(): string {
    const { lines, specials = [], coupons = [] } = this.unavailable();
    if (lines.length) return translate('The following products are not available on this chosen time.');
    if (specials.length) return this.specialsTitle;
    return coupons.length ? this.couponsTitle : translate('Price of updated cart (est.)');
  }

  protected get specialsTitle(): string {
    const count = this.unavailable().specials!.length;
    if (count === 1) {
      return retailerNameReplacement(
        translate('The special displayed below, will expire on the date you are supposed to receive your order'),
      );
    }
    const [before, after] = ['The expiration of these', 'specials will not be valid for this chosen time'].map(
      translate,
    );
    return retailerNameReplacement(`${before} ${count} ${after}.`);
  }

  /** Returns the note that this number of products will be charged at the regular price. */
  protected priceNote(count: number): string {
    const note =
      count === 1
        ? 'This product will be charged the regular price, promotion will not be applied'
        : 'These items will be charged at their regular price';
    return translate(note) + '.';
  }

  protected get couponsTitle(): string {
    const { specials = [], coupons = [] } = this.unavailable();
    const count = coupons.length;
    const several = specials.length
      ? 'These {coupon_number} coupons will not be valid for this chosen time'
      : 'The expiration of these {coupon_number} coupons will not be valid for this chosen time';
    const text = translate(
      count === 1 ? 'The coupon displayed below, will not be valid for this chosen time' : several,
      count,
    );
    return retailerNameReplacement(text).replace('{coupon_number}', String(count)) + '.';
  }
}
