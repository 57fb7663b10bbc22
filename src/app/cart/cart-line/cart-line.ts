import { Component, booleanAttribute, inject, input } from '@angular/core';
import { PermanentFilters } from '../../product/permanent-filters';
import { ProductDialog } from '../../product/product-dialog';
import type { ProductTag } from '../../product/product-tag';
import { ProductMainTagPipe } from '../../product/product-tags';
import { PRODUCT_PARTS } from '../../catalog/product-parts';
import { filterProductSpecials } from '../../product/running-specials';
import { isSoldEitherWay } from '../../product/sale-unit';
import { specialEndDate, specialName } from '../../product/special-texts';
import { isShowOutOfStock } from '../stock';
import { Config } from '../../frame/config/config';
import { FILTERS } from '../../frame/filters/filters';
import { propertyText } from '../../product/filters';
import { name } from '../../frame/filters/name';
import { translate } from '../../frame/filters/translate';
import { QvIcon } from '../../frame/icons/icon';
import { quietly } from '../../frame/quietly';
import { IconButton } from '../../frame/widgets/icon-button';
import { QvTooltip } from '../../frame/widgets/tooltip';
import { Cart } from '../cart';
import { CART_LINE_TYPES } from '../enums';
import { isUnitsWeighable } from '../../product/sale-unit';
import type { CartLine, Gift } from '../types';

/** The type of tags that say on which days a product is sold. */
const SELL_DATES = 9;

/** A line of the cart that isn't a coupon: usually a product, with its price, its comment and its stepper. */
@Component({
  selector: 'cart-line',
  imports: [FILTERS, IconButton, PRODUCT_PARTS, ProductMainTagPipe, QvIcon, QvTooltip],
  templateUrl: './cart-line.html',
  styleUrl: './cart-line.scss',
  host: { '[id]': "'cart_line_' + line().id", '[class.removed]': 'line().removed', '[class.out]': 'isOutOfStock' },
})
export class QvCartLine {
  protected readonly cart = inject(Cart);
  private readonly productDialog = inject(ProductDialog);
  protected readonly config = inject(Config);
  protected readonly permanentFilters = inject(PermanentFilters);
  protected readonly isEitherWay = isSoldEitherWay;
  readonly line = input.required<CartLine>();
  /** The position of the line in the list. */
  readonly index = input<number>();
  /** Whether to leave out the stepper and the comment. A tap then doesn't open the product either. */
  readonly isReadOnly = input(false, { transform: booleanAttribute });

  protected get isFee(): boolean {
    const { type } = this.line();
    return type === CART_LINE_TYPES.REGISTER_LOYALTY || type === CART_LINE_TYPES.DELIVERY;
  }

  protected get isClub(): boolean {
    return this.line().type === CART_LINE_TYPES.REGISTER_LOYALTY;
  }

  protected get isOutOfStock(): boolean {
    return isShowOutOfStock(this.line());
  }

  protected get hasSpecials(): boolean {
    const { product, isCase, isProductOutOfStock } = this.line();
    return !isProductOutOfStock && !!filterProductSpecials(isCase ? product.branch?.case : product.branch).length;
  }

  /** Whether offers reduce the line's total. The regular total is then shown as well. */
  protected get isReduced(): boolean {
    const { totalPriceForView, finalPriceForView } = this.line();
    return totalPriceForView > finalPriceForView;
  }

  /**
   * Whether to hide the price of one piece, because the line has a single, reduced piece, and its total already shows
   * that price.
   */
  protected get isUnitPriceHidden(): boolean {
    const { product, quantity } = this.line();
    return this.isReduced && quantity === 1 && !product.isWeighable && !product.branch?.linkedProductPrice;
  }

  /** The estimated weight of the pieces. Empty if the line doesn't count pieces of a weighed product. */
  protected get estimatedWeight(): string {
    const { product, isCase, soldBy, quantity } = this.line();
    if (isCase || !isUnitsWeighable(product) || soldBy === 'Weight') return '';
    return `${(product.weight! * quantity).toFixed(2)} ${name(this.config.defaultWeightUnitNames)}`;
  }

  /**
   * Whether the tag says on which days the product is sold. Its icon then gets a tooltip, because it can't be
   * understood alone.
   */
  protected hasSellDates({ id }: ProductTag): boolean {
    return !!this.line().product.productTagsData?.some(tag => tag.id === id && tag.typeId === SELL_DATES);
  }

  /** The chosen property of the product, such as "Cut: sliced". */
  protected get chosenProperty(): string {
    return propertyText(this.line().productPropertyValue);
  }

  protected giftText({ Description, promotion }: Gift): string {
    const specials = this.line().product.branch?.specials ?? [];
    const special = specials.find(({ id }) => id === promotion.id) ?? specials.at(0);
    const text = special ? specialName(special) : (Description ?? '');
    const end = specialEndDate(promotion);
    return end ? `${text} (${translate('special_exp')} ${end})` : text;
  }

  protected goToProduct(): void {
    const { product, isPseudo } = this.line();
    if (isPseudo || this.isClub || this.isOutOfStock || this.isReadOnly()) return;
    const context = { index: this.index(), source: 'Cart' };
    quietly(this.productDialog.goToProductDialog(product, context));
  }

  protected comment(event: Event): void {
    event.stopPropagation();
    void this.cart.comment(this.line(), event);
  }
}
