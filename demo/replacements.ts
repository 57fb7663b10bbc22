import { requireShopper } from './account.ts';
import { type Routes, flag, ids, int, list, record } from './forms.ts';
import type { State } from './state.ts';

const path = '/v2/retailers/:rid/users/:uid/replacement-suggestions';
const MOST = 4;

/** Adds the routes that suggest replacements for products that are out of stock: other products from the same shelf. */
export function replacementRoutes(api: Routes, state: State): void {
  const params = ids('rid', 'uid');

  api.post(
    `${path}/getReplacements`,
    {
      schema: {
        params,
        querystring: record({ branchId: int }),
        body: record({ productIds: list(int), excludeIds: list(int) }),
      },
    },
    (request, reply) => {
      if (!requireShopper(state, request, reply)) return reply;
      const { productIds, excludeIds } = request.body;
      const shelfOf = (id: number) =>
        state.products.find(each => each.id === id)?.family.categoriesPaths?.[0]?.at(-1)?.id;
      return productIds.map(id => {
        const shelf = shelfOf(id);
        const suggestions = state.products.filter(
          product =>
            shelf !== undefined &&
            shelfOf(product.id) === shelf &&
            !product.branch.isOutOfStock &&
            !excludeIds.includes(product.id),
        );
        return { id, suggestions: suggestions.slice(0, MOST) };
      });
    },
  );

  const selection = record({ id: int, suggestions: list(record({ id: int, approved: flag })) });
  api.post(
    path,
    {
      schema: {
        params,
        querystring: record({ branchId: int, userId: int }),
        body: record({ selections: list(selection) }),
      },
    },
    (request, reply) => (requireShopper(state, request, reply) ? {} : reply),
  );
}
