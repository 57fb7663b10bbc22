import type { FastifyReply, FastifyRequest } from 'fastify';
import type { Phone, Ticket } from '../src/app/account/types.ts';
import type { Shopper } from './data/users.ts';
import {
  type Routes,
  anything,
  flag,
  ids,
  int,
  list,
  malformed,
  maybe,
  number,
  orNull,
  record,
  table,
  text,
  textOrNumber,
} from './forms.ts';
import type { State } from './state.ts';

const phone = record({
  phoneId: maybe(int),
  typeVal: int,
  phoneNumber: text,
  countryCode: maybe(text),
  areaCode: maybe(text),
  customPhoneNumber: maybe(text),
  customValidated: maybe(flag),
});

export const addressFields = {
  id: maybe(int),
  friendlyName: maybe(text),
  text1: maybe(text),
  text2: maybe(text),
  street: maybe(text),
  /** A text if the maps service has found it. */
  houseNumber: maybe(orNull(textOrNumber)),
  entry: maybe(orNull(text)),
  floor: maybe(orNull(number)),
  apartment: maybe(text),
  buildingCode: maybe(text),
  city: maybe(text),
  zipCode: maybe(text),
  state: maybe(text),
  country: maybe(text),
  countryCode: maybe(text),
  lat: maybe(orNull(number)),
  lng: maybe(orNull(number)),
  externalPlaceId: maybe(orNull(text)),
};
const address = record(addressFields);

export function accountRoutes(api: Routes, state: State): void {
  const U = '/retailers/:rid/users/:uid';
  const V2 = '/v2/retailers/:rid';

  api.get(
    U,
    {
      schema: {
        params: ids('rid', 'uid'),
        querystring: record({ branchId: maybe(int), refreshObligo: flag }),
        headers: { type: 'object', required: ['api-version'] },
      },
    },
    (request, reply) => {
      const user = requireShopper(state, request, reply);
      if (!user) return reply;
      const { password: _password, barred: _barred, isBeingDeleted: _isBeingDeleted, ...settings } = user;
      // Club members have no points here, because the app requests those from `/loyalty-clubs/:id/_points`.
      return settings.loyaltyClubs?.length ? { ...settings, points: 0 } : settings;
    },
  );

  api.patch(
    U,
    {
      schema: {
        params: ids('rid', 'uid'),
        body: record({
          policyApproval: maybe(flag),
          firstName: maybe(text),
          lastName: maybe(text),
          birthDate: maybe(orNull(text)),
          gender: maybe(orNull(int)),
          allowSendPromotions: maybe(flag),
          isSeniorCitizen: maybe(flag),
          password: maybe(text),
          phones: maybe(table(phone)),
          addresses: maybe(list(address)),
          // The app sends the following fields with an order, so that the next order begins with them.
          address: maybe(address),
          storeCreditAccountNumber: maybe(orNull(text)),
          paypalAccount: maybe(anything),
          receiptOption: maybe(int),
        }),
      },
    },
    (request, reply) => {
      const user = requireShopper(state, request, reply);
      if (!user) return reply;
      const { policyApproval, birthDate, phones, address, paypalAccount: _, receiptOption, ...rest } = request.body;
      Object.assign(user, rest);
      if (address) user.addresses = [{ ...user.addresses?.[0], ...address }, ...(user.addresses?.slice(1) ?? [])];
      if (receiptOption) user.receiptTypeId = receiptOption;
      if (policyApproval) user.policyApprovalTime = state.now().toISOString();
      if (birthDate !== undefined) user.dateOfBirth = birthDate;
      if (phones) {
        // With an order, the app sends only the mobile phone. The shopper's other phones stay.
        const kept = Object.fromEntries((user.phones ?? []).map(each => [each.typeVal, each]));
        user.phones = Object.entries({ ...kept, ...phones })
          .map(([type, each]) => ({ ...each, typeVal: Number(type) }) as Phone)
          .filter(each => each.phoneNumber || each.customPhoneNumber);
      }
      return {};
    },
  );

  api.post(
    `${V2}/users/verification/resend-activation-link`,
    { schema: { params: ids('rid'), body: record({ email: text }) } },
    () => ({}),
  );

  api.post(
    `${V2}/users/:uid/set-area`,
    {
      schema: {
        params: ids('rid', 'uid'),
        body: record({
          userId: int,
          areaId: int,
          areaName: text,
          branchId: int,
          deliveryTypeId: list(int),
          cartId: orNull(number),
          includeDeliveryFeeInCart: flag,
        }),
      },
    },
    (request, reply) => {
      const user = requireShopper(state, request, reply);
      if (!user) return reply;
      const { areaId, areaName, branchId } = request.body;
      const branch = state.retailer.branches.find(({ id }) => id === branchId);
      if (!branch?.areas.some(({ id }) => id === areaId)) throw malformed(`an area that isn't in branch ${branchId}`);
      Object.assign(user, { areaId, areaName });
      return {};
    },
  );

  for (const [path, key, ...lists] of [
    ['removecard', 'cardId', 'creditCards', 'ebtCards'],
    ['removepaypalaccount', 'accountId', 'paypalAccounts'],
  ] as const) {
    api.delete(
      `${U}/${path}`,
      { schema: { params: ids('rid', 'uid'), body: record({ [key]: int }) } },
      (request, reply) => {
        const user = requireShopper(state, request, reply);
        if (!user) return reply;
        for (const list of lists) {
          Object.assign(user, { [list]: user[list]?.filter(({ id }) => id !== request.body[key]) });
        }
        return {};
      },
    );
  }

  api.post(
    `${V2}/users/:uid/_verify-senior-citizen`,
    { schema: { params: ids('rid', 'uid'), body: record({ idNumber: text }) } },
    (request, reply) => {
      const user = requireShopper(state, request, reply);
      if (!user) return reply;
      if (request.body.idNumber.startsWith('0')) return reply.code(403).send({ error: 'Invalid id' });
      user.isSeniorCitizen = true;
      return {};
    },
  );

  ticketRoutes(api, state);
}

function ticketRoutes(api: Routes, state: State): void {
  const url = '/retailers/:rid/users/tickets/customer';
  api.get(
    url,
    { schema: { params: ids('rid'), querystring: record({ getLastData: maybe(flag) }) } },
    (request, reply) => {
      const user = requireShopper(state, request, reply);
      return user ? { tickets: ticketsOf(state, user) } : reply;
    },
  );
  api.post(
    url,
    {
      schema: {
        params: ids('rid'),
        body: record({ comment: text, ticketId: maybe(int), attachments: maybe(list(text)) }),
      },
    },
    (request, reply) => {
      const user = requireShopper(state, request, reply);
      if (!user) return reply;
      const ticket = ticketsOf(state, user).find(({ id }) => id === request.body.ticketId);
      if (!ticket) return reply.code(404).send({ error: 'Page not found' });
      const { comment, attachments = [] } = request.body;
      const dbDate = state.now().toISOString().replace('Z', '');
      ticket.comments.push({ comment, attachments, commentById: user.id, dbDate });
      return { success: true };
    },
  );

  api.addContentTypeParser('multipart/form-data', { parseAs: 'buffer' }, ({ headers }, body, done) => {
    const type = headers['content-type']!;
    new Response(body as Buffer<ArrayBuffer>, { headers: { 'content-type': type } })
      .formData()
      .then(form => done(null, Object.fromEntries(form)), done);
  });
  api.post(
    '/retailers/:rid/tickets/comments/attachments/_upload',
    { schema: { params: ids('rid'), body: record({ attachment: anything }) } },
    async ({ body, host }) => {
      const file = body.attachment as File;
      state.attachments.push({ type: file.type, content: Buffer.from(await file.arrayBuffer()) });
      return { url: { fullUrl: `http://${host}/attachments/${state.attachments.length - 1}` } };
    },
  );
  api.get('/attachments/:id', { schema: { params: ids('id') }, config: { page: true } }, ({ params }, reply) => {
    const file = state.attachments[params.id];
    return file ? reply.type(file.type).send(file.content) : reply.code(404).send();
  });
}

function ticketsOf(state: State, { id }: Shopper): Ticket[] {
  const tickets = state.tickets.get(id) ?? [];
  state.tickets.set(id, tickets);
  return tickets;
}

const tokenOf = ({ headers }: Pick<FastifyRequest, 'headers'>) => headers.authorization?.replace('Bearer ', '') ?? '';

/** Returns the id of the shopper who sent the request, or undefined for a guest. */
export const userIdOf = ({ sessions }: State, request: Pick<FastifyRequest, 'headers'>) =>
  sessions.get(tokenOf(request));

/**
 * Returns the shopper who sent the request. Responds with 401 and returns undefined if that is a guest, or if the URL
 * names another shopper.
 */
export function requireShopper(
  state: State,
  request: Pick<FastifyRequest, 'headers' | 'params'>,
  reply: Pick<FastifyReply, 'code'>,
): Shopper | undefined {
  const id = userIdOf(state, request);
  const { uid = id } = request.params as { uid?: number };
  const user = state.shoppers.find(each => each.id === id && id === uid);
  if (!user) reply.code(401).send({ error: 'Token not active' });
  return user;
}
