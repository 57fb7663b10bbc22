import { Injectable, inject } from '@angular/core';
import { ChosenArea } from '../areas/chosen-area';
import { Session } from '../account/session';
import { Api } from '../frame/api/api';
import { Config } from '../frame/config/config';
import { MDesign } from '../frame/dialogs/m-design';
import { quietly } from '../frame/quietly';
import type { Product } from '../product/product';
import { CartLines } from './cart-lines';
import { equivalentQuantity } from './same-amount';
import { Stocked, isEligibleForReplacementSuggestions, isEnableSuggestion, lineAndProduct } from './stock';
import type { CartLine } from './types';

/** The replacements (`suggestions`) for the out-of-stock product with this `id`. */
export interface ReplacementSuggestion<P> {
  id: number;
  suggestions: P[];
}

/** Loads replacements for products that are out of stock, and reports which ones the shopper takes. */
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
    return this.requestIfLoggedIn('/getReplacements', productIds, { productIds, excludeIds });
  }

  /** Tells the back end which replacements the shopper has taken. */
  updateReplacementSuggestions(selections: ReplacementSuggestion<{ id: number; approved: true }>[]): Promise<unknown> {
    return this.requestIfLoggedIn('', selections, { selections }, { userId: this.session.getUserLoginData()?.uid });
  }

  /** Loads replacements for those products that are out of stock, and stores them on the products. */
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

  /** Loads replacements for those lines whose product isn't available, and stores them on the products. */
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

  /**
   * Opens a dialog with the replacements for a product that is out of stock, or for a line of it. Does nothing if there
   * are none, or if `skip` is true.
   */
  showSuggestionsDialog(missing: Stocked | Product, event?: Event, skip?: boolean): Promise<unknown> | undefined {
    const [{ quantity, soldBy, isCase } = {}, product] = lineAndProduct(missing);
    if (skip || !product || !isEnableSuggestion(product)) return undefined;
    product.wanted = { quantity, soldBy, isCase };
    event?.stopPropagation();
    const load = () => import('../catalog/single-product/product-suggestions').then(m => m.ProductSuggestions);
    return quietly(this.design.dialog({ load, inputs: { product }, multiple: true }));
  }

  /**
   * Returns how much of a replacement to add, so that it comes close to the quantity of the missing product. Returns
   * undefined if that isn't known, or if `product` isn't a replacement.
   */
  replacementQuantity(product: Product): number | undefined {
    const { oosProduct: missing } = product;
    const line = missing && (this.findLineOf(missing) ?? { product: missing, ...missing.wanted });
    return line && equivalentQuantity(line, { product, soldBy: product.soldBy, isCase: product.isCaseMode });
  }

  /**
   * If `product` is a replacement and in the cart, tells the back end that the shopper has taken it. Returns the cart's
   * line of the missing product, if there is one.
   */
  async reportTakenReplacement(product: Product): Promise<CartLine | undefined> {
    const { oosProduct: missing } = product;
    // Waits until a product that was added just now is in the cart.
    await this.held.loadLocals();
    if (!missing || !this.held.getLines().some(line => line.product.id === product.id)) return undefined;
    const suggestions = [{ id: product.id as number, approved: true as const }];
    quietly(this.updateReplacementSuggestions([{ id: missing.id as number, suggestions }]));
    const line = this.findLineOf(missing);
    if (line) for (const each of [product, ...(missing.offered ?? [])]) delete each.oosProduct;
    return line;
  }

  private findLineOf(missing: Product): CartLine | undefined {
    return this.held.getLines().findLast(each => each.product.id === missing.id) ?? this.held.getProductLine(missing);
  }

  private async requestIfLoggedIn<T>(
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
