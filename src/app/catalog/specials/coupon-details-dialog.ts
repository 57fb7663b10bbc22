import { Injectable, inject } from '@angular/core';
import type { Product } from '../../product/product';
import { MDesign } from '../../frame/dialogs/m-design';
import type { Special } from '../../product/special';

/** A coupon of the shopper's, or its product in the cart. */
export interface CouponLike {
  id: Product['id'];
  terms?: string;
  special?: Pick<Special, 'id' | 'showProductsFrom'>;
}

/** Opens a coupon's details. */
@Injectable({ providedIn: 'root' })
export class CouponDetailsDialog {
  private readonly design = inject(MDesign);

  /** With `terms` it shows the coupon's terms, else the products that it is for. */
  show(coupon: CouponLike, terms = false): Promise<unknown> {
    const load = () => import('./coupon-details/coupon-details').then(m => m.CouponDetailsCtrl);
    return this.design.dialog({ load, inputs: { coupon, terms } }).catch(() => undefined);
  }

  hide(): void {
    this.design.cancel();
  }
}
