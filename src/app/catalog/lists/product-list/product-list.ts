import { NgTemplateOutlet } from '@angular/common';
import { Component, DoCheck, computed, inject, input } from '@angular/core';
import { DataLayer } from '../../../analytics/data-layer';
import { EVENTS } from '../../../analytics/enums';
import { Cart } from '../../../cart/cart';
import type { Product } from '../../../product/product';
import { FILTERS } from '../../../frame/filters/filters';
import { NearScreen } from '../../../frame/widgets/near-screen';
import { ListEntry, isBumper, isProduct } from '../../../product/bumper';
import { BumperTile } from '../bumper-tile/bumper-tile';
import { CATEGORIES_TYPES, CategoriesType } from '../../../product/enums';
import { setProductIndexPosition } from '../index-position';
import { QvProductTile } from '../product-tile/product-tile';
import { Products } from '../products';

/** Products drawn under one heading, or all of them. */
interface Section {
  family?: Product['family'];
  entries: ListEntry[];
  /** Where each group of six begins that is drawn together. */
  starts: number[];
}

const TOGETHER = 6;

/** Products as tiles: side by side, in one row, or by family. However many there are, only those near the screen exist. */
@Component({
  selector: 'product-list',
  imports: [BumperTile, FILTERS, NearScreen, NgTemplateOutlet, QvProductTile],
  templateUrl: './product-list.html',
  styleUrl: './product-list.scss',
  host: { '[class.menu]': 'byFamily()', '[class.large]': 'categoryType() === large' },
})
export class ProductList implements DoCheck {
  private readonly cart = inject(Cart);
  private readonly dataLayer = inject(DataLayer);
  private readonly service = inject(Products);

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
  protected readonly together = TOGETHER;
  protected readonly isBumper = isBumper;
  protected readonly productsContext = computed(() => {
    const products = this.products() as Product[];
    if (this.isFromRecommendationPopup()) this.showWhatIsInCart(products);
    return this.service.productsEditContext(products);
  });
  protected sections: Section[] = [];
  private seen?: { list: ListEntry[]; length: number; limit?: number };

  /** Screens add to the list that they gave. */
  ngDoCheck(): void {
    const [list, limit] = [this.products(), this.limitTo()];
    if (this.seen?.list === list && this.seen.length === list.length && this.seen.limit === limit) return;
    if (this.mode() === 'landscape' && this.seen?.length !== list.length) this.tell(list.filter(isProduct));
    this.seen = { list, length: list.length, limit };
    const entries = list.slice(0, limit);
    this.sections = this.byFamily() ? families(entries.filter(isProduct)) : [section(entries)];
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

function section(entries: ListEntry[], family?: Product['family']): Section {
  const starts = Array.from({ length: Math.ceil(entries.length / TOGETHER) }, (_, group) => group * TOGETHER);
  return { family, entries, starts };
}

/** In the order in which the families first come. */
function families(products: Product[]): Section[] {
  const byId = new Map<number | undefined, Product[]>();
  for (const product of products) {
    const id = product.family?.id;
    byId.set(id, [...(byId.get(id) ?? []), product]);
  }
  return [...byId.values()].map(all => section(all, all[0].family));
}
