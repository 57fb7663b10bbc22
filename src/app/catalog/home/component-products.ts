import type { Product } from '../../product/product';
import type { Api } from '../../frame/api/api';
import { merged, tryParseJson } from '../../frame/json';
import { quietly } from '../../frame/quietly';
import type { HomePageComponent } from './home-component';
import { PRODUCTS, ProductPage, SearchFilters } from '../lists/search-params';

/** How many more of the retailer's chosen products to request than needed, because some may no longer exist. */
const SPARE = 2;

/** The products of a component on the home screen: the results of its search, or else those that the retailer chose. */
export class ComponentProducts {
  private readonly search: { filters?: SearchFilters; query?: string } | null;
  private pending: number[] = [];
  private loaded: Product[] = [];
  private last: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly api: Pick<Api, 'request'>,
    private readonly component: HomePageComponent,
  ) {
    this.search = tryParseJson(component.productsFilters, null);
    this.reset();
  }

  /** Returns a page of products. If `filters` and the component's own filters conflict, `filters` win. */
  get(from: number, size: number, filters: SearchFilters): Promise<ProductPage> {
    const { filters: own, query } = this.search ?? {};
    if (own || query) {
      return this.requestProducts({ from, size, filters: mergeFilters(own ?? {}, filters), ...(query && { query }) });
    }
    const page = this.last.then(() => this.getChosenProducts(from, size, filters));
    this.last = quietly(page);
    return page;
  }

  reset(): void {
    this.pending = [...(this.component.productIds ?? [])];
    this.loaded = [];
  }

  private async getChosenProducts(from: number, size: number, filters: SearchFilters): Promise<ProductPage> {
    while (this.loaded.length < from + size && this.pending.length) {
      const ids = this.pending.slice(0, size + SPARE);
      const byId = merged(filters, { must: { term: { id: ids } } });
      const { products } = await this.requestProducts({ from: 0, size: ids.length, filters: byId });
      this.loaded.push(...ids.flatMap(id => products.find(product => product.id === id) ?? []));
      this.pending.splice(0, ids.length);
    }
    const total = this.loaded.length + this.pending.length;
    return { products: this.loaded.slice(from, from + size), total };
  }

  private requestProducts(params: Record<string, unknown>): Promise<ProductPage> {
    return this.api.request({ url: PRODUCTS, params }, { fireAndForgot: true });
  }
}

/** Merges the filters. Products have to meet the conditions in the lists of both. */
function mergeFilters(own: SearchFilters, given: SearchFilters): SearchFilters {
  const all: SearchFilters = merged(own, given);
  // `merged` replaces the entries of one list by those of the other.
  const join = (list: 'exists' | 'filters') => {
    const joined = [own, given].flatMap(({ must }): unknown[] => must?.[list] ?? []);
    return joined.length && { [list]: joined };
  };
  return { ...all, must: { ...all.must, ...join('exists'), ...join('filters') } };
}
