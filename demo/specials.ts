import { userIdOf } from './account.ts';
import { cartsOf } from './cart.ts';
import { toUserCoupon } from './coupons.ts';
import { productNamed } from './data/products.ts';
import type { Offer } from './data/specials.ts';
import { type Routes, flag, ids, int, list, maybe, record, table, text } from './forms.ts';
import { filters, matchesFilters, filterOptions, page, sorted } from './search.ts';
import { type State, weekly } from './state.ts';
import { languageOf } from './words.ts';

const branch = '/v2/retailers/:rid/branches/:bid';
const inBranch = ids('rid', 'bid');
const paging = { from: maybe(int), size: maybe(int) };

/** Adds the routes of specials, of the blocks on the home screen, and of the recommendations before the checkout. */
export function specialRoutes(api: Routes, state: State): void {
  /** Returns a special with the categories, brands and tags of its products, because it can be filtered by them. */
  const toSearchable = ({ special, products }: Offer) => ({
    ...special,
    branch: {
      productsData: {
        categories: products.flatMap(({ family }) => family.categoriesPaths?.flat() ?? []),
        brands: products.map(({ brand }) => brand),
        productTags: products.flatMap(({ productTags }) => productTags.map(id => ({ id }))),
      },
    },
  });
  const offers = [...state.specials, ...state.coupons];
  const listing = record({
    ...paging,
    filters: maybe(filters),
    sort: maybe(list(table(text))),
    isExpressDeliveryMode: maybe(flag),
  });

  api.get(`${branch}/specials`, { schema: { params: inBranch, querystring: listing } }, ({ query }) => {
    const found = offers
      .filter(offer => matchesFilters(toSearchable(offer), query.filters))
      .map(({ special }) => special);
    return { total: found.length, specials: page(sorted(found, query.sort), query.from, query.size) };
  });

  api.get(`${branch}/specials/filters`, { schema: { params: inBranch, querystring: listing } }, ({ query }) =>
    filterOptions(
      offers.filter(offer => matchesFilters(toSearchable(offer), query.filters)).flatMap(({ products }) => products),
    ),
  );

  api.get(
    `${branch}/specials/:id`,
    {
      schema: {
        params: ids('rid', 'bid', 'id'),
        querystring: record({ ...paging, filters: maybe(filters), showProductsFrom: maybe(text) }),
      },
    },
    ({ params, query }, reply) => {
      const offer = offers.find(({ special }) => special.id === params.id);
      if (!offer) return reply.code(404).send({ error: 'Page not found' });
      const found = offer.products.filter(product => matchesFilters(product, query.filters));
      const { gifts } = offer;
      return {
        special: offer.special,
        products: { total: found.length, products: page(found, query.from, query.size) },
        ...(gifts.length ? { gifts: { total: gifts.length, products: gifts } } : {}),
      };
    },
  );

  api.get('/v2/retailers/:rid/specials/categories', { schema: { params: ids('rid') } }, () => ({
    specialCategories: ['More for less', 'Price cuts', 'Last chance'].map((name, at) => {
      const totalSpecials = state.specials.filter(({ special }) => special.specialCategories.includes(at + 1)).length;
      return { id: at + 1, name, totalSpecials };
    }),
  }));

  api.get(
    '/v2/retailers/:rid/home-page-components',
    { schema: { params: ids('rid'), querystring: record({ ...paging, isActive: flag, isFull: flag }) } },
    ({ query }) => ({
      total: state.homeComponents.length,
      components: page(state.homeComponents, query.from, query.size),
    }),
  );
  api.get('/v2/retailers/:rid/home-page-components/has-mobile-carousel', { schema: { params: ids('rid') } }, () => ({
    hasComponent: state.homeComponents.some(({ typeId }) => typeId === 7),
  }));
  api.get(
    '/v2/retailers/:rid/native-promotion',
    { schema: { params: ids('rid'), querystring: record({ groupType: int }) } },
    () => ({ advertisements: { plasma: [] } }),
  );
  api.get(
    '/v2/retailers/:rid/native-promotion/fire',
    { schema: { params: ids('rid'), querystring: record({ adId: text }) } },
    () => ({}),
  );

  // Recommendations before the checkout, if the retailer has enabled them: specials (1), coupons (3), and what the
  // shopper usually buys (4).
  api.get(
    `${branch}/last-minute-recommendations`,
    { schema: { params: inBranch, querystring: record({ isExpressDeliveryMode: flag }) } },
    request => {
      const { headers } = request;
      const user = userIdOf(state, request);
      const hasBought = state.orders.some(({ userId }) => userId === user);
      const inCart = new Set(
        cartsOf(state, user).flatMap(({ lines }) => [...lines.values()].map(line => line.retailerProductId)),
      );
      const { areLastMinuteRecommendationsEnabled = 'false' } = state.retailer.settings;
      return {
        settings: {
          config: { areLastMinuteRecommendationsEnabled, tableType: 1 },
          sections: [4, 3, 1].map(sectionType => ({ sectionType, isActive: true })),
        },
        data: {
          1: state.specials.map(({ special }) => special).slice(0, 6),
          3: state.coupons.slice(0, 4).map(offer => toUserCoupon(offer, 0, false, languageOf(headers))),
          4: hasBought
            ? weekly.map(name => productNamed(state.products, name)).filter(({ id }) => !inCart.has(id))
            : [],
        },
      };
    },
  );
}
