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

/**
 * Shows products as tiles: in a grid, in one row that scrolls sideways, or grouped by family. The row draws all of its
 * tiles, the others draw only those near the screen.
 */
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
  /** Whether to show placeholders until there are products. */
  readonly isLoading = input(false);
  /** Whether to group the products by family, each group below a heading. The tiles then have no pictures. */
  readonly byFamily = input(false);
  readonly limitTo = input<number>();
  readonly mode = input<'landscape'>();
  readonly categoryType = input<CategoriesType>();
  /** Preferred tags: each tile shows the icon of only one tag, if possible one of these. */
  readonly boostProductTags = input<readonly number[]>();
  readonly isSpecialsDialog = input(false);
  /** Whether this is the row with the missing product, in the dialog that offers replacements for that product. */
  readonly isFromRecommendationPopup = input(false);
  /** The list's name in analytics. */
  readonly source = input<string>();

  protected readonly large = CATEGORIES_TYPES.LARGE_ITEMS;
  protected readonly isBumper = isBumper;
  protected readonly productsContext = inject(Products).productsEditContext();
  /** The groups if `byFamily` is set, in the order in which their families first appear in the list. */
  protected groups: Group[] = [];
  private seen?: { list: ListEntry[]; length: number };

  /** Reacts to changes of the list. Compares its length, too, because screens add products to the same array. */
  ngDoCheck(): void {
    const list = this.products();
    if (this.seen?.list === list && this.seen.length === list.length) return;
    const hasGrown = this.seen?.length !== list.length;
    this.seen = { list, length: list.length };
    const products = list.filter(isProduct);
    if (this.mode() === 'landscape' && hasGrown && !this.isFromRecommendationPopup())
      this.setPositionsAndReport(products);
    if (this.isFromRecommendationPopup()) this.syncSuggestionsWithCart(products);
    if (this.byFamily()) this.groups = groupByFamily(products);
  }

  private setPositionsAndReport(products: Product[]): void {
    setProductIndexPosition(products);
    if (products.length) this.dataLayer.push(EVENTS.VIEW_ITEM_LIST, { products });
  }

  private syncSuggestionsWithCart(products: Product[]): void {
    const lines = this.cart.getLines();
    for (const suggestion of products.flatMap(({ _suggestions = [] }) => _suggestions)) {
      Object.assign(suggestion, lines.find(({ product }) => product.id === suggestion.id)?.product);
    }
  }
}

function groupByFamily(products: Product[]): Group[] {
  const byId = new Map<number | undefined, Product[]>();
  for (const product of products) {
    const id = product.family?.id;
    byId.set(id, [...(byId.get(id) ?? []), product]);
  }
  return [...byId.values()].map(all => ({ family: all[0].family, products: all }));
}
