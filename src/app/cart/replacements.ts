import { Injectable, inject } from '@angular/core';
import { ChosenArea } from '../areas/chosen-area';
import { Session } from '../account/session';
import { Api } from '../frame/api/api';
import { Config } from '../frame/config/config';
import { MDesign } from '../frame/dialogs/m-design';
import { quietly } from '../frame/quietly';
import type { Product } from '../product/product';
import { CartLines } from './cart-lines';
import { sameAmount } from './same-amount';
import { Stocked, isEligibleForReplacementSuggestions, isEnableSuggestion, split } from './stock';
import type { CartLine } from './types';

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
  private readonly design = inject(MDesign);
  private readonly held = inject(CartLines);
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
    const answer = (await quietly(this.getReplacementSuggestions(ids, []))) ?? [];
    for (const { id, suggestions } of answer.filter(each => each.suggestions?.length)) {
      for (const product of missing.filter(each => each.id === id)) {
        product.showReplacementLabel = true;
        product._suggestions = suggestions;
      }
    }
  }

  /** Fetches what there is in place of those products of lines that are out of stock. */
  async setCartLineReplacements(entries: Record<string, Stocked> | Stocked[]): Promise<void> {
    const missing = Object.values(entries).filter(isEligibleForReplacementSuggestions);
    if (!missing.length) return;
    const products = new Map(missing.map(({ product }) => [product!.id, product!]));
    const inCart = this.held.all.map(({ product }) => product.id);
    const answer = this.getReplacementSuggestions(
      [...products.keys()] as number[],
      inCart.filter(id => typeof id === 'number'),
    );
    const found = new Map((await answer.catch(() => []))?.map(({ id, suggestions }) => [id, suggestions]));
    for (const { product } of missing) {
      const suggestions = found.get(product!.id as number) ?? [];
      if (suggestions[0]?.id) product!._suggestions = suggestions;
      else delete product!._suggestions;
    }
  }

  /** Offers what there is in place of a product that is out of stock, or of a line of it. `skip` does nothing. */
  showSuggestionsDialog(missing: Stocked | Product, event?: Event, skip?: boolean): Promise<unknown> | undefined {
    const [{ quantity, soldBy, isCase } = {}, product] = split(missing);
    if (skip || !product || !isEnableSuggestion(product)) return undefined;
    product.wanted = { quantity, soldBy, isCase };
    event?.stopPropagation();
    const load = () => import('../catalog/single-product/product-suggestions').then(m => m.ProductSuggestions);
    return quietly(this.design.dialog({ load, inputs: { product }, multiple: true }));
  }

  /** A replacement comes in the amount of what it replaces; undefined for other products. */
  amountOf(product: Product): number | undefined {
    const { oosProduct: missing } = product;
    const line = missing && (this.lineOf(missing) ?? { product: missing, ...missing.wanted });
    return line && sameAmount(line, { product, soldBy: product.soldBy, isCase: product.isCaseMode });
  }

  /** Records that the shopper took this product, if it is in the cart. Answers the line that it replaces. */
  async approve(product: Product): Promise<CartLine | undefined> {
    const { oosProduct: missing } = product;
    // What was added just now is in the cart then.
    await this.held.locals();
    if (!missing || !this.held.getLines().some(line => line.product.id === product.id)) return undefined;
    const suggestions = [{ id: product.id as number, approved: true as const }];
    quietly(this.updateReplacementSuggestions([{ id: missing.id as number, suggestions }]));
    const line = this.lineOf(missing);
    if (line) for (const each of [product, ...(missing.offered ?? [])]) delete each.oosProduct;
    return line;
  }

  private lineOf(missing: Product): CartLine | undefined {
    return this.held.getLines().findLast(each => each.product.id === missing.id) ?? this.held.getProductLine(missing);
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
    const http = { method: 'POST', url, params: { branchId, ...params }, data };
    return (await this.api.request<T | null>(http, { fireAndForgot: true })) || undefined;
  }
}
