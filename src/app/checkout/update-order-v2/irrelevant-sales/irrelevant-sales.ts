import { Component, inject } from '@angular/core';
import { Cart } from '../../../cart/cart';
import { QvCartLine } from '../../../cart/cart-line/cart-line';
import { CART_LINE_TYPES } from '../../../cart/enums';
import { checkIsCalculateCheckoutTime, estimateTotalThen } from '../../../cart/irrelevant-sales';
import { keyByLine } from '../../../cart/line';
import type { CartLine } from '../../../cart/types';
import { outageText } from '../../../frame/api/outage';
import { QvDialog } from '../../../frame/dialogs/qv-dialog/qv-dialog';
import { FILTERS } from '../../../frame/filters/filters';
import { translate } from '../../../frame/filters/translate';
import type { Special } from '../../../product/special';
import { specialName } from '../../../product/special-texts';
import { SingleCouponContent } from '../../../loyalty/single-coupon-content/single-coupon-content';
import { Orders } from '../../../orders/orders';
import { UpdateOrderV2Ctrl } from '../update-order-v2';

/** The step that shows which products and discounts the updated order loses. */
@Component({
  selector: 'edit-irrelevant-sales',
  imports: [FILTERS, QvCartLine, QvDialog, SingleCouponContent],
  templateUrl: './irrelevant-sales.html',
  styleUrl: '../../../cart/dialogs/irrelevant-sales/irrelevant-sales.scss',
})
export class IrrelevantSalesCtrl {
  private readonly cart = inject(Cart);
  protected readonly dialog = inject(UpdateOrderV2Ctrl);
  private readonly orders = inject(Orders);
  private readonly sales = this.dialog.irreSalesData!;
  protected readonly specialName = specialName;
  protected readonly close = () => void this.dialog.close();

  /** The specials and coupons that the order loses with this update. */
  protected readonly dearer = (['special', 'coupon'] as const)
    .map(type => ({ type, items: this.sales.expiredInfo[type] as (Special | CartLine)[] }))
    .filter(({ items }) => items.length);
  protected readonly hasDelivery = !!this.sales.lineTypes[CART_LINE_TYPES.DELIVERY];
  /**
   * Whether to offer another slot. That doesn't help if the only problem is that products are out of stock, or if the
   * time of the checkout decides which promotions are valid.
   */
  protected readonly canChangeSlot =
    !checkIsCalculateCheckoutTime() &&
    (!!(this.dearer.length || this.sales.expiredInfo.sellDates.length) || !this.sales.expiredInfo.outOfStock.length);
  protected problem = '';

  /**
   * The lines that will be removed from the cart. Lines that the shopper has replaced in this dialog are gone already.
   */
  protected get lines(): CartLine[] {
    const { outOfStock, sellDates } = this.sales.expiredInfo;
    return [...new Set([...outOfStock, ...sellDates])].filter(line => this.cart.lines[keyByLine(line)]);
  }

  protected get totalPriceUpdate(): number {
    const { skipDialogSpecial, expiredInfo } = this.sales;
    if (!skipDialogSpecial) return estimateTotalThen(this.cart, expiredInfo.sellDates);
    // Products that are out of stock aren't part of the total anyway.
    const unsold = expiredInfo.sellDates.filter(line => !line.isProductOutOfStock);
    return unsold.reduce((sum, line) => sum - line.finalPriceForView, this.cart.total.finalPriceForView);
  }

  protected get deliveryCost(): number {
    return this.cart.total.deliveryCost.finalPriceForViewPotential;
  }

  protected get changeSlotText(): string {
    const type = this.orders.orderInEdit?.branchDeliveryTypeId ?? 1;
    const kind = translate(`delivery_type_${type}`).toLowerCase();
    return translate('irre_sales_btn_change_slot').replace('{delivery method}', () => kind);
  }

  /** Returns the heading for lines that aren't available, or for specials or coupons that won't be valid. */
  protected headingFor(type: 'line' | 'special' | 'coupon', count: number): string {
    const reason = type === 'line' ? 'oos' : checkIsCalculateCheckoutTime() ? 'checkout' : 'collect';
    const saleType = translate(count === 1 ? type : `${type}s`).toLowerCase();
    return translate(`irre_sales_${reason}_${count === 1 ? 'one' : 'many'}`)
      .replace('{saleType}', () => saleType)
      .replace('{count}', String(count));
  }

  protected isLine(item: Special | CartLine): item is CartLine {
    return 'product' in item;
  }

  protected async onClickUpdate(): Promise<void> {
    const { cart, dialog, lines } = this;
    if (dialog.loading) return;
    this.problem = '';
    dialog.loading = true;
    try {
      // Also waits until the replacements that the shopper has chosen are saved.
      await cart.removeLines(lines, true);
      // If the cart is empty now, the shopper has to add products there before the order can be updated.
      if (cart.total.lines) await dialog.updateOrder();
      else await dialog.close({ shouldKeepEditMode: true });
    } catch {
      this.problem = outageText();
      dialog.loading = false;
    }
  }
}
