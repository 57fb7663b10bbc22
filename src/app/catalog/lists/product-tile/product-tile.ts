import { Component, ElementRef, OnInit, inject, input } from '@angular/core';
import { Cart } from '../../../cart/cart';
import type { Product } from '../../../product/product';
import type { CartLine } from '../../../cart/types';
import { Config } from '../../../frame/config/config';
import { FILTERS } from '../../../frame/filters/filters';
import { QvIcon } from '../../../frame/icons/icon';
import { quietly } from '../../../frame/quietly';
import { opensElsewhere } from '../../../frame/routing/links';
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

/**
 * The tile of a product in a list. Its height is `--tile-height`. The product stores whether the tile's stepper (the
 * buttons "+" and "-") is open.
 */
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
  protected readonly tile = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  readonly product = input.required<Product>();
  /** Shared by all tiles of the list. */
  readonly productsContext = input.required<ProductsEditContext>();
  /** The list's name in analytics, and the tile's index in the list. */
  readonly source = input<string>();
  readonly itemPosition = input<number>();
  /** For a tile in a strip, as on the home screen: the strip's index on its screen, and its type. */
  readonly componentPosition = input<number>();
  readonly componentType = input<number>();
  readonly categoryType = input<CategoriesType>();
  /** Preferred tags: the tile shows the icon of only one tag, if possible one of these. */
  readonly boostProductTags = input<readonly number[]>();
  /** Whether the list groups its products by family, like a menu. The tile then has no picture. */
  readonly isGrouped = input(false);
  readonly isSpecialsDialog = input(false);
  /** A special for only this product. The tile shows the special's name, and its picture if it has one. */
  readonly special = input<Special>();
  readonly isFromRecommendationPopup = input(false);
  /** False if the tile has no buttons, because the product is added in another way. */
  readonly hasActions = input(true);

  protected readonly isEitherWay = isSoldEitherWay;
  protected readonly specialName = specialName;
  /** Whether the new design for specials also shows the original price. */
  protected readonly isOriginalShown = isShowOriginalPriceEnabled;

  ngOnInit(): void {
    const product = this.product();
    product.editState = false;
    if (this.special()?.isCase) product.isCaseMode = true;
    // If a case costs the same as a unit, this also makes the tile sell the product by the case.
    this.isTwoModes = this.productsContext().isTwoModes(product);
  }

  /** Whether the shopper can choose between the unit and the case. */
  protected isTwoModes = false;

  protected get isLarge(): boolean {
    return this.categoryType() === CATEGORIES_TYPES.LARGE_ITEMS;
  }

  /** Whether this is a small tile in a strip, as on the home screen. */
  protected get isSmallHomeTile(): boolean {
    return this.componentType() !== undefined && !this.isLarge;
  }

  protected get cartLine(): CartLine | undefined {
    const line = this.productsContext().getLine(this.product());
    return line?.removed ? undefined : line;
  }

  protected get isShownOutOfStock(): boolean {
    return isShowOutOfStock(this.product());
  }

  /** Whether the product can't be added, because it is out of stock and there are replacements for it. */
  protected get isAddingBlocked(): boolean {
    const { branch, _suggestions } = this.product();
    return !!branch?.isOutOfStock && !!_suggestions;
  }

  /** Whether there are specials for the product as it is sold at the moment: by the unit or by the case. */
  protected get hasSpecials(): boolean {
    const product = this.product();
    return !!specialsOf(product, product.isCaseMode).length;
  }

  protected get preferredTags(): readonly number[] {
    return this.boostProductTags() ?? this.permanentFilters.productTags;
  }

  protected get weightEstimate(): string {
    return estimatedWeight(this.product(), this.cartLine?.quantity);
  }

  protected get listContext(): ListContext {
    const [source, index] = [this.source(), this.itemPosition()];
    return { source, index, componentPosition: this.componentPosition(), componentType: this.componentType() };
  }

  protected openProductDialog(event?: MouseEvent): void {
    if (event && opensElsewhere(event)) return;
    event?.preventDefault();
    quietly(this.productDialog.goToProductDialog(this.product(), this.listContext));
  }

  protected addToCart(): void {
    const product = this.product();
    this.productsContext().addProduct(product, this.listContext, this.tile);
    void this.cart.removeOOS(product);
  }
}
