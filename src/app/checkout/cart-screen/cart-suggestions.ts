import { Component, inject } from '@angular/core';
import { PagedProducts } from '../../catalog/lists/paged-products';
import { ProductPages } from '../../catalog/lists/product-pages';
import { Products } from '../../catalog/lists/products';
import { ProductPage, searchFilters } from '../../catalog/lists/search-params';
import { Api } from '../../frame/api/api';
import { Config } from '../../frame/config/config';
import { TranslatePipe } from '../../frame/filters/translate';

const PAGE_SIZE = 10;

/** Suggests products for an empty cart. */
@Component({
  selector: 'qv-cart-suggestions',
  imports: [PagedProducts, TranslatePipe],
  template: `
    @if (pages.items.length) {
      <h2>{{ 'suggestions_dialog_header_4' | translate }}</h2>
      <paged-products [pages]="pages" source="Cart" />
    }
  `,
  styles: `
    :host {
      display: block;
      padding: var(--s3);
    }

    h2 {
      margin-block-end: var(--s3);
      font-size: var(--size-m);
    }
  `,
})
export class CartSuggestions {
  private readonly api = inject(Api);
  private readonly config = inject(Config);
  private readonly products = inject(Products);
  protected readonly pages = new ProductPages(from => this.getPage(from));

  constructor() {
    void this.pages.start();
  }

  private async getPage(from: number): Promise<ProductPage> {
    const filters = searchFilters(this.config.retailer?.settings);
    Object.assign(filters.must!.term!, { isSuggested: true });
    const params = await this.products.prepareSearchParams({ filters, from, size: PAGE_SIZE });
    return this.api.request({ url: '/v2/retailers/:rid/branches/:bid/products', params }, { fireAndForgot: true });
  }
}
