import { Ng2StateDeclaration } from '@uirouter/angular';
import { PAGE_ACCESS } from '../frame/routing/page-access';
import { screen } from '../frame/routing/screen';
import { unbuilt } from '../frame/unbuilt/unbuilt';
import { HomeCtrl } from './home/home';
import { resolveProductTag, resolveProductTagBanner } from './product-tag-page';

const { ALLOW, LOGGED_IN } = PAGE_ACCESS;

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
    data: { stateAccess: ALLOW, bodyClass: 'search', metaTags: { title: 'Search' } },
    load: unbuilt,
  }),
  screen({
    name: 'app.categories',
    url: '/categories?level1&level2',
    reloadOnSearch: false,
    data: { stateAccess: ALLOW, bodyClass: 'categories', metaTags: { title: 'Categories' } },
    load: unbuilt,
  }),
  screen({
    name: 'app.categories.categoryProducts',
    url: '/:categoryId/products?{filters:json}&{sort:json}',
    reloadOnSearch: false,
    data: { stateAccess: ALLOW, bodyClass: 'products' },
    load: unbuilt,
  }),
  screen({
    name: 'app.productTagProducts',
    url: '/product-tags/:productTagId/products',
    reloadOnSearch: false,
    data: { stateAccess: ALLOW, bodyClass: 'product-tag-products', metaTags: { title: 'Product tag products' } },
    resolve: { productTag: resolveProductTag, productTagBanner: resolveProductTagBanner },
    failsTo: 'app.home',
    load: unbuilt,
  }),
  screen({
    name: 'app.specials',
    url: '/specials?{filters:json}',
    data: { stateAccess: ALLOW, bodyClass: 'sales', metaTags: { title: 'Specials' } },
    load: unbuilt,
  }),
  screen({ name: 'app.specials.categories', url: '/categories/:categoryId', load: unbuilt }),
  screen({
    name: 'app.specials.special',
    url: '/:ssid',
    data: { stateAccess: ALLOW, bodyClass: 'single-sale', metaTags: { title: 'Special products' } },
    load: unbuilt,
  }),
  screen({
    name: 'app.specialCategories',
    url: '/special/categories',
    data: { stateAccess: ALLOW, bodyClass: 'sales-categories', metaTags: { title: 'Specials categories' } },
    load: unbuilt,
  }),
  screen({
    name: 'app.links',
    url: '/links/:linkId?suffix',
    data: { stateAccess: ALLOW, bodyClass: 'link' },
    load: unbuilt,
  }),
  screen({ name: 'app.toolbar', url: '/toolbar', data: { stateAccess: ALLOW, bodyClass: 'toolbar' }, load: unbuilt }),
  screen({
    name: 'app.retailer.sitemap',
    url: '/sitemap',
    data: { stateAccess: ALLOW, bodyClass: 'sitemap', metaTags: { title: 'Sitemap' } },
    load: unbuilt,
  }),
  screen({ name: 'app.singleRecipe', url: '/recipes/:id', load: unbuilt }),
  screen({
    name: 'app.myShoppingLists',
    url: '/shop-lists',
    data: { stateAccess: LOGGED_IN, bodyClass: 'my-shopping-lists', metaTags: { title: 'Shopping lists' } },
    load: unbuilt,
  }),
  screen({
    name: 'app.myShoppingLists.shoppingList',
    url: '/:listId',
    data: { stateAccess: LOGGED_IN, bodyClass: 'single-shopping-list', metaTags: { title: 'Shopping list' } },
    load: unbuilt,
  }),
  screen({
    name: 'app.smartList',
    url: '/smart-list',
    data: { stateAccess: LOGGED_IN, metaTags: { title: 'Products I usually purchase' } },
    load: unbuilt,
  }),
  screen({
    name: 'app.recentPurchases',
    url: '/recent-purchases',
    data: { stateAccess: LOGGED_IN, bodyClass: 'recent-purchases', metaTags: { title: 'Recent purchases' } },
    load: unbuilt,
  }),
];
