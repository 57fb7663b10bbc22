import { Component, booleanAttribute, inject, input, output } from '@angular/core';
import { Cart } from '../../../cart/cart';
import { Step } from '../../../cart/line-quantity/line-quantity';
import { isCoupon, isProduct } from '../../../cart/line';
import { ProductProperties } from '../../../cart/product-properties/product-properties';
import type { CartLine } from '../../../cart/types';
import { Config } from '../../../frame/config/config';
import { FILTERS } from '../../../frame/filters/filters';
import { QvIcon } from '../../../frame/icons/icon';
import { quietly } from '../../../frame/quietly';
import type { SoldBy } from '../../../product/product';
import { ProductDialog } from '../../../product/product-dialog';
import { convertQuantity, isSoldEitherWay } from '../../../product/sale-unit';
import { isShowOutOfStock } from '../../../cart/stock';
import { PRODUCT_PARTS } from '../../product-parts';
import { Direction, ListItem, lineInCart } from '../items';

/** A row of a list: a product with its quantity, and with a tick box if the list has them. */
@Component({
  selector: 'list-item',
  imports: [FILTERS, PRODUCT_PARTS, ProductProperties, QvIcon],
  templateUrl: './list-item.html',
  styleUrl: './list-item.scss',
  host: { '[id]': "'shop_list_item_' + (item().productId ?? item().product.id)" },
})
export class ListItemRow {
  private readonly cart = inject(Cart);
  private readonly productDialog = inject(ProductDialog);
  protected readonly config = inject(Config);
  /** The lines of a past order also contain fees and coupons, which aren't products. */
  protected readonly isProduct = isProduct;
  protected readonly isCoupon = isCoupon;
  readonly item = input.required<ListItem>();
  readonly index = input<number>();
  /** Name of the list for analytics. */
  readonly source = input.required<string>();
  readonly hasTick = input(false, { transform: booleanAttribute });
  readonly isTicked = input(false);
  /** Whether a product that is already in the cart can't be added again. */
  readonly isOnce = input(false, { transform: booleanAttribute });
  readonly tick = output();
  /**
   * Emitted when the shopper taps "+" or "-". The parent component changes the quantity, and the cart isn't changed.
   */
  readonly step = output<Direction>();
  /** Emitted when the item's quantity has changed in another way, for example by typing. */
  readonly changed = output();
  readonly propertyChanged = output();

  protected get cartLine(): CartLine | undefined {
    return lineInCart(this.cart, this.item(), this.isOnce());
  }

  protected get canSwitchUnit(): boolean {
    const { isCase, product } = this.item();
    return !isCase && isSoldEitherWay(product);
  }

  protected emitChange(event: Step, direction?: Direction): void {
    event.preventCart();
    if (direction) this.step.emit(direction);
    else this.changed.emit();
  }

  /**
   * `QvUnitWeight` calls these functions before it switches the item to weight or units. They only convert the
   * quantity.
   */
  protected readonly convertToWeight = (): void => this.convertQuantityTo('Weight');
  protected readonly convertToUnits = (): void => this.convertQuantityTo('Unit');

  private convertQuantityTo(soldBy: SoldBy): void {
    const item = this.item();
    item.quantity = convertQuantity(soldBy, item);
  }

  protected get isOutOfStock(): boolean {
    return isShowOutOfStock(this.item());
  }

  protected goToProduct(): void {
    const context = { index: this.index(), source: this.source() };
    quietly(this.productDialog.goToProductDialog(this.item().product, context));
  }
}
