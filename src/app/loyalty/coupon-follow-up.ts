import { Injectable, Injector, inject } from '@angular/core';
import { Cart } from '../cart/cart';
import { CART_LINE_TYPES } from '../cart/enums';
import { isPaying } from '../cart/paying';
import { loadWithRetries } from '../frame/later';
import { Destination } from '../frame/routing/destination';
import { OrderEdit } from '../orders/edit/order-edit';

/** Opens the details of coupons that were added to the cart, but need certain products that are still missing. */
@Injectable({ providedIn: 'root' })
export class CouponFollowUp {
  private readonly cart = inject(Cart);
  private readonly destination = inject(Destination);
  private readonly edit = inject(OrderEdit);
  private readonly injector = inject(Injector);

  /** `keys` are the keys of the cart lines that the back end has just accepted. */
  async showIncompleteCoupons(keys: string[]): Promise<void> {
    // At the checkout, the cart sends all lines again, so old coupons would seem to be new. Their details would then
    // cover the button that places the order.
    if (isPaying(this.destination)) return;
    const { lines, specialReminders } = this.cart;
    // When an order is opened for changes, the app sends the order's coupons. The shopper hasn't just chosen those.
    const ordered = this.edit.order?.lines?.map(({ product }) => product?.id);
    const waiting = keys
      .flatMap(key => lines[key] ?? [])
      .filter(({ type, removed, product }) => {
        if (removed || type !== CART_LINE_TYPES.COUPON || ordered?.includes(product.id)) return false;
        const reminder = specialReminders.onCoupons?.[product.branch?.specials?.[0]?.id ?? 0];
        return !!reminder?.showProductsFrom && !reminder.awarded;
      });
    if (!waiting.length) return;
    const { CouponDetailsDialog } = await loadWithRetries(() => import('../catalog/specials/coupon-details-dialog'));
    const details = this.injector.get(CouponDetailsDialog);
    if (details.isOpen) return;
    for (const { product } of waiting) void details.showForProduct(product);
  }
}
