import { NgTemplateOutlet } from '@angular/common';
import { Component, DoCheck, inject, input } from '@angular/core';
import { DataLayer } from '../../../analytics/data-layer';
import { EVENTS } from '../../../analytics/enums';
import { Cart } from '../../../cart/cart';
import type { Product } from '../../../product/product';
import { FILTERS } from '../../../frame/filters/filters';
import { ListEntry, isBumper, isProduct } from '../../../product/bumper';
import { BumperTile } from '../bumper-tile/bumper-tile';
import { CATEGORIES_TYPES, CategoriesType } from '../../../product/enums';
import { setProductIndexPosition } from '../index-position';
import { NearTiles } from '../near-tiles';
import { QvProductTile } from '../product-tile/product-tile';
import { Products } from '../products';

interface Group {
  family: Product['family'];
  products: Product[];
}

/** Products as tiles: side by side, in one row, or by family. However many there are, only those near the screen exist. */
@Component({
  selector: 'product-list',
  imports: [BumperTile, FILTERS, NearTiles, NgTemplateOutlet, QvProductTile],
  templateUrl: './product-list.html',
  styleUrl: './product-list.scss',
  host: { '[class.menu]': 'byFamily()', '[class.large]': 'categoryType() === large' },
})
export class ProductList implements DoCheck {
  private readonly cart = inject(Cart);
  private readonly dataLayer = inject(DataLayer);

  readonly products = input.required<ListEntry[]>();
  /** Shows placeholders until there are products. */
  readonly isLoading = input(false);
  /** Under the headings of their families, without pictures. */
  readonly byFamily = input(false);
  readonly limitTo = input<number>();
  readonly mode = input<'landscape'>();
  readonly categoryType = input<CategoriesType>();
  /** Of these tags the tiles rather show the icon. */
  readonly boostProductTags = input<readonly number[]>();
  readonly isSpecialsDialog = input(false);
  /** The products are out of stock, and each has replacements. */
  readonly isFromRecommendationPopup = input(false);
  /** What analytics calls the list. */
  readonly source = input<string>();

  protected readonly large = CATEGORIES_TYPES.LARGE_ITEMS;
  protected readonly isBumper = isBumper;
  protected readonly productsContext = inject(Products).productsEditContext();
  /** Of a list by family, in the order in which the families first come. */
  protected groups: Group[] = [];
  private seen?: { list: ListEntry[]; length: number };

  /** Screens add to the list that they gave. */
  ngDoCheck(): void {
    const list = this.products();
    if (this.seen?.list === list && this.seen.length === list.length) return;
    const hasGrown = this.seen?.length !== list.length;
    this.seen = { list, length: list.length };
    const products = list.filter(isProduct);
    if (this.mode() === 'landscape' && hasGrown && !this.isFromRecommendationPopup()) this.tell(products);
    if (this.isFromRecommendationPopup()) this.showWhatIsInCart(products);
    if (this.byFamily()) this.groups = byFamily(products);
  }

  private tell(products: Product[]): void {
    setProductIndexPosition(products);
    if (products.length) this.dataLayer.push(EVENTS.VIEW_ITEM_LIST, { products });
  }

  private showWhatIsInCart(products: Product[]): void {
    const lines = this.cart.getLines();
    for (const suggestion of products.flatMap(({ _suggestions = [] }) => _suggestions)) {
      Object.assign(suggestion, lines.find(({ product }) => product.id === suggestion.id)?.product);
    }
  }
}

function byFamily(products: Product[]): Group[] {
  const byId = new Map<number | undefined, Product[]>();
  for (const product of products) {
    const id = product.family?.id;
    byId.set(id, [...(byId.get(id) ?? []), product]);
  }
  return [...byId.values()].map(all => ({ family: all[0].family, products: all }));
}
