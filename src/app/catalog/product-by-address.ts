import { inject } from '@angular/core';
import type { Product } from '../cart/product';
import { Api } from '../frame/api/api';
import type { UrlParam } from '../frame/dialogs/url-dialogs';
import type { ProductPage } from './search-params';

const PRODUCTS = '/v2/retailers/:rid/branches/:bid/products';

/** The product that the address names by the retailer's id or the catalogue's; the one tapped needn't be fetched. */
export async function productByAddress(named: UrlParam & { savedParamData: unknown }): Promise<Product> {
  const api = inject(Api);
  const id = Number(named.paramValue);
  const saved = named.savedParamData as Product | undefined;
  if (named.paramName === 'product') {
    return saved?.id === id ? saved : api.request({ url: `${PRODUCTS}/${id}` }, { fireAndForgot: true });
  }
  if (saved?.productId === id) return saved;
  const params = { catalogProductId: id };
  const { total, products } = await api.request<ProductPage>({ url: PRODUCTS, params }, { fireAndForgot: true });
  if (total !== 1) throw new Error('Product not found');
  return products[0];
}
