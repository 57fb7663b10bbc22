import type { FastifyReply, FastifyRequest } from 'fastify';
import type { ServerCartAnswer, ServerLine } from '../src/app/cart/types.ts';
import { userIdOf } from './account.ts';
import type { Product } from './data/products.ts';
import {
  type FormOf,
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
} from './forms.ts';
import { type Wanted, roundToCents, fullPrice, giftsOf, discountsByLine, reminders, taxOn } from './promotions.ts';
import type { State } from './state.ts';
import { translate, languageOf } from './words.ts';

const DELIVERY = 2;
/** The highest quantity of one product in a cart. */
const MOST = 500;

const change = record({
  quantity: maybe(number),
  soldBy: maybe(orNull(text)),
  comments: maybe(text),
  isCase: maybe(flag),
  metaData: maybe(anything),
  adConversionUrl: maybe(text),
  adminComments: maybe(text),
  productPropertyValueId: maybe(int),
  isPseudo: maybe(flag),
  text: maybe(text),
  categoryId: maybe(orNull(int)),
  retailerProductId: maybe(int),
  type: maybe(int),
  areaId: maybe(int),
  deliveryTypeId: maybe(int),
  isForAllUsers: maybe(flag),
  delete: maybe(flag),
});
type Change = FormOf<typeof change>;

const request = record({
  lines: list(change),
  deleteCart: maybe(int),
  merge: maybe(flag),
  paymentMethodId: maybe(int),
  skipActiveProductsValidation: maybe(flag),
  excludeCouponValidation: maybe(flag),
  originatedId: maybe(int),
  timeTravel: maybe(record({ date: text, override: flag })),
  trafficParams: maybe(table(text)),
  source: maybe(text),
  deliveryProduct: maybe(flag),
  deliveryProduct_Id: maybe(int),
  deliveryType: maybe(int),
  couponRedemptions: maybe(table(int)),
});
type Request = FormOf<typeof request>;

export interface Cart {
  id: number;
  /** The id of the shopper. A guest's cart has none. */
  owner?: number;
  /** The lines by the keys that `keyOf()` returns. */
  lines: Map<string, Change>;
  /** Ids of the clubs whose promotions apply to the cart. */
  loyalty?: number[];
  /** The day for which the app wants discounts in addition to today's. Responses call them "potential". */
  pricedFor?: Date;
  editOrderId?: number;
  branchId?: number;
  /** The referring page and the URL's parameters with which the shopper came to the shop. */
  cameBy?: Record<string, string>;
}

const carts = '/v2/retailers/:rid/branches/:bid/carts';
const inCart = ids('rid', 'bid', 'cartId');
const clubs = record({ loyalty: maybe(list(int)) });

/**
 * Adds the routes of the carts. Responses contain the discount of each line, but no totals: the app calculates them.
 */
export function cartRoutes(api: Routes, state: State): void {
  let lastCartId = 9000;

  /**
   * Returns the cart with this id, and makes the sender its owner, so that a guest's cart stays theirs after the login.
   * Responds with an error and returns undefined if there is no such cart, or if it is another shopper's.
   */
  const claimCart = (from: Pick<FastifyRequest, 'headers'>, id: number, reply: Pick<FastifyReply, 'code'>) => {
    const cart = state.carts.get(id);
    const user = userIdOf(state, from);
    if (!cart) reply.code(404).send({ error: 'Cart not found' });
    else if (cart.owner && cart.owner !== user) reply.code(403).send({ error: 'Unauthorized action' });
    else return Object.assign(cart, { owner: user });
    return undefined;
  };

  const updateCart = (
    cart: Cart,
    {
      body,
      headers,
      params: { bid },
      query,
    }: { body: Request; params: { bid: number }; query: { loyalty?: number[] } } & Pick<FastifyRequest, 'headers'>,
    reply: Pick<FastifyReply, 'code'>,
  ) => {
    body.lines.forEach(refuseIncomplete);
    const errors = body.lines.flatMap((line, at) => {
      const msg = whyRefused(state, line, languageOf(headers));
      return msg ? [{ param: `lines[${at}].quantity`, msg }] : [];
    });
    if (errors.length) return reply.code(400).send({ errors });
    for (const line of body.lines) applyChange(state, cart, line);
    if (body.deleteCart) deleteOtherCart(state, cart, body.deleteCart, body.merge);
    cart.cameBy = body.trafficParams ?? cart.cameBy;
    cart.loyalty = query.loyalty;
    cart.pricedFor = body.timeTravel && new Date(body.timeTravel.date);
    // Products that are no longer sold stay in the cart if the app asks for it, or if the cart holds an order being
    // edited and the request changes no lines.
    const withInactive = body.skipActiveProductsValidation || (!!cart.editOrderId && !body.lines.length);
    return dropUnsoldAndPrice(state, cart, bid, query.loyalty, withInactive);
  };

  api.post(carts, { schema: { params: ids('rid', 'bid'), querystring: clubs, body: request } }, (request, reply) => {
    const cart: Cart = { id: ++lastCartId, owner: userIdOf(state, request), lines: new Map() };
    state.carts.set(cart.id, cart);
    return updateCart(cart, request, reply);
  });

  api.patch(`${carts}/:cartId`, { schema: { params: inCart, querystring: clubs, body: request } }, (request, reply) => {
    const cart = claimCart(request, request.params.cartId, reply);
    return cart ? updateCart(cart, request, reply) : reply;
  });

  api.get(
    carts,
    {
      schema: {
        params: ids('rid', 'bid'),
        querystring: record({ loyalty: maybe(list(int)), trafficParams: maybe(table(text)) }),
      },
    },
    (request, reply) => {
      const { loyalty, trafficParams } = request.query;
      const cart = cartsOf(state, userIdOf(state, request)).at(-1);
      if (!cart) return reply.code(404).send({ error: 'Cart not found' });
      cart.cameBy = trafficParams ?? cart.cameBy;
      return dropUnsoldAndPrice(state, cart, request.params.bid, loyalty);
    },
  );

  api.post(
    `${carts}/:cartId/delivery-line`,
    { schema: { params: inCart, body: record({ areaId: int, deliveryTypeIds: list(int) }) } },
    (request, reply) => {
      const cart = claimCart(request, request.params.cartId, reply);
      if (!cart) return reply;
      if ([...cart.lines.values()].some(({ type }) => type === DELIVERY)) {
        applyChange(state, cart, { retailerProductId: -1, type: DELIVERY, quantity: 1, areaId: request.body.areaId });
      }
      return {};
    },
  );
}

/** Returns the carts of a shopper, the newest last. */
export const cartsOf = ({ carts }: State, user?: number): Cart[] =>
  [...carts.values()].filter(({ owner }) => user !== undefined && owner === user);

const keyOf = ({ isPseudo, text, retailerProductId, isCase }: Change): string =>
  `${isPseudo ? `"${text}"` : retailerProductId}${isCase ? ' cases' : ''}`;

const productOf = ({ products }: State, { retailerProductId }: Change): Product | undefined =>
  products.find(({ id }) => id === retailerProductId);

/** Throws an error, which refuses the request, if a line lacks a field that lines of its kind must have. */
function refuseIncomplete(line: Change): void {
  const needed = [...(line.isPseudo ? ['text'] : ['retailerProductId', 'type']), ...(line.delete ? [] : ['quantity'])];
  const missing = needed.filter(name => !(name in line));
  if (missing.length) throw malformed(`a line without ${missing.join(' and ')}`);
}

/**
 * Returns why a line is refused, or undefined if it isn't. The text is in the shopper's language, because the app shows
 * it as it is.
 */
function whyRefused(state: State, line: Change, language?: number): string | undefined {
  if (line.delete || line.isPseudo || line.type === DELIVERY) return undefined;
  if (!productOf(state, line)) return translate(language, 'We don’t sell this product');
  if (line.quantity! <= MOST) return undefined;
  return translate(language, 'We have no more than {most} of it').replace('{most}', `${MOST}`);
}

function applyChange(state: State, cart: Cart, line: Change): void {
  if (line.type === DELIVERY && !line.delete) {
    for (const [key, { type }] of cart.lines) if (type === DELIVERY) cart.lines.delete(key);
    const area = state.retailer.branches.flatMap(({ areas }) => areas).find(({ id }) => id === line.areaId);
    // The id -1 stands for any delivery fee. The area decides which product is used for it.
    if (line.retailerProductId === -1) line = { ...line, retailerProductId: area?.deliveryProduct_Id ?? -1 };
  }
  if (line.delete || !line.quantity) cart.lines.delete(keyOf(line));
  else cart.lines.set(keyOf(line), line);
}

/**
 * Deletes the cart with this id if it belongs to the same shopper or to a guest. With `merge`, moves those of its lines
 * into `cart` that `cart` doesn't contain yet.
 */
function deleteOtherCart(state: State, cart: Cart, id: number, merge?: boolean): void {
  const other = state.carts.get(id);
  if (!other || (other.owner && other.owner !== cart.owner)) return;
  state.carts.delete(id);
  for (const [key, line] of merge ? other.lines : []) if (!cart.lines.has(key)) cart.lines.set(key, line);
}

function dropUnsoldAndPrice(
  state: State,
  cart: Cart,
  branchId: number,
  loyalty?: number[],
  withInactive?: boolean,
): ServerCartAnswer {
  const isSold = (product?: Product) =>
    !product || (product.branch.isActive !== false && !state.notSoldAt.get(branchId)?.has(product.id));
  const isGone = (line: Change) => !withInactive && !isSold(productOf(state, line));
  const gone = [...cart.lines].filter(([, line]) => isGone(line));
  for (const [key] of gone) cart.lines.delete(key);
  const inactiveLines = gone.map(([, line]) => {
    const product = productOf(state, line);
    const { retailerProductId, isCase } = line;
    return { retailerProductId, isCase, text: product?.names[2].short, product };
  });
  const countProducts = ({ lines }: Cart) => [...lines.values()].filter(({ type }) => type !== DELIVERY).length;
  // Leaves out the cart of an order being edited. If the shopper merged it, its products would be ordered twice.
  const isMergeable = (each: Cart) => each !== cart && !each.editOrderId && countProducts(each);
  const other = cartsOf(state, cart.owner).findLast(isMergeable);
  const priced = priceCart(state, cart, loyalty);
  for (const line of priced.lines) {
    const product = productOf(state, line);
    if (product && !isSold(product)) line.product = { ...product, branch: { ...product.branch, isActive: false } };
  }
  return {
    cart: priced,
    otherCart: other && { id: other.id, linesCount: countProducts(other) },
    inactiveLines,
  };
}

function toWanted(state: State, line: Change): Wanted | undefined {
  const product = productOf(state, line);
  const quantity = line.quantity!;
  if (!product) return undefined;
  const isInPieces = product.isWeighable && product.weight && !line.isCase && line.soldBy !== 'Weight';
  return isInPieces
    ? { product, isCase: false, quantity: quantity * product.weight!, units: quantity }
    : { product, isCase: !!line.isCase, quantity };
}

/**
 * Returns the offers in the order in which they apply: first those of the coupons in the cart, then the specials,
 * beginning with those for the fewest products.
 */
const offersFor = (state: State, lines: Wanted[]) => [
  ...couponsIn(state, lines),
  ...state.specials.toSorted((a, b) => a.products.length - b.products.length),
];

const couponsIn = ({ coupons }: State, lines: Wanted[]) =>
  coupons.filter(({ coupon }) => lines.some(({ product }) => product === coupon));

/** Whether tax is added on top of the shop's prices. */
export const isTaxOnTop = ({ retailer }: State): boolean => !retailer['isRegularPriceWithTax'];

/** Returns the cart with the discounts of its lines, as the app receives it. */
export function priceCart(state: State, cart: Cart, loyalty = cart.loyalty ?? []) {
  const lines = [...cart.lines.values()].map(line => ({ line, want: toWanted(state, line) }));
  const priced = lines.flatMap(({ want }) => want ?? []);
  const offers = offersFor(state, priced);
  const now = discountsByLine(offers, priced, state.now());
  const then = discountsByLine(offers, priced, cart.pricedFor ?? state.now());
  const onProducts = reminders(state.specials, priced);
  return {
    id: cart.id,
    lines: lines.map(({ line, want }) => ({
      ...toServerLine(line, want),
      ...(want && giftsOf(want, now, then, loyalty)),
    })),
    specialReminders: { inCart: onProducts, onProducts, onCoupons: reminders(couponsIn(state, priced), priced) },
    multiPassDiscount: 0,
    multiPassObligo: 0,
    multiPassNoDiscountDepartments: [],
    cartMetaData: cart.cameBy ?? {},
    tipsWasRemoved: false,
    editOrderId: cart.editOrderId ?? null,
  };
}

function toServerLine(line: Change, want?: Wanted): ServerLine {
  const { isPseudo, isCase, text, comments, metaData, retailerProductId, categoryId, productPropertyValueId } = line;
  const type = (line.type ?? 1) as ServerLine['type'];
  if (isPseudo) {
    return {
      isPseudo,
      isCase,
      text,
      comments,
      metaData,
      type,
      quantity: line.quantity!,
      categoryId: categoryId ?? undefined,
    };
  }
  const property = want?.product.productProperties?.[0];
  const value = property?.values.find(({ id }) => id === productPropertyValueId);
  return {
    retailerProductId,
    isCase: !!isCase,
    type,
    comments,
    metaData,
    quantity: want?.quantity ?? line.quantity!,
    weighableProductUnits: want?.units,
    product: want?.product,
    productPropertyValue: value && { ...value, propertyNames: property?.names },
    isProductOutOfStock: want?.product.branch.isOutOfStock,
  };
}

/** Returns what the shop charges for all lines of the cart, including the delivery fee. */
export function cartTotal(state: State, cart: Cart, loyalty = cart.loyalty ?? []): number {
  const lines = [...cart.lines.values()].flatMap(line => toWanted(state, line) ?? []);
  const now = discountsByLine(offersFor(state, lines), lines, state.now());
  const prices = lines.map(line => {
    const { totalGifts, totalClubsGifts } = giftsOf(line, now, now, loyalty);
    const price = fullPrice(line) - totalGifts - totalClubsGifts;
    return isTaxOnTop(state) ? price + taxOn(line, price, true) : price;
  });
  return roundToCents(prices.reduce((sum, price) => sum + price, 0));
}
