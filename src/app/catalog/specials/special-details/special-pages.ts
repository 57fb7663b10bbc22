import { DestroyRef, inject } from '@angular/core';
import { DataLayer } from '../../../analytics/data-layer';
import { EVENTS } from '../../../analytics/enums';
import { Cart } from '../../../cart/cart';
import type { Product } from '../../../product/product';
import { isNotFound } from '../../../frame/api/outage';
import { OpenDialog } from '../../../frame/dialogs/open-dialog';
import { Events } from '../../../frame/events';
import { setProductIndexPosition } from '../../lists/index-position';
import { PAGE_SIZE } from '../../lists/search-params';
import { Offers } from '../offers';
import type { Special } from '../../../product/special';
import { Buckets, updateBuckets } from './buckets';

export interface SpecialPagesOptions {
  special: number;
  /** Which products the back end lists: "purchases" for those to buy, or "gifts". */
  showProductsFrom?: string;
  /** Name of the dialog for analytics. */
  name: string;
  /** Index of the bucket (a group of products to buy) that is open at first. Null if none is. */
  currentPurchase: number | null;
  /** Whether to list the gifts as products if there are no products to buy. */
  giftsAsProducts?: boolean;
  /**
   * Called when a page of products has been loaded (`isLoaded` is true), and when the cart may have changed (`isLoaded`
   * is false).
   */
  onChange: (isLoaded: boolean) => void;
  /** Called if the special no longer exists. */
  onGone?: () => void;
}

/** What is cached for a shopper who leaves the dialog, for example for one of the products, and returns with "back". */
type Kept = Pick<SpecialPages, 'special' | 'items' | 'total' | 'gifts' | 'currentPurchase'>;

/** Loads a special's products for a dialog, page by page. Create it where `inject()` may be called. */
export class SpecialPages {
  special?: Special;
  items: Product[] = [];
  /** Undefined until the first page is loaded. */
  total?: number;
  gifts: Product[] = [];
  loading = false;
  /** Whether the latest request for a page has failed. False if the special no longer exists. */
  failed = false;
  /** Index of the open bucket. Null if none is open. */
  currentPurchase: number | null;

  private readonly cart = inject(Cart);
  private readonly dataLayer = inject(DataLayer);
  private readonly offers = inject(Offers);

  constructor(private readonly options: SpecialPagesOptions) {
    const [events, destroyed] = [inject(Events), inject(DestroyRef)];
    const { name, currentPurchase, onChange } = options;
    this.currentPurchase = currentPurchase;
    this.reportSelection('Dialog', 'Open', name);
    events.on(
      'cart.lines.add',
      ({ lines, isNew }) => {
        // The delivery fee has no `productId`.
        if (isNew && lines.some(({ product }) => product.productId))
          this.reportSelection('Button', 'Click', `Add Items from ${name}`);
      },
      destroyed,
    );
    events.on('cart.lines.add', () => this.linkToCartLines(), destroyed);
    events.on('cart.lines.remove', () => this.linkToCartLines(), destroyed);
    events.on('cart.update.complete', () => this.special && onChange(false), destroyed);
    const kept = inject(OpenDialog).restoreAndKeep('pages', (): Kept => {
      const { special, items, total, gifts, currentPurchase } = this;
      return { special, items, total, gifts, currentPurchase };
    });
    if (kept?.special) {
      Object.assign(this, kept);
      // The caller's `onChange` uses this `SpecialPages`, so it can't run before the constructor has returned.
      queueMicrotask(() => onChange(false));
    } else void this.more();
  }

  /**
   * Whether all products are loaded. A special with several buckets contains the products itself, so it needs no
   * further pages.
   */
  get isComplete(): boolean {
    return this.items.length === this.total || !!this.special?.hasMultipleBuckets;
  }

  /** Loads the next page, unless all products are loaded or a request is in progress. */
  async more(): Promise<void> {
    if (this.loading || this.isComplete) return;
    this.loading = true;
    this.failed = false;
    try {
      const { special: id, showProductsFrom, giftsAsProducts } = this.options;
      const params = { from: this.items.length, size: PAGE_SIZE, showProductsFrom };
      const { special, products, gifts } = await this.offers.getOffer(id, params, { fireAndForgot: true });
      const page = giftsAsProducts && gifts && !products.total ? gifts : products;
      this.special = special;
      // Stops after a page without products. Otherwise, it would be requested again and again.
      this.total = page.products.length ? page.total : this.items.length;
      setProductIndexPosition(page.products);
      this.items = [...this.items, ...page.products];
      // Later pages may contain the same gifts again, or none.
      const more = page === gifts ? [] : (gifts?.products ?? []);
      this.gifts = [...new Map([...this.gifts, ...more].map(gift => [gift.id, gift])).values()];
      this.linkToCartLines();
      this.options.onChange(true);
      const { description: name, frontendImageUrl: image } = special;
      this.dataLayer.push(EVENTS.VIEW_PROMOTION, { promotion: { id, name, image }, data: { type: undefined } });
      this.dataLayer.push(EVENTS.VIEW_ITEM_LIST, { products: page.products });
    } catch (failure) {
      this.failed = !isNotFound(failure);
      if (!this.failed) {
        this.total = this.items.length;
        this.options.onGone?.();
      }
    }
    this.loading = false;
  }

  /** Links all products to their lines in the cart, so that their tiles show the quantities there. */
  private linkToCartLines(): void {
    const buckets = this.special?.levels?.flatMap(({ purchases = [] }) => purchases) ?? [];
    this.cart.getProducts([...this.items, ...this.gifts, ...buckets.flatMap(({ esProducts = [] }) => esProducts)]);
  }

  togglePurchase(index: number): void {
    this.currentPurchase = this.currentPurchase === index ? null : index;
  }

  /**
   * Calculates how much of each bucket the cart contains. If the open bucket is complete, closes it, and opens the next
   * one, if there is one.
   */
  updateFromCart(): Buckets {
    const buckets = updateBuckets(this.special!, this.cart.getLines(), this.currentPurchase);
    this.currentPurchase = buckets.current;
    return buckets;
  }

  private reportSelection(category: string, action: string, label: string): void {
    this.dataLayer.push(EVENTS.SELECT_CONTENT, { data: { category, action, label } });
  }
}
