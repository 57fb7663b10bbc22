import { inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import type { Product } from '../../product/product';
import { Api } from '../../frame/api/api';
import { isOutage } from '../../frame/api/outage';
import { withRetries } from '../../frame/dialogs/offer-retry';
import { MDesign } from '../../frame/dialogs/m-design';
import type { UrlParam } from '../../frame/dialogs/url-dialogs';
import { ProductPage, productRequest } from '../lists/search-params';

type Named = UrlParam & { savedParamData: unknown };

/** The product that the address names. Where the back end has nothing to show for it, the shopper is told. */
export async function productByAddress(named: Named): Promise<Product> {
  const [api, design, state] = [inject(Api), inject(MDesign), inject(StateService)];
  const isWanted = () => String(state.params[named.paramName]) === named.paramValue;
  const product = await withRetries(design, isWanted, () => find(api, named)).catch(failure => {
    if (isOutage(failure)) throw failure;
  });
  if (product) return product;
  if (isWanted()) void design.alert('Product not found').then(() => state.go('app.home'));
  throw new Error('Product not found');
}

/** By the retailer's id or the catalogue's. The one tapped needn't be fetched. */
async function find(api: Api, { paramName, paramValue, savedParamData }: Named): Promise<Product | undefined> {
  const id = Number(paramValue);
  const saved = savedParamData as Product | undefined;
  const request = productRequest(paramName, id);
  if (paramName === 'product') return saved?.id === id ? saved : api.request(request, { fireAndForgot: true });
  if (saved?.productId === id) return saved;
  const { total, products } = await api.request<ProductPage>(request, { fireAndForgot: true });
  return total === 1 ? products[0] : undefined;
}
