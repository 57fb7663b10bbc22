import { NgTemplateOutlet } from '@angular/common';
import { Component, booleanAttribute, computed, inject, input } from '@angular/core';
import { isCoupon, isProduct } from '../../../cart/line';
import { OutOfStock } from '../../../cart/out-of-stock';
import { QvPromotion } from '../../../catalog/specials/promotion/promotion';
import { Config } from '../../../frame/config/config';
import { FILTERS } from '../../../frame/filters/filters';
import { name } from '../../../frame/filters/name';
import { translate } from '../../../frame/filters/translate';
import { QvIcon } from '../../../frame/icons/icon';
import { quietly } from '../../../frame/quietly';
import { PRODUCT_FILTERS, cartLineQuantity, productWeight, propertyText } from '../../../product/filters';
import { ProductDialog } from '../../../product/product-dialog';
import { isUnitsWeighable } from '../../../product/sale-unit';
import { LINE_STATUS } from '../../enums';
import { type ListedLine, isCartLineAdded, soldByOf } from '../order-lines';
import { toPickableItem } from '../single-order/picked-line';

/** A quantity of a product with its unit, and the price. `was` is the price without the sale. */
interface Part {
  amount: string;
  price?: number;
  was?: number;
}

/** A line of a placed order. It shows what was ordered, and what the shopper got. */
@Component({
  selector: 'history-line',
  imports: [FILTERS, NgTemplateOutlet, OutOfStock, PRODUCT_FILTERS, QvIcon, QvPromotion],
  templateUrl: './history-line.html',
  styleUrl: './history-line.scss',
})
export class HistoryLine {
  private readonly config = inject(Config);
  private readonly productDialog = inject(ProductDialog);
  protected readonly isCoupon = isCoupon;
  protected readonly isProduct = isProduct;
  readonly line = input.required<ListedLine>();
  protected readonly wanted = computed(() => toPickableItem(this.line()));
  /** The position of the line in the order. */
  readonly index = input<number>();
  /** Whether the store has changed the order. */
  readonly isChanged = input(false, { transform: booleanAttribute });
  /** Whether to show what the shopper gets, next to what was ordered. */
  readonly isReceived = input(false, { transform: booleanAttribute });

  protected get title(): string {
    const { product, couponPersonalizationName, name: text, isCase } = this.line();
    const own = couponPersonalizationName || name(product?.names, 'short') || text || '';
    return isCase ? `${own} - ${translate('Pack')}` : own;
  }

  /** A label for what has happened to the line while the order was packed. */
  protected get label(): string {
    const { substituteId } = this.line();
    if (substituteId) return 'Replaced with';
    if (this.isMissing) return 'Out of stock';
    return this.isAdded ? 'New product' : '';
  }

  protected get orderedPart(): Part | undefined {
    const line = this.line();
    if (line.substituteId || this.isAdded) return undefined;
    const { quantity = 0, regularPrice = 0, originalPrice, originalTotalPrice, totalPrice, isLineWithSale } = line;
    const price = this.isChanged() ? originalTotalPrice : totalPrice;
    const was = isLineWithSale && (originalPrice || !this.isChanged()) ? regularPrice * quantity : undefined;
    const isInUnits = soldByOf(line) === 'Unit' && !line.isCase;
    return { amount: quantityText(line, isInUnits ? line.weighableProductUnits : quantity, isInUnits), price, was };
  }

  protected get receivedPart(): Part | undefined {
    const line = this.line();
    const isReplaced = line.status === LINE_STATUS.REPLACED && !line.substituteId;
    if (this.isMissing || isReplaced) return undefined;
    const { weightIncludeTare, actualQuantity, regularPrice = 0, totalPrice: price, isLineWithSale } = line;
    const was = isLineWithSale && actualQuantity ? regularPrice * actualQuantity : undefined;
    return { amount: quantityText(line, weightIncludeTare || (actualQuantity ?? undefined)), price, was };
  }

  protected get isMissing(): boolean {
    const { status, originalProductId } = this.line();
    return status === LINE_STATUS.MISSING || !!originalProductId;
  }

  protected get isOutOfStock(): boolean {
    return !!this.line().isProductOutOfStock;
  }

  protected get hasPromotion(): boolean {
    const isNewDesign = this.config.retailer?.settings.isNewPromotionDesignEnabled;
    return !!isNewDesign && !!this.line().product?.branch?.specials?.length;
  }

  /** The property that was chosen for the product, such as "Cut: sliced". */
  protected get property(): string {
    return propertyText(this.line().productPropertyValue);
  }

  /** Whether a tap opens the product's dialog. Coupons and fees, for example, have none here. */
  protected get canOpen(): boolean {
    const { product, isPseudo } = this.line();
    return !!product && !isPseudo && !this.isOutOfStock && isProduct(this.line());
  }

  protected goToProduct(): void {
    const context = { index: this.index(), source: 'Previous Orders' };
    quietly(this.productDialog.goToProductDialog(this.line().product!, context));
  }

  private get isAdded(): boolean {
    return this.isChanged() && !this.line().isPseudo && isCartLineAdded(this.line());
  }
}

/**
 * Returns the quantity of a line with its unit. For a product that is sold by weight, `quantity` is the weight, or the
 * number of units if `isCounted`.
 */
function quantityText(line: ListedLine, quantity = line.quantity, isCounted = false): string {
  const { isCase, isPseudo } = line;
  const product = line.product ?? (isWeight(line) ? { isWeighable: true } : undefined);
  if (product?.isWeighable && !isCase && !isCounted) {
    const isEither = isUnitsWeighable(product);
    return productWeight(product, false, undefined, quantity, isEither ? 'Weight' : null);
  }
  const count = cartLineQuantity({ ...line, isProductOutOfStock: false } as never, isPseudo ? undefined : quantity);
  return `${count} ${translate(isCase ? 'Case' : 'units', quantity)}`;
}

/**
 * Whether a line without a product was weighed. A product that is no longer sold is missing in the order, but only
 * weights have decimals.
 */
const isWeight = ({ isPseudo, quantity = 0, actualQuantity = 0 }: ListedLine): boolean =>
  !isPseudo && (quantity % 1 > 0 || actualQuantity % 1 > 0);
