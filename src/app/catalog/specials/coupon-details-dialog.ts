import { Injectable, inject } from '@angular/core';
import type { UserCoupon } from '../../loyalty/types';
import type { Product } from '../../product/product';
import { MDesign } from '../../frame/dialogs/m-design';
import { quietly } from '../../frame/quietly';

/** One of the shopper's coupons, or the product that represents a coupon in the cart. */
export type CouponLike = Omit<Partial<UserCoupon>, 'id'> & { id: Product['id']; names?: Product['names'] };

/** Opens the dialog with a coupon's details. */
@Injectable({ providedIn: 'root' })
export class CouponDetailsDialog {
  private readonly design = inject(MDesign);
  private open = 0;

  /** Whether the dialog is open, or waits until another dialog closes. */
  get isOpen(): boolean {
    return this.open > 0;
  }

  /** Opens the dialog. With `terms`, it shows the coupon's terms, otherwise the products that the coupon is for. */
  async show(coupon: CouponLike, terms = false): Promise<unknown> {
    const load = () => import('./coupon-details/coupon-details').then(m => m.CouponDetailsCtrl);
    this.open++;
    const answer = this.design.dialog({ load, inputs: { coupon, terms } });
    return quietly(answer).finally(() => this.open--);
  }

  /** Opens the dialog for the product that represents a coupon in the cart. */
  showForProduct({ id, names, branch }: Product, terms = false): Promise<unknown> {
    const special = branch?.specials?.find(({ isCoupon }) => isCoupon) ?? branch?.specials?.[0];
    return this.show({ id, names, special }, terms);
  }

  hide(): void {
    this.design.cancel();
  }
}
