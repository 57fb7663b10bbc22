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
import { amountAs, isSoldEitherWay } from '../../../product/sale-unit';
import { isShowOutOfStock } from '../../../cart/stock';
import { PRODUCT_PARTS } from '../../product-parts';
import { Direction, ListItem, lineInCart } from '../items';

/** A row of a list: a product with the quantity that is wanted, to be ticked where the list has that. */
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
  /** Of a past order's lines, a fee isn't. */
  protected readonly isProduct = isProduct;
  protected readonly isCoupon = isCoupon;
  readonly item = input.required<ListItem>();
  readonly index = input<number>();
  /** How analytics calls the list. */
  readonly source = input.required<string>();
  readonly hasTick = input(false, { transform: booleanAttribute });
  readonly isTicked = input(false);
  /** What is in the cart already isn't wanted again. */
  readonly isOnce = input(false, { transform: booleanAttribute });
  readonly tick = output();
  /** A tap on "+" or "-", which leaves the cart alone as all that is changed here. */
  readonly step = output<Direction>();
  /** The item has another quantity. */
  readonly changed = output();
  readonly propertyChanged = output();

  protected get held(): CartLine | undefined {
    return lineInCart(this.cart, this.item(), this.isOnce());
  }

  protected get isEitherWay(): boolean {
    const { isCase, product } = this.item();
    return !isCase && isSoldEitherWay(product);
  }

  protected take(event: Step, direction?: Direction): void {
    event.preventCart();
    if (direction) this.step.emit(direction);
    else this.changed.emit();
  }

  /** The same amount, sold the other way. */
  protected readonly toWeight = (): void => this.change('Weight');
  protected readonly toUnits = (): void => this.change('Unit');

  private change(soldBy: SoldBy): void {
    const item = this.item();
    item.quantity = amountAs(soldBy, item);
  }

  protected get isOut(): boolean {
    return isShowOutOfStock(this.item());
  }

  protected goToProduct(): void {
    const context = { index: this.index(), source: this.source() };
    quietly(this.productDialog.goToProductDialog(this.item().product, context));
  }
}
