import { DestroyRef, Injectable, inject } from '@angular/core';
import { Api } from '../../frame/api/api';
import { retryOutages } from '../../frame/api/at-last';
import type { ApiOptions } from '../../frame/api/types';
import { Config } from '../../frame/config/config';
import { merged } from '../../frame/json';
import { TagClauses } from '../filters/tag-clauses';
import { SPECIALS, offerRequest, offersRequest, runningOffersFilter } from './offers-request';
import type { FilterOptions, ProductPage, SearchParams, SpecialPage } from '../lists/search-params';
import type { Special } from '../../product/special';

export interface SpecialCategory {
  id: number;
  name: string;
  totalSpecials?: number;
}

/** A special with a page of its products. */
export interface SpecialAnswer {
  special: Special;
  products: ProductPage;
  gifts?: ProductPage;
}

const HELD_MS = 60_000;

/** Loads the specials that are valid now. */
@Injectable({ providedIn: 'root' })
export class Offers {
  private readonly api = inject(Api);
  private readonly config = inject(Config);
  private readonly tagClauses = inject(TagClauses);
  private categories: SpecialCategory[] = [];
  private first?: Promise<Special[]>;

  /** Loads a page of specials. `params` override the default values. */
  getOffers(params: SearchParams = {}, apiOptions?: ApiOptions): Promise<SpecialPage> {
    return this.api.request(offersRequest(params, this.config), apiOptions);
  }

  getOffer(id: number, params: Record<string, unknown> = {}, apiOptions?: ApiOptions): Promise<SpecialAnswer> {
    return this.api.request(offerRequest(id, params), apiOptions);
  }

  /** Loads the filters for the list of specials. Retries after an outage, until `until` is destroyed. */
  getFilters(until: DestroyRef, params: SearchParams = {}): Promise<FilterOptions> {
    const base = { filters: runningOffersFilter(this.config), sort: [{ priority: 'desc' }, { id: 'desc' }] };
    const http = { url: `${SPECIALS}/filters`, params: merged(base, params) };
    return retryOutages(
      () => this.api.request(http, { fireAndForgot: true }),
      () => !until.destroyed,
    );
  }

  /** Loads the categories of specials. With `useCache`, returns those that were loaded before, if there are any. */
  async getSpecialCategories(useCache = false): Promise<SpecialCategory[]> {
    if (useCache && this.categories.length) return this.categories;
    const url = '/v2/retailers/:rid/specials/categories';
    const answer = await this.api.request<{ specialCategories?: SpecialCategory[] }>({ url }, { ownLoading: true });
    return (this.categories = answer.specialCategories ?? []);
  }

  /** Returns an array with only the first special. It is cached for a minute. */
  getFirstSpecials(): Promise<Special[]> {
    if (!this.first) {
      const dropCached = () => void (this.first = undefined);
      this.first = this.getOffers({ from: 0, size: 1 }, { fireAndForgot: true }).then(({ specials = [] }) => specials);
      this.first.then(() => setTimeout(dropCached, HELD_MS), dropCached);
    }
    return this.first;
  }

  /** Adds the product tags by which the shopper filters the whole shop to the search parameters. */
  prepareSearchParams<T extends SearchParams>(params: T): Promise<T> {
    return this.tagClauses.parsePermanentProductTags(params, true);
  }
}
