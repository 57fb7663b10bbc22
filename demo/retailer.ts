import { type Routes, ids, int, maybe, record } from './forms.ts';
import type { State } from './state.ts';

export function retailerRoutes(api: Routes, state: State): void {
  api.get(
    '/retailers/:rid/configuration',
    { schema: { params: ids('rid'), querystring: record({ isDoEbt: maybe(int) }) } },
    () => state.retailer,
  );
}
