import type { FastifyReply, FastifyRequest } from 'fastify';
import { requireShopper } from './account.ts';
import { shopTime } from './areas.ts';
import type { Product } from './data/products.ts';
import { type FormOf, type Routes, flag, ids, int, list, maybe, number, orNull, record, text } from './forms.ts';
import type { State } from './state.ts';

const entryFields = {
  quantity: number,
  comments: maybe(orNull(text)),
  productPropertyValueId: maybe(orNull(int)),
  isCase: maybe(orNull(flag)),
};
const entry = record({ productId: int, ...entryFields });
type Entry = FormOf<typeof entry>;

export interface ShopList {
  id: number;
  name: string;
  creationDate: string;
  /** Entries with a text have no product. This app doesn't create them, but other apps of the retailer do. */
  items: (Entry & { text?: string })[];
}

const lists = '/retailers/:rid/users/:uid/shopLists';
const ofUser = ids('rid', 'uid');
const ofList = ids('rid', 'uid', 'listId');
const inList = ids('rid', 'uid', 'listId', 'productId');

/** Adds the routes of the shopper's own lists, and of the smart list with what they buy often. */
export function listRoutes(api: Routes, state: State): void {
  const preHandler = async (request: FastifyRequest, reply: FastifyReply) =>
    requireShopper(state, request, reply) ? undefined : reply;

  const listsOf = (user: number) => state.shopLists.filter(({ owner }) => owner === user);
  const findList = (id: number) => {
    const found = state.shopLists.find(each => each.id === id);
    if (!found) throw Object.assign(new Error('User products list not found'), { statusCode: 404 });
    return found;
  };
  const isSameProduct = (one: Entry, other: Pick<Entry, 'productId' | 'isCase'>) =>
    one.productId === other.productId && !!one.isCase === !!other.isCase;
  const mergeEntries = (items: Entry[], changes: Entry[]) => {
    for (const change of changes) {
      const known = items.find(item => isSameProduct(item, change));
      if (known) Object.assign(known, change);
      else items.push(change);
    }
  };
  const toListItem = ({ text, ...item }: ShopList['items'][number], at: number) => {
    if (text)
      return { ...item, id: at + 1, isPseudo: true, product: { id: text, names: { 2: { short: text, long: text } } } };
    const product = state.products.find(({ productId }) => productId === item.productId);
    const property = product?.productProperties?.[0];
    const value = property?.values.find(({ id }) => id === item.productPropertyValueId);
    return {
      ...item,
      id: at + 1,
      product,
      productPropertyValue: value && { ...value, propertyNames: property?.names },
    };
  };

  api.get(lists, { preHandler, schema: { params: ofUser } }, ({ params }) => ({
    shopLists: listsOf(params.uid).map(({ id, name, creationDate }) => ({ id, name, creationDate })),
  }));
  api.post(
    lists,
    { preHandler, schema: { params: ofUser, body: record({ name: text, products: maybe(list(entry)) }) } },
    ({ params, body }) => {
      const id = Math.max(0, ...state.shopLists.map(({ id }) => id)) + 1;
      const creationDate = shopTime(state).toISOString();
      state.shopLists.push({ id, owner: params.uid, name: body.name, creationDate, items: body.products ?? [] });
      return { id };
    },
  );
  api.put(
    `${lists}/:listId`,
    { preHandler, schema: { params: ofList, body: record({ name: text }) } },
    ({ params, body }) => {
      findList(params.listId).name = body.name;
      return {};
    },
  );
  api.delete(`${lists}/:listId`, { preHandler, schema: { params: ofList } }, ({ params }) => {
    state.shopLists.splice(state.shopLists.indexOf(findList(params.listId)), 1);
    return {};
  });
  api.get(
    '/v2/retailers/:rid/branches/:bid/users/:uid/shopLists/:listId',
    { preHandler, schema: { params: ids('rid', 'bid', 'uid', 'listId') } },
    ({ params }) => {
      const { name, items } = findList(params.listId);
      return { name, items: items.map(toListItem) };
    },
  );

  api.patch(
    `${lists}/:listId/products`,
    { preHandler, schema: { params: ofList, body: record({ products: list(entry) }) } },
    ({ params, body }) => {
      mergeEntries(findList(params.listId).items, body.products);
      return {};
    },
  );
  api.post(
    `${lists}/:listId/products/:productId`,
    { preHandler, schema: { params: inList, body: record(entryFields) } },
    ({ params: { listId, productId }, body }, reply) => {
      const { items } = findList(listId);
      const item = { ...body, productId };
      if (items.some(each => isSameProduct(each, item)))
        return reply.code(409).send({ error: 'Product already exists' });
      items.push(item);
      return {};
    },
  );
  api.delete(
    `${lists}/:listId/products/:productId`,
    { preHandler, schema: { params: inList, querystring: record({ iscase: maybe(flag) }) } },
    ({ params: { listId, productId }, query }) => {
      const found = findList(listId);
      found.items = found.items.filter(item => !isSameProduct(item, { productId, isCase: query.iscase }));
      return {};
    },
  );
  api.get(
    '/v1/retailers/:rid/users/:uid/shopListsWithItems/:productId',
    { preHandler, schema: { params: ids('rid', 'uid', 'productId'), querystring: record({ iscase: maybe(flag) }) } },
    ({ params: { uid, productId }, query }) => {
      const all = listsOf(uid);
      const hasProduct = ({ items }: ShopList) =>
        items.some(item => isSameProduct(item, { productId, isCase: query.iscase }));
      if (!all.length) return {};
      return {
        formattedNameList: all
          .filter(hasProduct)
          .map(({ name }) => name)
          .join(', '),
        dontContainProductList: all.filter(each => !hasProduct(each)).map(({ id, name }) => ({ Id: id, Name: name })),
      };
    },
  );

  api.get(
    '/v2/retailers/:rid/branches/:bid/users/:uid/smart-list',
    { preHandler, schema: { params: ids('rid', 'bid', 'uid') } },
    ({ params: { uid } }) => {
      const times = new Map<number, number>();
      const orders = state.orders.filter(({ userId }) => userId === uid);
      for (const { product } of orders.flatMap(({ lines = [] }) => lines)) {
        if (product) times.set(product.id as number, (times.get(product.id as number) ?? 0) + 1);
      }
      const isPopular = ({ family, id }: Product) => id % 5 === 0 && family.id > 0;
      const usual = state.products
        .filter(product => (times.size ? times.has(product.id) : isPopular(product)))
        .toSorted((a, b) => (times.get(b.id) ?? 0) - (times.get(a.id) ?? 0));
      return {
        isSitePopularProducts: !times.size,
        // Weighed products are suggested as four pieces, or as one kilogram if they have no pieces.
        items: usual.slice(0, 30).map(product => {
          const quantity = product.isWeighable ? 4 * (product.weight ?? 0.25) : 1;
          return { product, quantity, isCase: false, isPseudo: false };
        }),
      };
    },
  );
}
