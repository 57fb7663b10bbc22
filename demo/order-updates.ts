import type { OrderPayment } from '../src/app/payments/types.ts';
import { requireShopper } from './account.ts';
import { cartTotal } from './cart.ts';
import {
  type Outcome,
  BEYOND_CREDIT,
  EBT,
  EBT_PARTS,
  chargeOfficeAccount,
  refuseReleasedPayments,
  orderContentOf,
  exceedsOfficeCredit,
  paymentFields,
  findFreeSlot,
  closeSlotIfFull,
} from './checkout.ts';
import { couponPoints } from './coupons.ts';
import { type PlacedOrder, shown } from './data/orders.ts';
import type { Shopper } from './data/users.ts';
import { type FormOf, type Routes, flag, ids, int, list, maybe, number, orNull, record, text } from './forms.ts';
import { roundToCents } from './promotions.ts';
import type { State } from './state.ts';

const V2 = '/v2/retailers/:rid';
const NEW = 1;
const USER_CONFIRMED = 118;

const payments = orNull(list(record({ ...paymentFields, chargeType: maybe(text) })));
const update = record({
  newCartId: int,
  orderId: int,
  skipActiveProductsValidation: flag,
  newAreaDeliveryTimeId: maybe(orNull(int)),
  newDate: maybe(orNull(text)),
  payments: maybe(payments),
  payment: maybe(
    orNull(record({ ...paymentFields, preAuthWithStaticAmount: maybe(flag), preAuthStaticAmount: maybe(number) })),
  ),
  totalUpdateOrderAmount: maybe(number),
  ebtSnapTaxSaved: maybe(number),
  ebtWeightDeposit: maybe(number),
  creditCardReminder: maybe(number),
  isEnableUpdateTimeSlot: maybe(flag),
  isChangeDeliveryTime: maybe(flag),
});

export type Update = FormOf<typeof update>;

/** Changes an order to what the cart contains, or returns why that isn't possible. */
export function changeOrder(state: State, shopper: Shopper, body: Update): Outcome & { ebtBalance?: object } {
  const { orderId, newCartId, newAreaDeliveryTimeId, payments } = body;
  const refuse = (error: string, status = 400) => ({ refusal: { error, orderId }, status });
  const order = state.orders.find(({ id, userId }) => id === orderId && userId === shopper.id);
  const cart = state.carts.get(newCartId);
  // The order has already been changed. The app got no response to that request, and repeats it.
  if (order?.cartId === newCartId) return refuse('Already checked out', 409);
  if (!order || cart?.editOrderId !== orderId) return refuse('Your order can no longer be changed');
  if (order.statusId !== NEW) return refuse('Your order can no longer be changed', 409);
  const more = cartTotal(state, cart) - (order.totalAmount ?? 0);
  const { mainPayment } = order.paymentData ?? {};
  if (exceedsOfficeCredit(shopper, mainPayment?.paymentMethodId, more))
    return { refusal: { ...BEYOND_CREDIT, orderId }, status: 400 };
  if (newAreaDeliveryTimeId) {
    const area = state.retailer.branches.flatMap(({ areas }) => areas).find(({ id }) => id === order.branchAreaId)!;
    const slot = findFreeSlot(state, area, newAreaDeliveryTimeId);
    if (!slot) return { refusal: { code: 'deliveryTimeNotAvailable', orderId }, status: 400 };
    Object.assign(order, { shippingTimeFrom: slot.from, shippingTimeTo: slot.to });
    closeSlotIfFull(state, order, slot);
  }
  const pointsBefore = couponPoints(state, order);
  // The order keeps these two amounts, unless the shopper has chosen again how much an EBT card pays.
  const { ebtSnapTaxSaved, ebtWeightDeposit } = { ...order, ...body };
  Object.assign(order, orderContentOf(state, cart, orderId), { cartId: newCartId, ebtSnapTaxSaved, ebtWeightDeposit });
  if (payments) order.initialCheckoutCharge = order.totalAmount;
  chargeOfficeAccount(shopper, order, more);
  shopper.points = (shopper.points ?? 0) + pointsBefore - couponPoints(state, order);
  const isEbt = updateEbtPayment(order, (payments ?? []) as OrderPayment[]);
  updateMainPayment(order, (payments ?? []) as OrderPayment[], { rest: body.creditCardReminder, more });
  state.carts.delete(newCartId);
  return { order, ebtBalance: isEbt ? { fsBalanceUpdated: 120.5, cbBalanceUpdated: 64 } : undefined };
}

/** Adds the routes for changes of placed orders: by the shopper, or by the store with the shopper's approval. */
export function orderUpdateRoutes(api: Routes, state: State): void {
  api.post(
    `${V2}/branches/:bid/users/:uid/_checkoutUpdate`,
    { schema: { params: ids('rid', 'bid', 'uid'), body: update } },
    (request, reply) => {
      const shopper = requireShopper(state, request, reply);
      if (!shopper) return reply;
      refuseReleasedPayments(state, request.body.payments);
      const { order, status = 400, refusal, ebtBalance } = changeOrder(state, shopper, request.body);
      return order ? { id: order.id, ebtBalance } : reply.code(status).send(refusal);
    },
  );

  const findByToken = (id: number, token: string) =>
    state.orders.find(order => order.id === id && order.confirmationToken === token);
  api.get(
    `${V2}/orders/:id`,
    { schema: { params: ids('rid', 'id'), querystring: record({ userConfirmationToken: text }) } },
    ({ params, query }, reply) => {
      const order = findByToken(params.id, query.userConfirmationToken);
      return order ? shown(order) : reply.code(404).send({ error: 'Page not found' });
    },
  );
  api.post(
    `${V2}/orders/:id/_finishUserConfirm`,
    { schema: { params: ids('rid', 'id'), body: record({ userConfirmationToken: text, payments }) } },
    (request, reply) => {
      const shopper = requireShopper(state, request, reply);
      if (!shopper) return reply;
      const order = findByToken(request.params.id, request.body.userConfirmationToken);
      if (order?.userId !== shopper.id) return reply.code(404).send({ error: 'Page not found' });
      const { totalAmount: initialCheckoutCharge } = order;
      Object.assign(order, { initialCheckoutCharge, statusId: USER_CONFIRMED, confirmationToken: undefined });
      return {};
    },
  );

  // The page on which the shopper approves changes by the store. It doesn't belong to the app.
  api.get(
    '/collection-confirmation',
    { schema: { querystring: record({ orderId: int, userConfirmationToken: text }) }, config: { page: true } },
    ({ query: { orderId, userConfirmationToken } }, reply) => {
      const link = `/user-confirmation/update/${orderId}?${new URLSearchParams({ userConfirmationToken })}`;
      const page = `<!doctype html><html lang="en"><meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>Your order</title><h1>Order ${orderId}</h1><p>You have approved the changes.</p><a href="${link}">Pay for them</a>`;
      return reply.type('text/html').send(page);
    },
  );
}

/**
 * Updates how much the main payment (a card or wallet) pays for the order. If the app has sent the new amount, that is
 * `rest`. Otherwise, a new payment adds its `preAuthAmount`. Without a new payment, the amount changes by the
 * difference in price (`more`), except for the part that an EBT card pays.
 */
function updateMainPayment(
  { paymentData }: PlacedOrder,
  payments: OrderPayment[],
  { rest, more }: { rest?: number; more: number },
): void {
  const card = paymentData?.mainPayment;
  const isEbt = ({ methodId }: OrderPayment) => methodId === EBT;
  const byEbt = payments.filter(isEbt).reduce((sum, { preAuthAmount = 0 }) => sum + preAuthAmount, 0);
  const { preAuthAmount = more - byEbt } = payments.find(each => !isEbt(each)) ?? {};
  if (card) card.initialAmount = rest ?? roundToCents((card.initialAmount ?? 0) + preAuthAmount);
  // If the order has become so cheap that the main payment is negative, gift cards and the like pay less instead.
  for (const part of paymentData?.secondaryPayments?.toReversed() ?? []) {
    const over = Math.min(part.initialAmount ?? 0, Math.max(0, -(card?.initialAmount ?? 0)));
    part.initialAmount = roundToCents((part.initialAmount ?? 0) - over);
    if (card) card.initialAmount = roundToCents(card.initialAmount! + over);
  }
}

/**
 * Changes how much an EBT card pays for the order. Its new payments contain the differences, which may be negative.
 * Returns whether there are such payments.
 */
function updateEbtPayment({ paymentData }: PlacedOrder, payments: OrderPayment[]): boolean {
  const changes = payments.filter(({ methodId }) => methodId === EBT);
  for (const { typeId, amount = 0, preAuthAmount = amount } of changes) {
    const part = EBT_PARTS[typeId!]!;
    const sum = roundToCents((paymentData![part]?.preAuthAmount ?? 0) + preAuthAmount);
    paymentData![part] = { preAuthAmount: sum, initialAmount: sum, amountCharged: null };
  }
  return changes.length > 0;
}
