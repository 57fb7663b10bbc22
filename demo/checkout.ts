import type { TimeSlot } from '../src/app/areas/types.ts';
import { addressFields, requireShopper } from './account.ts';
import { shopTime } from './areas.ts';
import { type Cart, cartTotal, isTaxOnTop, priceCart } from './cart.ts';
import type { Area, Branch } from './data/branches.ts';
import { type PlacedOrder, lineOf, taxOf } from './data/orders.ts';
import { timesOf } from './data/slots.ts';
import type { Shopper } from './data/users.ts';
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
  text,
} from './forms.ts';
import { couponPoints } from './coupons.ts';
import { roundToCents, fullPrice } from './promotions.ts';
import { joinOrderedClubs } from './joining.ts';
import { spendPoints } from './loyalty.ts';
import type { State } from './state.ts';

const V2 = '/v2/retailers/:rid/branches/:bid/users/:uid';
const params = ids('rid', 'bid', 'uid');
/** The number of orders after which a slot is full. */
const SLOT_HOLDS = 20;
/** The number of pieces or kilograms after which a product is out of stock. */
const STOCK = 500;
/** Ids of payment methods: a club's points, the account of an office, and an EBT card. */
export const POINTS = 11;
const CREDIT = 7;
export const EBT = 9;
/** Payment methods whose `token` is the number of the shopper's account, and not that of a single payment. */
const BY_ACCOUNT = [3, 5];
/** The fields of an order for what an EBT card pays, by the `typeId` of the payment: food stamps (3) and cash (4). */
export const EBT_PARTS: Partial<Record<number, 'ebtSNAPPayment' | 'ebtCashPayment'>> = {
  3: 'ebtSNAPPayment',
  4: 'ebtCashPayment',
};

/** The fields of a payment. Several payments can share the cost of an order. */
export const paymentFields = {
  methodId: int,
  typeId: maybe(int),
  amount: maybe(number),
  preAuthAmount: maybe(number),
  paymentsNumber: maybe(int),
  isMain: maybe(flag),
  token: maybe(text),
  creditCardId: maybe(int),
  cvv: maybe(text),
  isLoyalty: maybe(flag),
  billingAgreement: maybe(orNull(text)),
  authNum: maybe(text),
  skip3DS: maybe(flag),
  isPaymentCompleted: maybe(flag),
  lastFourDigits: maybe(text),
  queryTransId: maybe(text),
  userLoyaltyClubId: maybe(int),
};
const payment = record(paymentFields);

export const orderFields = {
  receiptOption: maybe(int),
  cartId: int,
  /** Missing if the shopper collects the order. */
  address: maybe(record({ ...addressFields, isNewAddressVersion: flag, isDropPinAddress: maybe(flag) })),
  deliveryMethod: int,
  comments: maybe(text),
  areaId: int,
  friendlyName: text,
  substitutePreferences: maybe(int),
  phoneNumber: text,
  languageId: int,
  geoCoordinates: record({ lat: maybe(orNull(number)), lng: maybe(orNull(number)) }),
  externalPlaceId: maybe(orNull(text)),
  customPhoneValidation: flag,
  phoneNumberObject: anything,
  pickingBranchId: maybe(int),
  leaveByTheDoor: flag,
  shippingCarrierCode: maybe(text),
  shippingServiceCode: maybe(text),
  deliveryTimeId: maybe(int),
  deliveryTimeDate: maybe(text),
  asapPreference: maybe(flag),
  invitePromotion: maybe(anything),
  barcode: maybe(text),
  taxSaved: maybe(number),
  ebtWeightDeposit: maybe(number),
  pickingRetailerId: maybe(orNull(int)),
  pickingRetailerBranchId: maybe(orNull(int)),
  payments: list(payment),
  checkoutResponse: maybe(anything),
  metaData: maybe(text),
  savePreviousMetaData: maybe(flag),
  includeGaCookies: maybe(flag),
  retries: maybe(int),
};
const orderRequest = record(orderFields);
export type Request = FormOf<typeof orderRequest>;

/** Adds the routes that turn carts into orders. */
export function checkoutRoutes(api: Routes, state: State): void {
  api.post(
    `${V2}/isDuplicateOrder`,
    {
      schema: {
        params,
        body: record({
          cartId: int,
          areaId: int,
          deliveryTimeId: maybe(int),
          deliveryTimeDate: maybe(text),
          total: number,
        }),
      },
    },
    (request, reply) => {
      if (!requireShopper(state, request, reply)) return reply;
      const order = state.orders.find(({ cartId }) => cartId === request.body.cartId);
      return { orderExists: !!order, orderId: order?.id };
    },
  );

  api.post(`${V2}/_checkout`, { schema: { params, body: orderRequest } }, (request, reply) => {
    const shopper = requireShopper(state, request, reply);
    if (!shopper) return reply;
    const { payments, checkoutResponse } = request.body;
    // If the shopper has paid on the provider's page, the order was placed there. The app only sends the result back.
    if (checkoutResponse) return checkoutResponse;
    refuseReleasedPayments(state, payments);
    const { order, status, refusal } = checkOut(state, shopper, request.params.bid, request.body);
    return order ? { id: order.id, isCreditCardLoyalty: false } : reply.code(status!).send(refusal);
  });

  api.post(
    `${V2}/_cancelTokenPayment`,
    { schema: { params, body: record({ payments: list(payment) }) } },
    (request, reply) => {
      if (!requireShopper(state, request, reply)) return reply;
      for (const { methodId, token } of request.body.payments) {
        if (BY_ACCOUNT.includes(methodId)) throw malformed("the number of an account, which isn't to be cancelled");
        if (token) state.releasedTokens.add(token);
      }
      return {};
    },
  );
}

/** Throws an error, which refuses the request, if one of the payments has been cancelled. */
export function refuseReleasedPayments({ releasedTokens }: State, payments: Request['payments'] | null = []): void {
  if (payments?.some(({ token }) => releasedTokens.has(token!))) throw malformed('a payment that was released');
}

export interface Outcome {
  order?: PlacedOrder;
  status?: number;
  refusal?: { error?: string; code?: string; orderId?: number };
}

/** Turns the cart into an order, or returns why that isn't possible. */
export function checkOut(state: State, shopper: Shopper, branchId: number, body: Request): Outcome {
  const refuse = (refusal: Outcome['refusal'], status = 400) => ({ refusal, status });
  const existing = state.orders.find(order => order.cartId === body.cartId);
  if (existing) return refuse({ error: 'Already checked out', orderId: existing.id }, 409);
  const cart = state.carts.get(body.cartId);
  const isScanned = !!body.barcode;
  if (!cart || (!cart.lines.size && !isScanned) || cart.owner !== shopper.id)
    return refuse({ error: 'Your cart is empty' });
  const { branch, area } = findBranchAndArea(state, branchId, body);
  if (!branch || !area) return refuse({ error: 'Sorry, we do not deliver to your area' });
  if (body.deliveryMethod !== area.deliveryTypeId) throw malformed("a delivery method that isn't the area's");
  if (!body.address !== (area.deliveryTypeId === 2)) throw malformed('an address is for deliveries only');
  const slot = findFreeSlot(state, area, body.deliveryTimeId);
  if (isSlotGone(state, branchId, body)) return refuse({ code: 'deliveryTimeNotAvailable' });
  const wrong = findPaymentError(state, body.payments, amountDue(body, cartTotal(state, cart)));
  if (wrong) return refuse({ error: wrong });
  const { methodId } = body.payments.at(-1)!;
  if (exceedsOfficeCredit(shopper, methodId, mainPaymentAmount(body, cartTotal(state, cart))))
    return refuse(BEYOND_CREDIT);
  return { order: placeOrder(state, { shopper, cart, branch, area, slot, body }) };
}

function findBranchAndArea({ retailer }: State, branchId: number, { areaId }: Pick<Request, 'areaId'>) {
  const branch = retailer.branches.find(({ id }) => id === branchId);
  return { branch, area: branch?.areas.find(({ id }) => id === areaId) };
}

/** Whether the slot is full or has passed. */
export function isSlotGone(state: State, branchId: number, body: Pick<Request, 'areaId' | 'deliveryTimeId'>): boolean {
  const { area } = findBranchAndArea(state, branchId, body);
  return !!area && !area.isShipped && !findFreeSlot(state, area, body.deliveryTimeId);
}

export const findFreeSlot = (state: State, area: Area, id?: number): TimeSlot | undefined => {
  const { 1: days = [], 5: express } = timesOf(area, shopTime(state), state.takenSlots, 60).localDelivery ?? {};
  return [...days.flatMap(({ times }) => times), ...(express && !express.isFull ? [express] : [])].find(
    slot => slot.id === id,
  );
};

/**
 * Returns what the shopper has to pay for an order. If food stamps pay a part of it, there is a deposit for weighed
 * products, and less tax.
 */
export const amountDue = (
  { ebtWeightDeposit = 0, taxSaved = 0 }: Pick<Request, 'ebtWeightDeposit' | 'taxSaved'>,
  total: number,
): number => roundToCents(total + ebtWeightDeposit - taxSaved);

/** Returns the amount of the main payment: what the other payments leave over. */
const mainPaymentAmount = (body: Request, total: number): number =>
  roundToCents(body.payments.slice(0, -1).reduce((left, { amount }) => left - (amount ?? 0), amountDue(body, total)));

/**
 * Returns an error if the payments before the main one exceed the total. The main payment comes last, and pays the
 * rest.
 */
function findPaymentError({ retailer }: State, payments: Request['payments'], total: number): string | undefined {
  const main = payments.filter(({ isMain }) => isMain);
  if (main.length !== 1 || !payments.at(-1)!.isMain) throw malformed('one payment has to be the main one, the last');
  const isCvvAsked = retailer.settings['isCvvShownForCheckout'] !== 'false';
  if (isCvvAsked && main[0].creditCardId && !main[0].cvv) throw malformed('a stored card without its security code');
  const parts = payments.slice(0, -1);
  if (parts.some(({ amount }) => !(amount! > 0))) throw malformed('a payment without an amount');
  const sum = parts.reduce((all, { amount }) => all + amount!, 0);
  return sum > total + 0.001 ? 'Amount exceeded order balance' : undefined;
}

interface Booking {
  shopper: Shopper;
  cart: Cart;
  branch: Branch;
  area: Area;
  slot?: TimeSlot;
  body: Request;
}

/** Returns the fields of an order that come from its cart: the lines and their sums. */
export function orderContentOf(state: State, cart: Cart, orderId: number) {
  const lines = priceCart(state, cart).lines.flatMap((line, at) => {
    const { isCase = false, quantity, type, totalGifts = 0, totalClubsGifts = 0 } = line;
    const { comments, productPropertyValue, weighableProductUnits } = line;
    const product = state.products.find(({ id }) => id === line.product?.id);
    if (!product) return [];
    const totalPrice = roundToCents(fullPrice({ product, isCase, quantity }) - totalGifts - totalClubsGifts);
    const ordered = lineOf(product, quantity, orderId * 100 + at, type);
    return {
      ...ordered,
      isCase,
      comments,
      productPropertyValue: productPropertyValue ?? undefined,
      weighableProductUnits,
      totalPrice,
    };
  });
  return {
    lines,
    itemsCount: lines.filter(({ type }) => type === 1).length,
    totalAmount: cartTotal(state, cart),
    totalTax: taxOf(lines, isTaxOnTop(state)),
    deliveryFee: lines.find(({ type }) => type === 2)?.totalPrice ?? 0,
  };
}

function placeOrder(state: State, { shopper, cart, branch, area, slot, body }: Booking): PlacedOrder {
  const id = Math.max(...state.orders.map(order => order.id)) + 37;
  const content = orderContentOf(state, cart, id);
  const { totalAmount } = content;
  const { text1: addressText = branch.location, city = branch.city, zipCode } = body.address ?? {};
  const parts = body.payments.slice(0, -1);
  const { methodId, creditCardId } = body.payments.at(-1)!;
  const rest = mainPaymentAmount(body, totalAmount);
  const order: PlacedOrder = {
    id,
    userId: shopper.id,
    cartId: cart.id,
    branchId: branch.id,
    branchAreaId: area.id,
    branchDeliveryTypeId: area.deliveryTypeId as PlacedOrder['branchDeliveryTypeId'],
    branchAreaTypeId: area.deliveryTypeId === 2 ? 5 : 1,
    timePlaced: state.now().toISOString(),
    deliveryTimeTypeId: slot?.type ?? 3,
    ...(slot && arrivalTimes(state, slot)),
    deliveryTimeDaysRange: slot ? undefined : 4,
    statusId: 1,
    aisleStatuses: [],
    isCustomerEditBlocked: false,
    substitutePreferences: body.substitutePreferences,
    fixedAddress: area.deliveryTypeId === 2 ? area.name : `${addressText}, ${city}`,
    addressText,
    city,
    zipCode,
    ...content,
    initialCheckoutCharge: totalAmount,
    ebtSnapTaxSaved: body.taxSaved,
    ebtWeightDeposit: body.ebtWeightDeposit,
    paymentData: {
      mainPayment: {
        paymentMethodId: methodId,
        lastFourDigits: shopper.creditCards?.find(card => card.id === creditCardId)?.lastFourDigits,
        initialAmount: rest,
        amountCharged: null,
      },
      ...ebtPaymentData(shopper, parts),
      secondaryPayments: parts
        .filter(part => part.methodId !== EBT)
        .map(part => ({ paymentMethodId: part.methodId, initialAmount: part.amount })),
    },
    boxes: [],
  };
  state.orders.push(order);
  shopper.points = (shopper.points ?? 0) - couponPoints(state, order);
  state.carts.delete(cart.id);
  joinOrderedClubs(state, shopper, cart);
  spendPoints(shopper, parts.find(part => part.methodId === POINTS)?.amount);
  chargeOfficeAccount(shopper, order, rest);
  closeSlotIfFull(state, order, slot);
  const goods = content.lines.filter(({ type }) => type === 1);
  for (const { productId, quantity = 0 } of goods) reduceStock(state, productId!, quantity);
  return order;
}

/** Returns when the order arrives. For express delivery, that is a number of minutes from now. */
function arrivalTimes(state: State, slot: TimeSlot): Pick<PlacedOrder, 'shippingTimeFrom' | 'shippingTimeTo'> {
  const { from, to, preCheckoutTimeFrom, preCheckoutTimeTo } = slot;
  if (!preCheckoutTimeFrom || !preCheckoutTimeTo) return { shippingTimeFrom: from, shippingTimeTo: to };
  const minutesFromNow = (minutes: number) => new Date(shopTime(state).getTime() + minutes * 60_000).toISOString();
  return { shippingTimeFrom: minutesFromNow(preCheckoutTimeFrom), shippingTimeTo: minutesFromNow(preCheckoutTimeTo) };
}

export const BEYOND_CREDIT = { error: 'Cart amount higher', code: 'creditCustomerLimited' };

export const exceedsOfficeCredit = (shopper: Shopper, methodId: number | undefined, amount: number): boolean =>
  methodId === CREDIT && amount > (shopper.creditCustomerRemainingSum ?? 0) + 0.001;

/** Takes the amount off an office's account if the order is paid from that account. A negative amount is given back. */
export function chargeOfficeAccount(shopper: Shopper, { paymentData }: PlacedOrder, amount: number): void {
  if (paymentData?.mainPayment?.paymentMethodId !== CREDIT) return;
  shopper.creditCustomerRemainingSum = roundToCents((shopper.creditCustomerRemainingSum ?? 0) - amount);
}

function ebtPaymentData({ ebtCards }: Shopper, payments: Request['payments']): PlacedOrder['paymentData'] {
  const parts = payments.filter(({ methodId }) => methodId === EBT);
  if (!parts.length) return {};
  const lastFourDigits = ebtCards?.find(({ id }) => id === parts[0].creditCardId)?.lastFourDigits;
  const amounts = parts.map(({ typeId, amount }) => [
    EBT_PARTS[typeId!],
    { preAuthAmount: amount, initialAmount: amount, amountCharged: null },
  ]);
  return { ebtPayment: { lastFourDigits }, ...Object.fromEntries(amounts) };
}

export function closeSlotIfFull({ orders, takenSlots }: State, { branchAreaId }: PlacedOrder, slot?: TimeSlot): void {
  const hasSameSlot = (order: PlacedOrder) =>
    order.branchAreaId === branchAreaId && order.shippingTimeFrom === slot?.from;
  if (slot && orders.filter(hasSameSlot).length >= SLOT_HOLDS) takenSlots.add(slot.id);
}

function reduceStock({ products, sold }: State, productId: number, quantity: number): void {
  const all = (sold.get(productId) ?? 0) + quantity;
  sold.set(productId, all);
  const product = products.find(each => each.productId === productId)!;
  if (all >= STOCK) product.branch.isOutOfStock = true;
}
