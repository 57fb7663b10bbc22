import { randomUUID } from 'node:crypto';
import type { ExternalCheckoutData } from '../src/app/checkout/external-checkout/external-checkout.ts';
import { requireShopper } from './account.ts';
import { type Request, checkOut, orderFields } from './checkout.ts';
import type { Shopper } from './data/users.ts';
import { type Routes, flag, ids, int, maybe, record, text } from './forms.ts';
import { sendExpiredPage, formPage } from './payment-pages.ts';
import type { State } from './state.ts';
import { translate } from './words.ts';

const ofUser = '/retailers/:rid/users/:uid';

interface Entry {
  shopper: Shopper;
  response?: ExternalCheckoutData['response'];
  request: { options: Request & { branchId: number } };
}

/**
 * Adds the routes for payments in a separate wallet app. The wallet sends the outcome only to the back end, from which
 * the shopping app requests it.
 */
export function walletRoutes(api: Routes, state: State): void {
  const entries = new Map<string, Entry>();
  const body = record({ ...orderFields, branchId: int, cordovaAppId: maybe(text), returnToApp: flag });

  api.post(
    `${ofUser}/_init-bit-checkout`,
    { schema: { params: ids('rid', 'uid'), querystring: record({ token: text }), body } },
    (request, reply) => {
      const shopper = requireShopper(state, request, reply);
      if (!shopper) return reply;
      const externalPaymentKey = randomUUID();
      entries.set(externalPaymentKey, { shopper, request: { options: request.body } });
      const address = `http://${request.host}/wallet/${externalPaymentKey}`;
      return { externalPaymentKey, iosRedirect: address, androidRedirect: address };
    },
  );
  api.post(
    `${ofUser}/_bit-completed-checkout`,
    { schema: { params: ids('rid', 'uid'), querystring: record({ externalPaymentKey: text }) } },
    () => ({}),
  );

  const cache = '/v2/retailers/:rid/external-payment-data-cache/:key';
  const params = record({ rid: int, key: text });
  api.get(cache, { schema: { params } }, ({ params: { key } }, reply) => {
    const { request, response } = entries.get(key) ?? {};
    return request ? { request, response } : reply.code(404).send({ error: 'Sorry, this link has expired' });
  });
  api.delete(cache, { schema: { params } }, ({ params: { key } }) => {
    entries.delete(key);
    return {};
  });

  const page = { schema: { params: record({ key: text }) }, config: { page: true } };
  api.get('/wallet/:key', page, (request, reply) => {
    const entry = entries.get(request.params.key);
    if (!entry) return sendExpiredPage(request, reply);
    const form = { title: 'Pay', button: 'Pay', asks: 'phone' } as const;
    return reply.type('text/html').send(formPage(form, entry.request.options.languageId));
  });
  api.post(
    '/wallet/:key',
    { ...page, schema: { ...page.schema, body: record({ do: text, number: maybe(text) }) } },
    (request, reply) => {
      const { key } = request.params;
      const entry = entries.get(key);
      if (!entry) return sendExpiredPage(request, reply);
      entry.response ??= placeOrderIfPaid(
        state,
        entry,
        request.body.do === 'send' && !request.body.number?.endsWith('0002'),
      );
      return reply.redirect(`/_bit-completed-checkout?externalPaymentKey=${key}`, 303);
    },
  );
}

function placeOrderIfPaid(state: State, { shopper, request: { options } }: Entry, isPaid: boolean): Entry['response'] {
  const { order, refusal = { error: 'Refusal by credit company.' } } = isPaid
    ? checkOut(state, shopper, options.branchId, options)
    : {};
  if (order) return { orderId: order.id, userId: shopper.id };
  return { error: { ...refusal, error: refusal.error && translate(options.languageId, refusal.error) } };
}
