import { PICTURES } from './data/pictures.ts';
import type { Product } from './data/products.ts';
import { tags } from './data/tags.ts';
import { texts } from './data/texts.ts';
import { type FormOf, type Routes, flag, ids, int, list, maybe, number, record, table, text } from './forms.ts';
import {
  type Order,
  boost,
  boosted,
  filters,
  matchScore,
  matchesFilters,
  filterOptions,
  page,
  sorted,
} from './search.ts';
import type { State } from './state.ts';

const branch = '/v2/retailers/:rid/branches/:bid';
const inBranch = ids('rid', 'bid');
const oneInBranch = ids('rid', 'bid', 'id');
const paging = { from: maybe(int), size: maybe(int) };
const search = {
  query: maybe(text),
  languageId: maybe(int),
  filters: maybe(filters),
  isExpressDeliveryMode: maybe(flag),
};
const orders = maybe(list(table(text)));

/** Adds the routes of the category tree, product lists and search, product tags and recipes. */
export function catalogRoutes(api: Routes, state: State): void {
  const { products, tree, recipes } = state;
  const tagsWithCounts = () => tags.map(tag => ({ ...tag, specialsCount: countSpecials(state, tag.id) }));

  /**
   * Returns the products that match a search, in the order of `sort`. Without `sort`, products that the boosts select
   * come first, then those that fit the text best, then the most popular.
   */
  function findProducts({ query, filters, sortBoosts, sort }: Search): Product[] {
    const found = byPopularity(products).filter(product => matchesFilters(product, filters));
    const ranked = query
      ? found
          .map(product => ({ product, score: matchScore(product, query) }))
          .filter(({ score }) => score)
          .sort((a, b) => b.score - a.score)
          .map(({ product }) => product)
      : found;
    return sort?.length ? sorted(ranked, sort) : boosted(ranked, sortBoosts, state.bought);
  }

  api.get('/v2/retailers/:rid/tree', { schema: { params: ids('rid') } }, () => ({ categories: tree }));

  const listing = record({
    ...paging,
    ...search,
    minScore: maybe(number),
    barcode: maybe(text),
    catalogProductId: maybe(int),
    sort: orders,
    sortBoosts: maybe(list(boost)),
  });
  api.get(`${branch}/products`, { schema: { params: inBranch, querystring: listing } }, ({ query }) => {
    const { barcode, catalogProductId, from, size } = query;
    const found = findProducts(query).filter(
      product =>
        (!barcode || [product.barcode, product.localBarcode].includes(barcode)) &&
        (!catalogProductId || product.productId === catalogProductId),
    );
    return { total: found.length, products: page(found, from, size) };
  });

  api.get(`${branch}/products/:id`, { schema: { params: oneInBranch } }, ({ params }, reply) => {
    const found = products.find(({ id }) => id === params.id);
    return found ?? reply.code(404).send({ error: 'Product not found' });
  });

  api.get(`${branch}/products/filters`, { schema: { params: inBranch, querystring: record(search) } }, ({ query }) =>
    filterOptions(findProducts(query)),
  );

  api.get(
    `${branch}/products/suggest`,
    { schema: { params: inBranch, querystring: record({ size: int, query: text }) } },
    ({ query }) => ({
      options: findProducts({ query: query.query })
        .slice(0, query.size)
        .map(({ names }) => names[2].short),
    }),
  );

  const suggestion = record({ ...paging, ...search, isSearch: maybe(flag), userId: maybe(int) });
  api.get(`${branch}/products/autocomplete`, { schema: { params: inBranch, querystring: suggestion } }, ({ query }) => {
    const found = findProducts(query);
    const { categories, brands } = filterOptions(found);
    return {
      title: query.query ? texts('Suggestions', 'הצעות') : texts('Popular now', 'פופולרי עכשיו'),
      isBrandSuggestionsActive: true,
      brandSuggestionsTitle: texts('Brands', 'מותגים'),
      suggestions: {
        rules: suggestLinks(query.query),
        suggestProducts: { products: page(found, query.from, query.size) },
        suggestFilters: { categories: categories.slice(0, 4), brands: brands.slice(0, 4) },
      },
    };
  });

  const shelf = record({
    ...paging,
    ...search,
    minScore: maybe(number),
    names: maybe(list(text)),
    sort: orders,
    categorySort: maybe(list(boost)),
  });
  const shelfFilter = (id: number) => ({
    must: { term: { 'family.categoriesPaths.id': id, 'branch.isVisible': true } },
  });
  api.get(
    `${branch}/categories/:id/products`,
    { schema: { params: oneInBranch, querystring: shelf } },
    ({ params, query }) => {
      const found = findProducts({ ...query, sortBoosts: query.categorySort }).filter(each =>
        matchesFilters(each, shelfFilter(params.id)),
      );
      return { total: found.length, products: page(found, query.from, query.size) };
    },
  );
  api.get(`${branch}/categories/:id/products/filters`, { schema: { params: oneInBranch } }, ({ params }) =>
    filterOptions(findProducts({ filters: shelfFilter(params.id) })),
  );

  const tagList = record({
    ...paging,
    id: maybe(list(int)),
    productTagTypeId: maybe(int),
    isViewFilter: maybe(flag),
    isViewFilterActive: maybe(flag),
    isActive: maybe(flag),
  });
  api.get('/v2/retailers/:rid/product-tags', { schema: { params: ids('rid'), querystring: tagList } }, ({ query }) => {
    const found = tagsWithCounts().filter(
      ({ id, typeId, isViewFilter }) =>
        (!query.id || query.id.includes(id)) &&
        (!query.productTagTypeId || query.productTagTypeId === typeId) &&
        (!query.isViewFilter || isViewFilter),
    );
    return { total: found.length, productTags: page(found, query.from, query.size) };
  });
  api.get('/v2/retailers/:rid/product-tags/:id', { schema: { params: ids('rid', 'id') } }, ({ params }, reply) => {
    const found = tagsWithCounts().find(({ id }) => id === params.id);
    return found ?? reply.code(404).send({ error: 'Page not found' });
  });
  api.get('/v2/retailers/:rid/landing-page-banner/:id', { schema: { params: ids('rid', 'id') } }, ({ params }) =>
    params.id === 20 ? [{ imageUrl: `${PICTURES}/scenes/barbecue.jpg`, href: '', isMobile: 1, isActive: true }] : [],
  );
  api.get(
    '/v2/retailers/:rid/permanent-view-filters/groups',
    { schema: { params: ids('rid'), querystring: record(paging) } },
    ({ query }) => ({
      total: viewFilters.length,
      permanentViewFilterGroups: page(viewFilters, query.from, query.size),
    }),
  );

  api.get(`${branch}/bumpers/recipes/:id`, { schema: { params: oneInBranch } }, ({ params }, reply) => {
    const found = recipes.find(({ id }) => id === params.id);
    return found ?? reply.code(404).send({ error: 'Page not found' });
  });
}

interface Search {
  query?: string;
  filters?: FormOf<typeof filters>;
  sortBoosts?: FormOf<typeof boost>[];
  sort?: Order[];
}

/** Sorts products by a made-up popularity: the first product of each shelf, then the second ones, and so on. */
function byPopularity(products: Product[]): Product[] {
  let place = 0;
  return products
    .map((product, at) => {
      place = product.family.id === products[at - 1]?.family.id ? place + 1 : 0;
      return { product, place };
    })
    .sort((a, b) => a.place - b.place)
    .map(({ product }) => product);
}

const countSpecials = ({ specials }: State, tag: number) =>
  specials.filter(({ special }) => special.productTags.includes(tag)).length;

/** Returns links to parts of the shop that fit the typed text. */
function suggestLinks(query = ''): { url: string; desc: Record<number, string>; sort: number }[] {
  const isMeant = /^(bbq|barb|grill|מנגל)/i.test(query);
  return isMeant
    ? [{ url: '/product-tags/20/products', desc: texts('Everything for the barbecue', 'הכול למנגל'), sort: 1 }]
    : [];
}

const viewFilters = [
  // The last tag no longer exists.
  { english: 'How it is grown', hebrew: 'איך זה גדל', icon: 'tractor', ids: [1, 6, 404] },
  { english: 'What you leave out', hebrew: 'על מה מוותרים', icon: 'seedling', ids: [2, 3, 4, 5] },
].map(({ english, hebrew, icon, ids }) => {
  const names = texts(english, hebrew);
  const languageEntry = (displayName: string) => ({
    displayName,
    description: '',
    iconResourceUrl: `${PICTURES}/icons/${icon}.svg`,
  });
  return {
    productTags: ids.map(productTagId => ({ productTagId })),
    languages: { 1: languageEntry(names[1]), 2: languageEntry(names[2]) },
  };
});
