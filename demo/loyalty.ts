import type { FastifyReply, FastifyRequest } from 'fastify';
import { requireShopper } from './account.ts';
import { pointsLeft } from './coupons.ts';
import { CLUB, driver, transactions } from './data/loyalty.ts';
import type { Shopper } from './data/users.ts';
import { type Routes, anything, flag, ids, int, malformed, maybe, number, record, table, text } from './forms.ts';
import { joinClub } from './joining.ts';
import type { State } from './state.ts';

const user = '/v2/retailers/:rid/users/:uid';

/** Adds the routes of promo codes, and of club memberships and their points. */
export function loyaltyRoutes(api: Routes, state: State): void {
  const preHandler = async (request: FastifyRequest, reply: FastifyReply) =>
    requireShopper(state, request, reply) ? undefined : reply;

  api.post(
    `${user}/promotions/:promotion`,
    { preHandler, schema: { params: ids('rid', 'uid', 'promotion'), body: record({ to: text, baseUrl: text }) } },
    () => ({}),
  );

  const query = record({ promoCode: text, userId: maybe(int) });
  api.get(
    '/v2/retailers/:rid/promotions/_query',
    { preHandler, schema: { params: ids('rid'), querystring: query } },
    ({ query }, reply) =>
      query.promoCode.toUpperCase() === 'FRIEND'
        ? { promotion: { names: { 1: 'חבר מביא חבר', 2: 'A friend brings a friend' }, promotionId: 7, inviteId: 70 } }
        : reply.code(404).send({ error: 'Promo code unidentified' }),
  );

  const clubs = `${user}/loyalty-clubs`;
  const member = { preHandler, schema: { params: ids('rid', 'uid') } };
  const membership = { preHandler, schema: { params: ids('rid', 'uid', 'id') } };
  api.patch(`${clubs}/_sync-expired`, member, () => ({ isExpired: false }));
  api.post(
    `${clubs}/_auto-connect`,
    { preHandler, schema: { ...member.schema, querystring: record({ force: maybe(flag) }) } },
    () => ({}),
  );
  api.post(`${clubs}/_auto-renew`, member, () => ({ isDeleted: false, isChanged: false }));
  api.post(
    `${clubs}/_extended-registration`,
    { preHandler, schema: { ...member.schema, body: table(anything) } },
    ({ body, params }) => {
      if ('password' in body) throw malformed('the club takes no password');
      joinClub(
        state,
        state.shoppers.find(({ id }) => id === params.uid)!,
        driver,
      );
      return {};
    },
  );
  api.get(`${clubs}/:id/_points`, membership, ({ params }) => ({
    points: pointsLeft(state, params.uid),
    token: 'points',
  }));
  const membershipOf = ({ uid, id }: { uid: number; id: number }) =>
    state.shoppers.find(each => each.id === uid)?.loyaltyClubs?.find(each => each.id === id);
  api.post(
    `${clubs}/:id/insertUserRedemptionPoints`,
    {
      preHandler,
      schema: {
        params: ids('rid', 'uid', 'id'),
        body: record({ redeemedPointsAmount: number, pointsToken: text, cartId: int }),
      },
    },
    ({ params, body }, reply) => {
      const found = membershipOf(params);
      // `redeemedPointsAmount` is money if the checkout sends it, but a number of points if the club's page does.
      if (
        !found ||
        body.redeemedPointsAmount <= 0 ||
        body.redeemedPointsAmount > pointsLeft(state, params.uid) ||
        !state.carts.has(body.cartId)
      ) {
        return reply.code(400).send({ error: 'Not enough points' });
      }
      found.redeemedPointsAmount = body.redeemedPointsAmount;
      return {};
    },
  );
  api.delete(
    `${clubs}/:id/deleteUserRedemptionPoints/:cart`,
    { preHandler, schema: { params: ids('rid', 'uid', 'id', 'cart') } },
    ({ params }) => {
      delete membershipOf(params)?.redeemedPointsAmount;
      return {};
    },
  );
  api.get(`${clubs}/:id/_lastTransactions`, membership, () => transactions(state.now()));
  api.delete(`${clubs}/:id`, membership, ({ params }) => {
    const shopper = state.shoppers.find(({ id }) => id === params.uid)!;
    shopper.loyaltyClubs = shopper.loyaltyClubs?.filter(({ id }) => id !== params.id);
    shopper.loyaltyClubCardId = shopper.loyaltyClubs?.[0]?.loyaltyCardId ?? null;
    return {};
  });
}

/** Returns the value of the points in money. */
function worthOf(points: number): number {
  const { pointsToCashbackAmount = 1, cashbackAmount = 0 } = driver.clientConfig!.loyaltyClubs![CLUB];
  return (points / pointsToCashbackAmount) * cashbackAmount;
}

/** Takes off the points that paid this amount of an order, and clears the points that were reserved for it. */
export function spendPoints(shopper: Shopper, amount = 0): void {
  shopper.points = Math.max(0, Math.round((shopper.points ?? 0) - amount / worthOf(1)));
  for (const club of shopper.loyaltyClubs ?? []) delete club.redeemedPointsAmount;
}

/** Gives back the points that paid this amount of a cancelled order. */
export function returnPoints(shopper: Shopper, amount = 0): void {
  shopper.points = Math.round((shopper.points ?? 0) + amount / worthOf(1));
}
