import { DestroyRef, inject } from '@angular/core';
import { DataLayer } from '../../../analytics/data-layer';
import { EVENTS } from '../../../analytics/enums';
import { Cart } from '../../../cart/cart';
import type { Product } from '../../../product/product';
import { isGone } from '../../../frame/api/outage';
import { OpenDialog } from '../../../frame/dialogs/open-dialog';
import { Events } from '../../../frame/events';
import { setProductIndexPosition } from '../../lists/index-position';
import { PAGE_SIZE } from '../../lists/search-params';
import { Offers } from '../offers';
import type { Special } from '../../../product/special';
import { Buckets, fillBuckets } from './buckets';

export interface SpecialPagesOptions {
  special: number;
  /** Whether what is to be bought or what is given comes first. */
  showProductsFrom?: string;
  /** How analytics calls the dialog. */
  name: string;
  /** The bucket that is open at first. */
  currentPurchase: number | null;
  /** Where there is nothing to buy, what is given takes its place. */
  giftsAsProducts?: boolean;
  /** The cart or the list has changed; `isLoaded` when a page has come. */
  onChange: (isLoaded: boolean) => void;
  /** It has ended. */
  onGone?: () => void;
}

/** For who comes back from one of the products. */
type Kept = Pick<SpecialPages, 'special' | 'items' | 'total' | 'gifts' | 'currentPurchase'>;

/** A special's products as a dialog loads them, page by page. Made where `inject()` may be called. */
export class SpecialPages {
  special?: Special;
  items: Product[] = [];
  /** Unknown until the first answer. */
  total?: number;
  gifts: Product[] = [];
  loading = false;
  /** The last page couldn't be had. */
  failed = false;
  /** The open bucket. */
  currentPurchase: number | null;

  private readonly cart = inject(Cart);
  private readonly dataLayer = inject(DataLayer);
  private readonly offers = inject(Offers);

  constructor(private readonly options: SpecialPagesOptions) {
    const [events, destroyed] = [inject(Events), inject(DestroyRef)];
    const { name, currentPurchase, onChange } = options;
    this.currentPurchase = currentPurchase;
    this.count('Dialog', 'Open', name);
    events.on(
      'cart.lines.add',
      ({ lines, isSecondTime }) => {
        // The delivery's line comes by itself, and some lines with the server's answer.
        const isOwn = isSecondTime === undefined && lines.some(({ product }) => product.productId);
        if (isOwn) this.count('Button', 'Click', `Add Items from ${name}`);
      },
      destroyed,
    );
    events.on('cart.lines.add', () => this.link(), destroyed);
    events.on('cart.lines.remove', () => this.link(), destroyed);
    events.on('cart.update.complete', () => this.special && onChange(false), destroyed);
    const kept = inject(OpenDialog).keep('pages', (): Kept => {
      const { special, items, total, gifts, currentPurchase } = this;
      return { special, items, total, gifts, currentPurchase };
    });
    if (kept?.special) {
      Object.assign(this, kept);
      // Whoever makes the list has to have it first.
      queueMicrotask(() => onChange(false));
    } else void this.more();
  }

  /** All is here. Buckets have their products with them. */
  get isComplete(): boolean {
    return this.items.length === this.total || !!this.special?.hasMultipleBuckets;
  }

  /** The next page, if there is one and none is on its way. */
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
      // An answer without products would be asked for without end.
      this.total = page.products.length ? page.total : this.items.length;
      setProductIndexPosition(page.products);
      this.items = [...this.items, ...page.products];
      // Later pages may bring them again, or not.
      const more = page === gifts ? [] : (gifts?.products ?? []);
      this.gifts = [...new Map([...this.gifts, ...more].map(gift => [gift.id, gift])).values()];
      this.link();
      this.options.onChange(true);
      const { description: name, frontendImageUrl: image } = special;
      this.dataLayer.push(EVENTS.VIEW_PROMOTION, { promotion: { id, name, image }, data: { type: undefined } });
      this.dataLayer.push(EVENTS.VIEW_ITEM_LIST, { products: page.products });
    } catch (failure) {
      this.failed = !isGone(failure);
      if (!this.failed) {
        this.total = this.items.length;
        this.options.onGone?.();
      }
    }
    this.loading = false;
  }

  /** A product may stand in several buckets, and what is shown of it must agree. */
  private link(): void {
    const buckets = this.special?.levels?.flatMap(({ purchases = [] }) => purchases) ?? [];
    this.cart.getProducts([...this.items, ...this.gifts, ...buckets.flatMap(({ esProducts = [] }) => esProducts)]);
  }

  togglePurchase(index: number): void {
    this.currentPurchase = this.currentPurchase === index ? null : index;
  }

  /** Finds out how far the cart is with the buckets. */
  fill(): Buckets {
    const buckets = fillBuckets(this.special!, this.cart.getLines(), this.currentPurchase);
    this.currentPurchase = buckets.current;
    return buckets;
  }

  private count(category: string, action: string, label: string): void {
    this.dataLayer.push(EVENTS.SELECT_CONTENT, { data: { category, action, label } });
  }
}
