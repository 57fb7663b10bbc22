import { Injectable, inject } from '@angular/core';
import { ChosenArea } from '../areas/chosen-area';
import { Session } from '../account/session';
import { Api } from '../frame/api/api';
import { Config } from '../frame/config/config';
import type { Product } from '../product/product';

/** Products offered in place of one that is out of stock. */
export interface ReplacementSuggestion<P> {
  id: number;
  suggestions: P[];
}

/** What shoppers may take in place of products that are out of stock. */
@Injectable({ providedIn: 'root' })
export class Replacements {
  private readonly api = inject(Api);
  private readonly chosen = inject(ChosenArea);
  private readonly config = inject(Config);
  private readonly session = inject(Session);

  getReplacementSuggestions(
    productIds: number[],
    excludeIds: number[],
  ): Promise<ReplacementSuggestion<Product>[] | undefined> {
    return this.request('/getReplacements', productIds, { productIds, excludeIds });
  }

  /** Records which replacements the shopper took. */
  updateReplacementSuggestions(selections: ReplacementSuggestion<{ id: number; approved: true }>[]): Promise<unknown> {
    return this.request('', selections, { selections }, { userId: this.session.getUserLoginData()?.uid });
  }

  /** Marks the products that are out of stock and have replacements. */
  async injectSuggestionsForProducts(products: Product[]): Promise<void> {
    if (!this.config.retailer?.settings.enablePersonalReplacement) return;
    const missing = products.filter(({ branch }) => branch?.isOutOfStock);
    const ids = missing.map(({ id }) => id as number);
    const answer = (await this.getReplacementSuggestions(ids, []).catch(() => undefined)) ?? [];
    for (const { id, suggestions } of answer.filter(each => each.suggestions?.length)) {
      for (const product of missing.filter(each => each.id === id)) {
        product.showReplacementLabel = true;
        product._suggestions = suggestions;
      }
    }
  }

  private async request<T>(
    path: string,
    wanted: unknown[],
    data: Record<string, unknown>,
    params?: Record<string, unknown>,
  ): Promise<T | undefined> {
    const isLoggedIn = !!this.session.getUserLoginData()?.uid;
    const branchId = await this.chosen.waitForBranchId();
    if (!isLoggedIn || !wanted.length) return undefined;
    const url = '/v2/retailers/:rid/users/:uid/replacement-suggestions' + path;
    return this.api.request<T>({ method: 'POST', url, params: { branchId, ...params }, data }, { fireAndForgot: true });
  }
}
