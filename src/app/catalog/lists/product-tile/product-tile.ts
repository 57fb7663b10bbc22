import { Component, OnInit, inject, input } from '@angular/core';
import { Cart } from '../../../cart/cart';
import type { Product } from '../../../product/product';
import type { CartLine } from '../../../cart/types';
import { Config } from '../../../frame/config/config';
import { FILTERS } from '../../../frame/filters/filters';
import { QvIcon } from '../../../frame/icons/icon';
import { quietly } from '../../../frame/quietly';
import { isForTab } from '../../../frame/routing/links';
import { CATEGORIES_TYPES, CategoriesType } from '../../../product/enums';
import type { ListContext } from '../../../product/list-context';
import { PermanentFilters } from '../../../product/permanent-filters';
import { ProductDialog } from '../../../product/product-dialog';
import { ProductMainTagPipe } from '../../../product/product-tags';
import { PRODUCT_PARTS } from '../../product-parts';
import type { ProductsEditContext } from '../products';
import { isShowOriginalPriceEnabled, specialsOf } from '../../../product/running-specials';
import { estimatedWeight, isSoldEitherWay } from '../../../product/sale-unit';
import type { Special } from '../../../product/special';
import { SpecialTerms } from '../../specials/special-terms';
import { specialName } from '../../../product/special-texts';
import { isShowOutOfStock } from '../../../cart/stock';

/** A product in a list. It is as high as `--tile-height` and has no state of its own. */
@Component({
  selector: 'qv-product-tile',
  imports: [FILTERS, PRODUCT_PARTS, ProductMainTagPipe, QvIcon, SpecialTerms],
  templateUrl: './product-tile.html',
  styleUrl: './product-tile.scss',
  host: {
    itemscope: '',
    itemtype: 'https://schema.org/Product',
    '[class.large]': 'isLarge',
    '[class.grouped]': 'isGrouped()',
  },
})
export class QvProductTile implements OnInit {
  private readonly cart = inject(Cart);
  private readonly productDialog = inject(ProductDialog);
  private readonly permanentFilters = inject(PermanentFilters);
  protected readonly config = inject(Config);

  readonly product = input.required<Product>();
  /** What the tiles of the list do together. */
  readonly productsContext = input.required<ProductsEditContext>();
  /** What analytics calls the list, and the tile's place in it. */
  readonly source = input<string>();
  readonly itemPosition = input<number>();
  /** Of the home screen's component that holds the list. */
  readonly componentPosition = input<number>();
  readonly componentType = input<number>();
  readonly categoryType = input<CategoriesType>();
  /** Of these tags the tile rather shows the icon. */
  readonly boostProductTags = input<readonly number[]>();
  /** In a menu's groups, tiles have no picture. */
  readonly isGrouped = input(false);
  readonly isSpecialsDialog = input(false);
  /** The special whose only product this is: the tile shows its picture and name. */
  readonly special = input<Special>();
  readonly isFromRecommendationPopup = input(false);
  /** False where something else adds the product. */
  readonly hasActions = input(true);

  protected readonly isEitherWay = isSoldEitherWay;
  protected readonly specialName = specialName;
  /** Beside what a special makes of it. */
  protected readonly isOriginalShown = isShowOriginalPriceEnabled;

  ngOnInit(): void {
    const product = this.product();
    product.editState = false;
    if (this.special()?.isCase) product.isCaseMode = true;
    // What costs the same by the case is sold by the case only.
    this.isTwoModes = this.productsContext().isTwoModes(product);
  }

  /** Sold by the unit and by the case. */
  protected isTwoModes = false;

  protected get isLarge(): boolean {
    return this.categoryType() === CATEGORIES_TYPES.LARGE_ITEMS;
  }

  /** On a card of the home screen, which is smaller than its large tiles. */
  protected get isHome(): boolean {
    return this.componentType() !== undefined && !this.isLarge;
  }

  protected get line(): CartLine | undefined {
    const line = this.productsContext().getLine(this.product());
    return line?.removed ? undefined : line;
  }

  protected get isOut(): boolean {
    return isShowOutOfStock(this.product());
  }

  /** Out of stock, and there is something else to take. */
  protected get isBlocked(): boolean {
    const { branch, _suggestions } = this.product();
    return !!branch?.isOutOfStock && !!_suggestions;
  }

  /** As the shopper buys it now: singly or by the case. */
  protected get hasSpecials(): boolean {
    const product = this.product();
    return !!specialsOf(product, product.isCaseMode).length;
  }

  protected get preferredTags(): readonly number[] {
    return this.boostProductTags() ?? this.permanentFilters.productTags;
  }

  protected get estimate(): string {
    return estimatedWeight(this.product(), this.line?.quantity);
  }

  protected get context(): ListContext {
    const [source, index] = [this.source(), this.itemPosition()];
    return { source, index, componentPosition: this.componentPosition(), componentType: this.componentType() };
  }

  protected open(event?: MouseEvent): void {
    if (event && isForTab(event)) return;
    event?.preventDefault();
    quietly(this.productDialog.goToProductDialog(this.product(), this.context));
  }

  protected add(): void {
    const product = this.product();
    this.productsContext().addProduct(product, this.context);
    void this.cart.removeOOS(product);
  }
}
