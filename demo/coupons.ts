import type { FastifyReply, FastifyRequest } from 'fastify';
import type { UserCoupon } from '../src/app/loyalty/types.ts';
import { requireShopper } from './account.ts';
import { type Cart, cartsOf, priceCart } from './cart.ts';
import type { PlacedOrder } from './data/orders.ts';
import { type Offer, couponKinds } from './data/specials.ts';
import { type Routes, flag, ids, maybe, record, text } from './forms.ts';
import { filters, matchesFilters } from './search.ts';
import type { State } from './state.ts';
import { languageOf } from './words.ts';

const ofUser = ids('rid', 'bid', 'uid');
const coupons = '/v2/retailers/:rid/branches/:bid/users/:uid/coupons';
/** The kind of the coupons that are in the cart without the products that they need. */
const WAITING = '5';

/** Adds the routes of the shoppers' personal coupons. */
export function couponRoutes(api: Routes, state: State): void {
  driverRoutes(api, state);
  const preHandler = async (request: FastifyRequest, reply: FastifyReply) =>
    requireShopper(state, request, reply) ? undefined : reply;
  const listing = record({
    extended: maybe(flag),
    countonly: maybe(flag),
    searchFilter: maybe(text),
    filters: maybe(filters),
  });

  api.get(coupons, { preHandler, schema: { params: ofUser, querystring: listing } }, ({ params, query, headers }) => {
    const all = couponsOf(state, params.uid, languageOf(headers));
    const wanted = query.searchFilter?.trim().toLowerCase() ?? '';
    const found = all.filter(each => each.names.toLowerCase().includes(wanted) && matchesFilters(each, query.filters));
    return {
      coupons: found.map(({ coupon }) => coupon),
      totalCoupons: found.length,
      points: pointsLeft(state, params.uid),
      tags: countById(found.flatMap(({ type }) => type)),
      categories: countById(found.flatMap(({ category }) => category)),
    };
  });

  api.get(
    `${coupons}/:ids`,
    { preHandler, schema: { params: record({ ...ofUser.properties, ids: text }), querystring: listing } },
    ({ params, headers }) =>
      couponsOf(state, params.uid, languageOf(headers))
        .map(({ coupon }) => coupon)
        .filter(({ id }) => params.ids.split(',').includes(String(id))),
  );

  api.patch(
    `${coupons}/connectCouponToUser`,
    { preHandler, schema: { params: ofUser, body: record({ uniqueCode: text }) } },
    ({ body }) => state.coupons.flatMap(({ coupon }) => (coupon?.localBarcode === body.uniqueCode ? coupon : [])),
  );
}

/** Adds the routes through which the club's page reaches the club's own system. */
function driverRoutes(api: Routes, state: State): void {
  const driver = '/v2/retailers/:rid/loyalty/drivers/:id';
  const params = ids('rid', 'id');
  const findMemberByCard = (card: string) =>
    state.shoppers.find(({ loyaltyClubs }) => loyaltyClubs?.some(({ loyaltyCardId }) => loyaltyCardId === card));
  api.get(
    `${driver}/memberByToken`,
    { schema: { params, querystring: record({ token: text }) } },
    ({ query }, reply) => {
      // In the sample club, the token is the number of the member's card.
      const member = findMemberByCard(query.token);
      if (!member) return reply.code(404).send({ error: 'Loyalty user not found' });
      const { loyaltyClubId, loyaltyCardId } = member.loyaltyClubs![0];
      return { loyaltyCardId, loyaltyClubId, points: pointsLeft(state, member.id), pointsToken: 'points' };
    },
  );
  api.get(
    `${driver}/externalRedeemCode`,
    { schema: { params, querystring: record({ cardId: text }) } },
    ({ query }, reply) =>
      findMemberByCard(query.cardId)
        ? JSON.stringify(`CLUB-${query.cardId.slice(-5)}`)
        : reply.code(404).send({ error: 'Loyalty user not found' }),
  );
}

/**
 * Returns the points that the shopper has left after paying for the coupons in their carts. The cart of an order being
 * edited doesn't count, because its coupons have already been paid.
 */
export function pointsLeft(state: State, uid: number): number {
  const { points = 0 } = state.shoppers.find(({ id }) => id === uid) ?? {};
  const carts = cartsOf(state, uid).filter(({ editOrderId }) => !editOrderId);
  const clipped = state.coupons.filter(({ coupon }) => isInCarts(carts, coupon!.id));
  return clipped.reduce((left, { points: price = 0 }) => left - price, points);
}

/** Returns how many points the coupons of an order have cost. */
export const couponPoints = ({ coupons }: State, { lines = [] }: Pick<PlacedOrder, 'lines'>): number =>
  coupons
    .filter(({ coupon }) => lines.some(({ productId }) => productId === coupon!.productId))
    .reduce((sum, { points = 0 }) => sum + points, 0);

const isInCarts = (carts: Cart[], id: number): boolean =>
  carts.some(({ lines }) => [...lines.values()].some(line => line.retailerProductId === id));

/** Removes duplicates, and adds to each entry how often it occurred. */
function countById<T extends { id: number | string }>(all: T[]): (T & { count: number })[] {
  const byId = new Map<number | string, T & { count: number }>();
  for (const one of all) byId.set(one.id, { ...one, count: (byId.get(one.id)?.count ?? 0) + 1 });
  return [...byId.values()];
}

/** Returns all coupons for a shopper, with the names, types and categories by which they can be filtered. */
function couponsOf(state: State, uid: number, language?: number) {
  const points = pointsLeft(state, uid);
  const cart = cartsOf(state, uid).at(-1);
  const reminders = cart ? priceCart(state, cart).specialReminders.onCoupons : {};
  return state.coupons.map(offer => {
    const { special, kind, products } = offer;
    const isWaiting = reminders[special.id]?.awarded === false;
    const { id, names } = products[0].family.categoriesPaths![0][0];
    return {
      coupon: toUserCoupon(offer, points, isInCarts(cartsOf(state, uid), offer.coupon!.id), language),
      names: `${special.names![1].name} ${special.names![2].name}`,
      type: [
        { id: String(kind), name: couponKinds[kind!] },
        ...(isWaiting ? [{ id: WAITING, name: WAITING_NAME }] : []),
      ],
      category: [{ id, names }],
    };
  });
}

const WAITING_NAME = 'Clipped but not in cart';

export function toUserCoupon(
  { special, coupon, products, points = 0, kind }: Offer,
  balance: number,
  isclipped: boolean,
  language?: number,
): UserCoupon {
  const { id, endDate, loyaltyClubsIds, icons, hasMultipleBuckets, names } = special;
  const isHebrew = language === 1;
  const { name, promotionTag } = names![isHebrew ? 1 : 2];
  return {
    id: coupon!.id,
    couponName: name!.split(':')[0],
    localName: coupon!.localBarcode,
    description: `${isHebrew ? `על ${products.length} מוצרים` : `On ${products.length} products`}: ${promotionTag}`,
    terms: isHebrew
      ? '<p>קופון אחד להזמנה.</p><p>אין כפל מבצעים על <b>אותו מוצר</b>.</p>'
      : '<p>One coupon an order.</p><p>Not together with other specials on the <b>same product</b>.</p>',
    couponEndDate: endDate,
    remainingredemptions: special.limit ?? 3,
    pointrequirement: points,
    notEnoughPoints: !isclipped && balance < points,
    isclipped,
    tags: [couponKinds[kind!]],
    showReminder: false,
    special: {
      id,
      localId: String(id),
      endDate,
      loyaltyClubsIds,
      icons,
      hasMultipleBuckets,
      showProductsFrom: 'purchases',
    },
  };
}
