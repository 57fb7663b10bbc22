import { Location } from '@angular/common';
import { EnvironmentProviders, Injector, Provider, inject, provideAppInitializer } from '@angular/core';
import type { Product } from '../product/product';
import { ChosenArea } from '../areas/chosen-area';
import { Config } from '../frame/config/config';
import { wait } from '../frame/wait';
import { idle, loadWithRetries } from '../frame/later';
import { UrlParam, showUrlDialog, provideUrlDialog } from '../frame/dialogs/url-dialogs';
import { quietly } from '../frame/quietly';
import type { ExternalCart } from './external-cart/external-cart-service';
import { HomeItems } from './home/home-items';
import { loadProductOrGoHome } from './single-product/product-by-address';
import { Tree } from './categories/tree';
import { isValidRecipeQuery, loadRecipeFromUrl } from './recipes/recipe-by-address';
import type { Recipe } from './recipes/recipe';
import { addIngredientsFromLink } from './recipes/linked-ingredients';

const isNumericParam = ({ paramValue }: UrlParam) => paramValue !== '' && Number.isFinite(Number(paramValue));

declare module '../frame/events' {
  interface AppEvents {
    /** The URL now names another product. The open product dialog switches to it. */
    'dialogProduct.change': Product;
    /**
     * The URL now names another special. The open dialog of a special switches to it. Carries the id of that special.
     */
    'dialogSpecial.change': string;
  }
}

/** What this folder adds to the app: dialogs that open from a URL, and work to do when the app starts. */
export const setup: (Provider | EnvironmentProviders)[] = [
  provideUrlDialog<Product>({
    queryParams: ['catalogProduct', 'product'],
    dataQueryParams: ['menuProduct'],
    canShow: isNumericParam,
    paramResolve: loadProductOrGoHome,
    comesFirst: true,
    paramChangedEventName: 'dialogProduct.change',
    show: ({ value, params: { menuProduct } }) =>
      showUrlDialog({
        load: () => import('./single-product/single-product').then(m => m.SingleProductCtrl),
        inputs: { product: value, menuProduct: menuProduct === 'true' },
        fullscreen: true,
      }),
  }),
  provideUrlDialog<Recipe>({
    queryParams: ['recipe'],
    dataQueryParams: ['showProductsOnly'],
    canShow: ({ paramValue }) => isValidRecipeQuery(paramValue),
    paramResolve: loadRecipeFromUrl,
    show: ({ value, params: { showProductsOnly } }) =>
      showUrlDialog({
        load: () => import('./recipes/single-recipe/single-recipe').then(m => m.SingleRecipeCtrl),
        inputs: { recipe: value, showProductsOnly: ['true', '1'].includes(showProductsOnly) },
        fullscreen: 'fitting',
      }),
  }),
  provideUrlDialog<ExternalCart>({
    queryParams: ['externalCart'],
    dataQueryParams: ['externalName'],
    canShow: ({ paramValue }) => !!paramValue,
    paramResolve: async ({ paramValue }) => {
      const injector = inject(Injector);
      const { ExternalCartService } = await loadWithRetries(() => import('./external-cart/external-cart-service'));
      return injector.get(ExternalCartService).createProductsList(paramValue);
    },
    show: ({ value, params: { externalName } }) =>
      showUrlDialog({
        load: () => import('./external-cart/external-cart').then(m => m.ExternalCartCtrl),
        inputs: { externalCartLines: value, externalName },
        fullscreen: 'fitting',
      }),
  }),
  provideUrlDialog({
    queryParams: ['special'],
    dataQueryParams: ['showFrom'],
    canShow: isNumericParam,
    // Waits until the shopper's branch is known, because specials belong to a branch. Before that, this dialog would
    // only cover the dialog that asks for the area.
    paramResolve: async ({ paramValue }) => {
      await inject(ChosenArea).waitForBranchId();
      return paramValue;
    },
    comesFirst: true,
    paramChangedEventName: 'dialogSpecial.change',
    show: ({ value, params: { showFrom } }) =>
      showUrlDialog({
        load: () => import('./specials/special-details/special-dialog').then(m => m.SpecialDialog),
        inputs: { specialId: Number(value), showProductsFrom: showFrom },
        fullscreen: 'fitting',
      }),
  }),
  provideAppInitializer(() => {
    if (!/^\/?(\?|$)/.test(inject(Location).path())) return undefined;
    const asked = inject(HomeItems).preloadStrips();
    // Delays the start by about 50 ms at most, so that the home screen is drawn only once, with its products.
    // In a browser, `first-requests.ts` has usually sent these requests already, so most responses arrive in that time.
    return Promise.race([quietly(asked), wait(0).then(() => wait(50))]);
  }),
  provideAppInitializer(addIngredientsFromLink),
  provideAppInitializer(() => {
    const [config, tree] = [inject(Config), inject(Tree)];
    // Loads the category tree in advance. If that fails, the code that needs the tree requests it again.
    void config
      .waitForInit()
      .then(idle)
      .then(() => quietly(tree.getTree()));
  }),
];
