import { DestroyRef, inject } from '@angular/core';
import { User } from '../account/user';
import { Cart } from '../cart/cart';
import type { Product } from '../cart/product';
import type { CartLine } from '../cart/types';
import { Events } from '../frame/events';
import { Places } from '../frame/routing/places';
import { SingleOperationQueue } from '../frame/single-operation-queue';
import { ListEntry, isProduct } from './bumper';
import { Bumpers } from './bumpers';
import { PermanentFilters } from './permanent-filters';
import type { ProductPage } from './search-params';

/** What is worth keeping while the shopper is elsewhere. */
interface Kept {
  products: ListEntry[];
  received: number;
  total?: number;
  ended: boolean;
  filteredBy: string;
}

export const PAGE_SIZE = 20;

/**
 * The products of a screen, which grow page by page. The screen makes it where it may call `inject()`, and says how a
 * page is got. Coming back to the screen, the shopper finds the same list.
 */
export class ProductPages {
  /** One list until the next `reset`. */
  products: ListEntry[] = [];
  /** As the last answer said. */
  total?: number;
  /** Also until the screen starts it. */
  loading = true;
  /** The last page couldn't be got. */
  failed = false;

  private readonly bumpers = inject(Bumpers);
  private readonly cart = inject(Cart);
  private readonly permanent = inject(PermanentFilters);
  private readonly user = inject(User);
  private readonly queue = new SingleOperationQueue<void>();
  private received = 0;
  private ended = false;
  /** Grows with every reset: what was asked for before it doesn't belong to the list any more. */
  private era = 0;

  constructor(private readonly getPage: (from: number) => Promise<ProductPage>) {
    const [destroyed, events, places] = [inject(DestroyRef), inject(Events), inject(Places)];
    const refresh = ({ lines }: { lines: CartLine[] }) => {
      const ids = new Set(lines.map(({ product }) => product.id));
      this.cart.getProducts(this.catalogProducts.filter(({ id }) => ids.has(id)));
    };
    events.on('cart.lines.add', refresh, destroyed);
    events.on('cart.lines.remove', refresh, destroyed);
    events.on('vertical-scroll-end', () => void this.more(), destroyed);
    destroyed.onDestroy(() => this.era++);
    places.keep((): Kept | undefined => this.keep(), destroyed);
    this.restore(places.kept as Kept | undefined);
  }

  /** The filtered list has nothing in it. */
  get noProducts(): boolean {
    return this.total === 0 && !this.loading;
  }

  /** Without the bumpers. */
  get catalogProducts(): Product[] {
    return this.products.filter(isProduct);
  }

  /** The first page, unless the shopper came back to a list that is here already. */
  start(): Promise<void> | undefined {
    return this.products.length ? undefined : this.reset();
  }

  /** The next page, if there is one and none is on its way. */
  async more(): Promise<void> {
    if (!this.loading && !this.ended) await this.load();
  }

  /** Begins anew, with what the shopper wants now. */
  reset(): Promise<void> {
    this.era++;
    this.products = [];
    this.received = 0;
    this.total = undefined;
    this.ended = false;
    this.loading = true;
    return this.queue.do(() => this.load());
  }

  private async load(): Promise<void> {
    const { era } = this;
    this.loading = true;
    this.failed = false;
    try {
      const page = await this.getPage(this.received);
      if (era === this.era) this.add(page);
    } catch {
      // The shopper has been told.
      if (era === this.era) this.failed = true;
    }
    if (era === this.era) this.loading = false;
  }

  private add({ total, products }: ProductPage): void {
    this.total = total;
    this.ended = !products.length;
    const page: ListEntry[] = this.cart.getProducts(products);
    products.forEach((product, index) => this.number(product, index, products.length));
    this.received += products.length;
    this.bumpers.handleProductsBumpers(this.products, page);
    this.products.push(...page);
    void this.user.injectSuggestionsForProducts(products as (Product & { id: number })[]);
  }

  /** Its place in the page and in the list, and the way to its neighbours. */
  private number(product: Product, index: number, total: number): void {
    product.indexPosition = index + 1;
    if (!product.productId) return;
    const at = (position: number) => {
      const neighbour = this.catalogProducts[position];
      return neighbour?.productId ? neighbour : undefined;
    };
    product.itemsData = {
      next: position => at(position + 1),
      previous: position => at(position - 1),
      total,
      index,
      realIndex: this.received + index,
    };
  }

  private keep(): Kept | undefined {
    const { products, received, total, ended } = this;
    return products.length ? { products, received, total, ended, filteredBy: this.filteredBy } : undefined;
  }

  private restore(kept: Kept | undefined): void {
    if (kept?.filteredBy !== this.filteredBy) return;
    const { products, received, total, ended } = kept;
    Object.assign(this, { products, received, total, ended, loading: false });
    this.cart.getProducts(this.catalogProducts);
  }

  private get filteredBy(): string {
    return String(this.permanent.productTags);
  }
}
