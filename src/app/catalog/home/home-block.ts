import { NgTemplateOutlet } from '@angular/common';
import { Component, DestroyRef, DoCheck, OnInit, inject, input, viewChild } from '@angular/core';
import { DataLayer } from '../../analytics/data-layer';
import { EVENTS } from '../../analytics/enums';
import { Cart } from '../../cart/cart';
import { Config } from '../../frame/config/config';
import { FILTERS } from '../../frame/filters/filters';
import { name } from '../../frame/filters/name';
import { Links } from '../../frame/routing/links';
import { QvItemsGrid } from '../../frame/widgets/items-grid';
import { NearScreen } from '../../frame/widgets/near-screen';
import { CATEGORIES_TYPES, QV_HOME_PAGE_COMPONENT_TYPES } from '../../product/enums';
import { setProductIndexPosition } from '../lists/index-position';
import {
  HomePageComponent,
  HomePageItem,
  isCarouselComponent,
  isSingleItemComponent,
  isTitleAsItem,
} from './home-component';
import { HomeItem, HomeItemPages, HomeItems } from './home-items';
import { PermanentFilters } from '../../product/permanent-filters';
import { QvProductTile } from '../lists/product-tile/product-tile';
import { Products } from '../lists/products';
import type { SearchFilters } from '../lists/search-params';
import { QvSpecialTile } from '../specials/special-tile/special-tile';
import { StripItem, StripItems } from './strip-item';

const { LARGE_PRODUCTS_CAROUSEL, LINKS_CAROUSEL } = QV_HOME_PAGE_COMPONENT_TYPES;
/** The usual width of a strip's tile, in pixels. */
const WIDEST = 184;
/**
 * Delay before a strip draws the items that are out of sight. By then, the visible part of the home screen is painted.
 */
const SETTLED_MS = 1000;

/**
 * One component of the home screen: posters, links, or a strip (a row of tiles that scrolls sideways). The premium page
 * of a loyalty club also shows its specials in such a strip.
 */
@Component({
  selector: 'home-block',
  imports: [FILTERS, NearScreen, NgTemplateOutlet, QvItemsGrid, QvProductTile, QvSpecialTile, StripItem, StripItems],
  templateUrl: './home-block.html',
  styleUrl: './home-block.scss',
  host: {
    '[hidden]': 'total === 0',
    '[class]': 'layoutClass',
    '[style.background-color]': 'component().backgroundColor',
  },
})
export class HomeBlock implements OnInit, DoCheck {
  private readonly cart = inject(Cart);
  private readonly dataLayer = inject(DataLayer);
  private readonly destroyed = inject(DestroyRef);
  private readonly permanent = inject(PermanentFilters);
  private readonly finder = inject(HomeItems);

  readonly component = input.required<HomePageComponent>();
  /** The component's index among those of the screen. */
  readonly position = input.required<number>();
  /** Conditions that limit the specials of this strip. */
  readonly filters = input<SearchFilters>();
  /** The component's name in analytics. */
  readonly source = input('home-page-carousel');

  protected readonly config = inject(Config);
  protected readonly links = inject(Links);
  protected readonly types = QV_HOME_PAGE_COMPONENT_TYPES;
  protected readonly large = CATEGORIES_TYPES.LARGE_ITEMS;
  protected readonly isCarousel = isCarouselComponent;
  protected readonly isSingleItem = isSingleItemComponent;
  protected readonly isTitleAsItem = isTitleAsItem;

  protected items: HomeItem[] = [];
  /** The number of all items. Undefined until the first ones are loaded. */
  protected total?: number;
  protected failed = false;
  /** How many items are drawn: at first about as many as fit on the screen, and later all. */
  protected drawn = Math.ceil(innerWidth / WIDEST);
  protected readonly productsContext = inject(Products).productsEditContext();

  /** The placeholder after the last loaded item. The next items are loaded when it comes near the screen. */
  private readonly end = viewChild('end', { read: NearScreen });
  private pages!: HomeItemPages;
  private running?: Promise<void>;

  ngOnInit(): void {
    const component = this.component();
    if (!isCarouselComponent(component)) {
      this.total = component.items?.length ?? 0;
      return;
    }
    this.pages = this.finder.takeOrCreatePages(component, this.filters());
    if (isSingleItemComponent(component)) this.permanent.subscribe(() => this.reloadItems(), this.destroyed);
    void this.loadCarouselItems();
  }

  ngDoCheck(): void {
    if (this.end()?.near && !this.failed) void this.loadCarouselItems();
  }

  /** Loads the next items, unless all are loaded or a request is in progress. */
  loadCarouselItems(): Promise<void> {
    if (this.total !== undefined && this.items.length >= this.total) return Promise.resolve();
    return (this.running ??= this.loadNextItems().finally(() => (this.running = undefined)));
  }

  /** Whether the first items are loaded, or have failed to load. */
  get isFirstPageSettled(): boolean {
    return this.total !== undefined || this.failed;
  }

  protected get hasMore(): boolean {
    return this.items.length < (this.total ?? 0);
  }

  protected get layoutClass(): 'large' | 'links' | 'tile' {
    const { typeId } = this.component();
    if (typeId === LINKS_CAROUSEL) return 'links';
    return typeId === LARGE_PRODUCTS_CAROUSEL ? 'large' : 'tile';
  }

  protected pictureUrl({ names }: HomePageItem): string {
    return name(names, 'mobileImageResourceUrl') || name(names, 'imageResourceUrl');
  }

  private async loadNextItems(): Promise<void> {
    this.failed = false;
    try {
      const { items, total } = this.pages.take?.() ?? (await this.pages.get(this.items.length));
      const products = items.flatMap(({ product }) => product ?? []);
      this.cart.getProductsWithReplacements(products);
      setProductIndexPosition(products);
      this.items.push(...items);
      if (this.total === undefined) setTimeout(() => (this.drawn = Infinity), SETTLED_MS);
      // A response without items ends the list, whatever its total says. Otherwise, the requests would never end.
      this.total = items.length ? total : this.items.length;
      if (products.length) this.dataLayer.push(EVENTS.VIEW_ITEM_LIST, { products });
    } catch {
      this.failed = true;
    }
  }

  /**
   * Reloads the items after a change of the filters for the whole shop. First waits for a request in progress, because
   * its items still match the old filters.
   */
  private async reloadItems(): Promise<void> {
    while (this.running) await this.running;
    this.items = [];
    this.total = undefined;
    this.pages.reset();
    await this.loadCarouselItems();
  }
}
