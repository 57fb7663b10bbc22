import { Location } from '@angular/common';
import { EnvironmentProviders, Injector, Provider, inject, provideAppInitializer } from '@angular/core';
import type { Product } from '../product/product';
import { ChosenArea } from '../areas/chosen-area';
import { Config } from '../frame/config/config';
import { wait } from '../frame/wait';
import { idle, insist } from '../frame/later';
import { UrlParam, showLinked, urlDialog } from '../frame/dialogs/url-dialogs';
import { quietly } from '../frame/quietly';
import type { ExternalCart } from './external-cart/external-cart-service';
import { HomeItems } from './home/home-items';
import { productByAddress } from './single-product/product-by-address';
import { Tree } from './categories/tree';
import { isValidRecipeQuery, recipeByAddress } from './recipes/recipe-by-address';
import type { Recipe } from './recipes/recipe';
import { addLinkedIngredients } from './recipes/linked-ingredients';

const isNumber = ({ paramValue }: UrlParam) => paramValue !== '' && Number.isFinite(Number(paramValue));

declare module '../frame/events' {
  interface AppEvents {
    /** The URL now names another product. The open product dialog switches to it. */
    'dialogProduct.change': Product;
    /** The URL now names another special, by this id. The open dialog of a special switches to it. */
    'dialogSpecial.change': string;
  }
}

/** What this folder adds to the app: dialogs that URLs open, and work at the start. */
export const setup: (Provider | EnvironmentProviders)[] = [
  urlDialog<Product>({
    queryParams: ['catalogProduct', 'product'],
    dataQueryParams: ['menuProduct'],
    canShow: isNumber,
    paramResolve: productByAddress,
    comesFirst: true,
    paramChangedEventName: 'dialogProduct.change',
    show: ({ value, params: { menuProduct } }) =>
      showLinked({
        load: () => import('./single-product/single-product').then(m => m.SingleProductCtrl),
        inputs: { product: value, menuProduct: menuProduct === 'true' },
        fullscreen: true,
      }),
  }),
  urlDialog<Recipe>({
    queryParams: ['recipe'],
    dataQueryParams: ['showProductsOnly'],
    canShow: ({ paramValue }) => isValidRecipeQuery(paramValue),
    paramResolve: recipeByAddress,
    show: ({ value, params: { showProductsOnly } }) =>
      showLinked({
        load: () => import('./recipes/single-recipe/single-recipe').then(m => m.SingleRecipeCtrl),
        inputs: { recipe: value, showProductsOnly: ['true', '1'].includes(showProductsOnly) },
        fullscreen: 'fitting',
      }),
  }),
  urlDialog<ExternalCart>({
    queryParams: ['externalCart'],
    dataQueryParams: ['externalName'],
    canShow: ({ paramValue }) => !!paramValue,
    paramResolve: async ({ paramValue }) => {
      const injector = inject(Injector);
      const { ExternalCartService } = await insist(() => import('./external-cart/external-cart-service'));
      return injector.get(ExternalCartService).createProductsList(paramValue);
    },
    show: ({ value, params: { externalName } }) =>
      showLinked({
        load: () => import('./external-cart/external-cart').then(m => m.ExternalCartCtrl),
        inputs: { externalCartLines: value, externalName },
        fullscreen: 'fitting',
      }),
  }),
  urlDialog({
    queryParams: ['special'],
    dataQueryParams: ['showFrom'],
    canShow: isNumber,
    // Specials belong to a branch. Until it is known, this dialog would only cover the one that asks for the area.
    paramResolve: async ({ paramValue }) => {
      await inject(ChosenArea).waitForBranchId();
      return paramValue;
    },
    comesFirst: true,
    paramChangedEventName: 'dialogSpecial.change',
    show: ({ value, params: { showFrom } }) =>
      showLinked({
        load: () => import('./specials/special-details/special-dialog').then(m => m.SpecialDialog),
        inputs: { specialId: Number(value), showProductsFrom: showFrom },
        fullscreen: 'fitting',
      }),
  }),
  provideAppInitializer(() => {
    if (!/^\/?(\?|$)/.test(inject(Location).path())) return undefined;
    const asked = inject(HomeItems).askAhead();
    // `first-requests.ts` has already sent these requests, so the responses have usually arrived. Waits a moment for
    // them, so that the home screen is drawn only once, with its products.
    return Promise.race([quietly(asked), wait(0).then(() => wait(50))]);
  }),
  provideAppInitializer(addLinkedIngredients),
  provideAppInitializer(() => {
    const [config, tree] = [inject(Config), inject(Tree)];
    // Loads the category tree in advance. If that fails, the code that needs the tree requests it again.
    void config
      .waitForInit()
      .then(idle)
      .then(() => quietly(tree.getTree()));
  }),
];
