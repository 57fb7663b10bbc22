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

/** Loads specials and their categories. */
@Injectable({ providedIn: 'root' })
export class Offers {
  private readonly api = inject(Api);
  private readonly config = inject(Config);
  private readonly tagClauses = inject(TagClauses);
  private categories: SpecialCategory[] = [];
  private first?: Promise<Special[]>;

  /** Loads a page of the specials that are valid now. `params` override the default values. */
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

  /** Returns an array with the first special, or an empty one if there are no specials. It is cached for a minute. */
  getFirstSpecials(): Promise<Special[]> {
    if (!this.first) {
      const dropCached = () => void (this.first = undefined);
      this.first = this.getOffers({ from: 0, size: 1 }, { fireAndForgot: true }).then(({ specials = [] }) => specials);
      this.first.then(() => setTimeout(dropCached, HELD_MS), dropCached);
    }
    return this.first;
  }

  /** Limits a request for specials to certain product tags, if the shopper filters the whole shop by tags. */
  prepareSearchParams<T extends SearchParams>(params: T): Promise<T> {
    return this.tagClauses.parsePermanentProductTags(params, true);
  }
}
