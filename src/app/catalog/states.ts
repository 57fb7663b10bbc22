import { inject } from '@angular/core';
import { Ng2StateDeclaration, RawParams } from '@uirouter/angular';
import { Api } from '../frame/api/api';
import type { RequestError } from '../frame/api/types';
import { name } from '../frame/filters/name';
import { PAGE_ACCESS } from '../frame/routing/page-access';
import { screen } from '../frame/routing/screen';
import { HomeCtrl } from './home/home';
import type { Category } from './categories/category';
import { resolveProductTag, resolveProductTagBanner } from './product-tag-products/product-tag-page';
import type { SmartList } from './shopping-lists/smart-list/smart-list';
import { Tree } from './categories/tree';

const { ALLOW, LOGGED_IN } = PAGE_ACCESS;

async function resolveCategoryPath({ categoryId }: RawParams): Promise<Category[]> {
  const path = await inject(Tree).getCategory(categoryId);
  if (!path) throw new Error('Category not found');
  return path;
}

/**
 * Creates a function that returns the description or the keywords of the category in the URL. If the category has none,
 * returns those of its parent or grandparent.
 */
const inheritedCategoryText =
  (field: 'description' | 'keywords') =>
  async ({ categoryId }: RawParams) =>
    (await inject(Tree).getCategory(categoryId))?.find(category => category[field])?.[field];

/** Loads the products that the shopper usually buys. If that fails, the screen still opens, and offers to retry. */
const loadSmartList = () =>
  inject(Api)
    .request<SmartList>({ url: '/v2/retailers/:rid/branches/:bid/users/:uid/smart-list' }, { hideError: true })
    .catch(({ response }: RequestError) => ({ items: [], error: response?.error ?? '' }));

export const states: Ng2StateDeclaration[] = [
  {
    name: 'app.home',
    url: '/',
    views: { '$default@': { component: HomeCtrl } },
    data: { stateAccess: ALLOW, bodyClass: 'home' },
  },
  screen({
    name: 'app.search',
    url: '/search/:query?{filter}&{filters:json}&{title}',
    // If only the filters change, the screen stays open and updates its list itself.
    params: { filters: { dynamic: true } },
    data: { stateAccess: ALLOW, bodyClass: 'search', metaTags: { title: 'Search' } },
    load: () => import('./search/search').then(m => m.SearchCtrl),
  }),
  screen({
    name: 'app.categories',
    url: '/categories?level1&level2',
    reloadOnSearch: false,
    data: { stateAccess: ALLOW, bodyClass: 'categories', metaTags: { title: 'Categories' } },
    load: () => import('./categories/categories').then(m => m.CategoriesCtrl),
  }),
  screen({
    name: 'app.categories.categoryProducts',
    url: '/:categoryId/products?{filters:json}&{sort:json}',
    reloadOnSearch: false,
    data: {
      stateAccess: ALLOW,
      bodyClass: 'products',
      metaTags: {
        title: async ({ categoryId }) => name((await inject(Tree).getCategory(categoryId))?.[0].names),
        description: inheritedCategoryText('description'),
        keywords: inheritedCategoryText('keywords'),
      },
    },
    resolve: { categoryPath: resolveCategoryPath },
    failsTo: 'app.home',
    load: () => import('./categories/category-products/category-products').then(m => m.ProductsCtrl),
  }),
  screen({
    name: 'app.productTagProducts',
    url: '/product-tags/{productTagId:int}/products',
    reloadOnSearch: false,
    data: { stateAccess: ALLOW, bodyClass: 'product-tag-products', metaTags: { title: 'Product tag products' } },
    resolve: { productTag: resolveProductTag, productTagBanner: resolveProductTagBanner },
    failsTo: 'app.home',
    load: () => import('./product-tag-products/product-tag-products').then(m => m.ProductTagProductsCtrl),
  }),
  screen({
    name: 'app.specials',
    url: '/specials?{filters:json}',
    // If only the filters change, the screen stays open and updates its list itself.
    params: { filters: { dynamic: true } },
    data: { stateAccess: ALLOW, bodyClass: 'sales', metaTags: { title: 'Specials' } },
    load: () => import('./specials/specials').then(m => m.SpecialsCtrl),
  }),
  screen({
    name: 'app.specials.categories',
    url: '/categories/{categoryId:int}',
    load: () => import('./specials/specials').then(m => m.SpecialsCtrl),
  }),
  screen({
    name: 'app.specials.special',
    url: '/{ssid:int}',
    data: { stateAccess: ALLOW, bodyClass: 'single-sale', metaTags: { title: 'Special products' } },
    load: () => import('./specials/special-products').then(m => m.SpecialProductsCtrl),
  }),
  screen({
    name: 'app.specialCategories',
    url: '/special/categories',
    data: { stateAccess: ALLOW, bodyClass: 'sales-categories', metaTags: { title: 'Specials categories' } },
    load: () => import('./specials/special-categories/special-categories').then(m => m.SpecialCategoriesCtrl),
  }),
  screen({
    name: 'app.links',
    url: '/links/:linkId?suffix',
    data: { stateAccess: ALLOW, bodyClass: 'link' },
    load: () => import('./links/link').then(m => m.LinksCtrl),
  }),
  screen({
    name: 'app.toolbar',
    url: '/toolbar',
    data: { stateAccess: ALLOW, bodyClass: 'toolbar' },
    load: () => import('./links/toolbar').then(m => m.ToolbarCtrl),
  }),
  screen({
    name: 'app.retailer.sitemap',
    url: '/sitemap',
    data: { stateAccess: ALLOW, bodyClass: 'sitemap', metaTags: { title: 'Sitemap' } },
    resolve: { tree: () => inject(Tree).getTree() },
    load: () => import('./links/sitemap/sitemap').then(m => m.SitemapCtrl),
  }),
  screen({
    name: 'app.singleRecipe',
    url: '/recipes/{id:int}',
    // If the home screen is open, stays there and opens the recipe in a dialog. Keeps the link's other parameters.
    redirectTo: transition => {
      const { id, ...params } = transition.params();
      const { stateService } = transition.router;
      return transition.from().name === 'app.home'
        ? stateService.target('app.home', { ...params, recipe: id })
        : undefined;
    },
    load: () => import('./recipes/recipe-redirect').then(m => m.RecipeRedirect),
  }),
  screen({
    name: 'app.myShoppingLists',
    url: '/shop-lists',
    data: { stateAccess: LOGGED_IN, bodyClass: 'my-shopping-lists', metaTags: { title: 'Shopping lists' } },
    load: () => import('./shopping-lists/my-shopping-lists/my-shopping-lists').then(m => m.MyShoppingListsCtrl),
  }),
  screen({
    name: 'app.myShoppingLists.shoppingList',
    url: '/{listId:int}',
    data: { stateAccess: LOGGED_IN, bodyClass: 'single-shopping-list', metaTags: { title: 'Shopping list' } },
    load: () =>
      import('./shopping-lists/single-shopping-list/single-shopping-list').then(m => m.SingleShoppingListCtrl),
  }),
  screen({
    name: 'app.smartList',
    url: '/smart-list',
    data: { stateAccess: LOGGED_IN, metaTags: { title: 'Products I usually purchase' } },
    resolve: { smartList: loadSmartList },
    load: () => import('./shopping-lists/smart-list/smart-list').then(m => m.SmartListCtrl),
  }),
  screen({
    name: 'app.recentPurchases',
    url: '/recent-purchases',
    data: { stateAccess: LOGGED_IN, bodyClass: 'recent-purchases', metaTags: { title: 'Recent purchases' } },
    load: () => import('./recent-purchases/recent-purchases').then(m => m.RecentPurchasesCtrl),
  }),
];
