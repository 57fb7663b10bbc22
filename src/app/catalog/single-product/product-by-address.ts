import { inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import type { Product } from '../../product/product';
import { Api } from '../../frame/api/api';
import { isOutage } from '../../frame/api/outage';
import { getOrOfferRetry } from '../../frame/dialogs/offer-retry';
import { MDesign } from '../../frame/dialogs/m-design';
import type { UrlParam } from '../../frame/dialogs/url-dialogs';
import { ProductPage, productRequest } from '../lists/search-params';

type Named = UrlParam & { savedParamData: unknown };

/** Returns the product that the URL names. If there is none, shows an alert, opens the home screen, and rejects. */
export async function loadProductOrGoHome(named: Named): Promise<Product> {
  const [api, design, state] = [inject(Api), inject(MDesign), inject(StateService)];
  const isStillInUrl = () => String(state.params[named.paramName]) === named.paramValue;
  const product = await getOrOfferRetry(design, isStillInUrl, () => findProduct(api, named)).catch(failure => {
    if (isOutage(failure)) throw failure;
  });
  if (product) return product;
  if (isStillInUrl()) void design.alert('Product not found').then(() => state.go('app.home'));
  throw new Error('Product not found');
}

/**
 * Finds the product by the retailer's id or by the catalogue-wide id. If the shopper has tapped the product, its data
 * are usually known already, and aren't loaded again.
 */
async function findProduct(api: Api, { paramName, paramValue, savedParamData }: Named): Promise<Product | undefined> {
  const id = Number(paramValue);
  const saved = savedParamData as Product | undefined;
  const request = productRequest(paramName, id);
  if (paramName === 'product') return saved?.id === id ? saved : api.request(request, { fireAndForgot: true });
  if (saved?.productId === id) return saved;
  const { total, products } = await api.request<ProductPage>(request, { fireAndForgot: true });
  return total === 1 ? products[0] : undefined;
}
