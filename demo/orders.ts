import type { FastifyReply, FastifyRequest } from 'fastify';
import { requireShopper } from './account.ts';
import { POINTS, chargeOfficeAccount } from './checkout.ts';
import { couponPoints } from './coupons.ts';
import { type PlacedOrder, shown } from './data/orders.ts';
import { type Routes, ids, int, record, text } from './forms.ts';
import { returnPoints } from './loyalty.ts';
import { orderUpdateRoutes } from './order-updates.ts';
import type { State } from './state.ts';

const ofUser = '/retailers/:rid/users/:uid';
const V2 = '/v2/retailers/:rid';
const NEW = 1;
const CANCELLED = 4;

/** Adds the routes of placed orders and their delivery. */
export function orderRoutes(api: Routes, state: State): void {
  /** Returns the order in the URL if it is the shopper's own. If not, responds with an error and returns undefined. */
  const requireOrder = (request: FastifyRequest, reply: Pick<FastifyReply, 'code'>): PlacedOrder | undefined => {
    const shopper = requireShopper(state, request, reply);
    const { id } = request.params as { id: number };
    const order = state.orders.find(each => each.id === id && each.userId === shopper?.id);
    if (shopper && !order) reply.code(404).send({ error: 'Page not found' });
    return order;
  };
  const ordersOf = (id: number) => state.orders.filter(({ userId }) => userId === id).reverse();

  api.get(`${ofUser}/lastOrder`, { schema: { params: ids('rid', 'uid') } }, (request, reply) => {
    const shopper = requireShopper(state, request, reply);
    if (!shopper) return reply;
    const [last] = ordersOf(shopper.id);
    return last ? shown(last) : {};
  });
  api.get(
    `${ofUser}/orders`,
    { schema: { params: ids('rid', 'uid'), querystring: record({ start: int, max: int }) } },
    (request, reply) => {
      const shopper = requireShopper(state, request, reply);
      const { start, max } = request.query;
      return shopper
        ? ordersOf(shopper.id)
            .slice(start, start + max)
            .map(shown)
        : reply;
    },
  );
  api.get(`${ofUser}/orders/:id/status`, { schema: { params: ids('rid', 'uid', 'id') } }, (request, reply) => {
    const order = requireOrder(request, reply);
    if (!order) return reply;
    const { lines: _, ...status } = shown(order);
    return status;
  });
  api.get(
    `${V2}/branches/:bid/users/:uid/orders/:id`,
    { schema: { params: ids('rid', 'bid', 'uid', 'id') } },
    (request, reply) => {
      const order = requireOrder(request, reply);
      return order ? shown(order) : reply;
    },
  );
  api.post(
    `${V2}/branches/:bid/users/:uid/orders/:id/_cancel`,
    { schema: { params: ids('rid', 'bid', 'uid', 'id') } },
    (request, reply) => {
      const order = requireOrder(request, reply);
      if (!order) return reply;
      if (order.statusId !== NEW) return reply.code(409).send({ error: 'Your order can no longer be changed' });
      order.statusId = CANCELLED;
      const shopper = state.shoppers.find(({ id }) => id === order.userId)!;
      const byPoints = order.paymentData?.secondaryPayments?.find(part => part.paymentMethodId === POINTS);
      returnPoints(shopper, byPoints?.initialAmount);
      shopper.points = (shopper.points ?? 0) + couponPoints(state, order);
      chargeOfficeAccount(shopper, order, -order.totalAmount!);
      return {};
    },
  );
  api.get(`${V2}/orders/:id/isCustomerEditBlocked`, { schema: { params: ids('rid', 'id') } }, (request, reply) => {
    const order = requireOrder(request, reply);
    return order ? { isCustomerEditBlocked: !!order.isCustomerEditBlocked } : reply;
  });

  for (const step of ['reopen', 'cancelEdit']) {
    api.patch(
      `${ofUser}/orders/:id/${step}/:cart`,
      { schema: { params: ids('rid', 'uid', 'id', 'cart') } },
      (request, reply) => {
        const order = requireOrder(request, reply);
        const cart = state.carts.get(request.params.cart);
        if (!order) return reply;
        if (!cart) return reply.code(404).send({ error: 'Cart not found' });
        if (step === 'reopen' && order.statusId !== NEW) {
          return reply.code(409).send({ error: 'Your order can no longer be changed' });
        }
        cart.editOrderId = step === 'reopen' ? order.id : undefined;
        return {};
      },
    );
  }

  // The shopping carts in the sample branches have the barcodes 1001 to 1050. Some barcodes have four more digits.
  api.get(
    '/retailers/:rid/cartbarcodes/:code',
    { schema: { params: record({ rid: int, code: text }) } },
    ({ params: { code } }) => ({
      barcode: /^10([0-4]\d|50)(\d{4})?$/.test(code) && !code.startsWith('1000') ? [{ barcode: code }] : [],
    }),
  );

  orderUpdateRoutes(api, state);

  // Anybody who has the order's number from a message can follow the delivery without a login.
  const delivery = `${V2}/delivery/order/:id`;
  api.get(delivery, { schema: { params: ids('rid', 'id') } }, ({ params }, reply) => {
    const order = state.orders.find(({ id }) => id === params.id);
    if (!order?.boxes.length) return reply.send(null);
    const { firstName, lastName } = state.shoppers.find(({ id }) => id === order.userId)!;
    const { id, city, addressText } = order;
    return { id, friendlyName: `${firstName} ${lastName}`, city, addressText };
  });
  api.get(
    `${delivery}/status-order-boxes`,
    { schema: { params: ids('rid', 'id'), headers: { type: 'object', required: ['api-version'] } } },
    ({ params }) => state.orders.find(({ id }) => id === params.id)?.boxes ?? [],
  );
}
