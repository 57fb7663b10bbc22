import { Component, inject, input } from '@angular/core';
import { Cart } from '../../../../cart/cart';
import { quantityInterval } from '../../../../cart/line';
import { QvLineQuantity, Step } from '../../../../cart/line-quantity/line-quantity';
import { ProductProperties } from '../../../../cart/product-properties/product-properties';
import { QvUnitWeight } from '../../../../cart/unit-weight/unit-weight';
import { QvPromotion } from '../../../../catalog/specials/promotion/promotion';
import { QvSaleIcon } from '../../../../catalog/specials/sale-icon/sale-icon';
import { Config } from '../../../../frame/config/config';
import { FILTERS } from '../../../../frame/filters/filters';
import { IMAGES_PATHS } from '../../../../frame/images';
import { roundNumber } from '../../../../frame/round-number';
import { ErrSrc } from '../../../../frame/widgets/err-src';
import { PRODUCT_FILTERS } from '../../../../product/filters';
import { QvPrice } from '../../../../product/price/price';
import { ProductDialog } from '../../../../product/product-dialog';
import { isSoldEitherWay } from '../../../../product/sale-unit';
import { isEnableSuggestion } from '../../../../product/stock';
import type { ListedLine } from '../../order-lines';
import { type PickedLine, canPick, lineInCart } from '../picked-line';

/** A line of a past order to be ticked, with the quantity that is wanted now. */
@Component({
  selector: 'pick-line',
  imports: [
    ErrSrc,
    FILTERS,
    PRODUCT_FILTERS,
    ProductProperties,
    QvLineQuantity,
    QvPrice,
    QvPromotion,
    QvSaleIcon,
    QvUnitWeight,
  ],
  templateUrl: './pick-line.html',
  styleUrl: './pick-line.scss',
})
export class PickLine {
  private readonly cart = inject(Cart);
  private readonly productDialog = inject(ProductDialog);
  protected readonly config = inject(Config);
  protected readonly images = IMAGES_PATHS;
  protected readonly isEitherWay = isSoldEitherWay;
  readonly line = input.required<ListedLine>();
  /** None when the product isn't sold any more. */
  readonly item = input<PickedLine>();
  readonly index = input<number>();

  protected get inCart() {
    const item = this.item();
    return item && lineInCart(this.cart, item);
  }

  protected get canPick(): boolean {
    const item = this.item();
    return !!item && !this.isOut && canPick(this.cart, item);
  }

  protected get isOut(): boolean {
    return !!this.line().isProductOutOfStock;
  }

  protected get hasSuggestions(): boolean {
    return this.isOut && !!isEnableSuggestion(this.line());
  }

  protected get isNewDesign(): boolean {
    return this.config.retailer?.settings.isNewPromotionDesignEnabled === 'true';
  }

  protected tick(item: PickedLine): void {
    item.isTicked = !item.isTicked;
  }

  /** Eight tomatoes of 150 g are 1.2 kg, not eight; and the other way round. */
  protected readonly toWeight = (): void => {
    const item = this.item()!;
    if (item.soldBy === 'Unit') item.quantity = roundNumber(item.quantity * item.product.weight!);
  };

  protected readonly toUnits = (): void => {
    const item = this.item()!;
    if (item.soldBy === 'Weight') item.quantity = Math.round(item.quantity / item.product.weight!) || 1;
  };

  protected plusQuantity(item: PickedLine, event: Step): void {
    event.preventCart();
    item.quantity = roundNumber(item.quantity + quantityInterval(item, item.soldBy));
  }

  protected minusQuantity(item: PickedLine, event: Step): void {
    event.preventCart();
    item.quantity = Math.max(roundNumber(item.quantity - quantityInterval(item, item.soldBy)), 0);
  }

  protected goToProduct(): void {
    const context = { index: this.index(), source: 'Smart List' };
    void this.productDialog.goToProductDialog(this.line().product, null, null, false, context).catch(() => undefined);
  }

  protected showSuggestions(event: Event): void {
    void this.cart.showSuggestionsDialog(this.line().product!, event);
  }
}
