import { randomUUID } from 'node:crypto';
import type { FastifyReply } from 'fastify';
import type { PaymentFinish } from '../src/app/payments/types.ts';
import { requireShopper } from './account.ts';
import { cartTotal } from './cart.ts';
import { type Request as OrderRequest, checkOut, amountDue, isSlotGone } from './checkout.ts';
import type { Shopper } from './data/users.ts';
import { type Routes, anything, flag, ids, int, maybe, number, record, table, text } from './forms.ts';
import { joinByCreditCard } from './joining.ts';
import { type Update, changeOrder } from './order-updates.ts';
import { type PageForm, sendExpiredPage, finishPage, formPage, waitingPage } from './payment-pages.ts';
import { roundToCents } from './promotions.ts';
import type { State } from './state.ts';
import { translate } from './words.ts';

const ofUser = '/retailers/:rid/users/:uid';

/** A shopper's visit to the payment provider's page. */
interface Visit {
  form: PageForm;
  /** The name of the message that tells the app the outcome. */
  finish: string;
  languageId?: number;
  /** The origin of the back end, to which the shopper returns from the provider. */
  home: string;
  /** Called when the provider accepts the number. Returns the outcome for the app. */
  accept: (number: string) => PaymentFinish;
  /** Whether the page adds a card. The message of such a page contains a refusal as `err` instead of `error`. */
  isAddCard: boolean;
  outcome?: PaymentFinish;
}

const asked = {
  token: text,
  cartId: maybe(int),
  orderId: maybe(int),
  languageId: maybe(int),
  city: maybe(text),
};
const adding = record({
  ...asked,
  branchId: maybe(int),
  addUserAddress: maybe(flag),
  address: maybe(text),
  country: maybe(text),
  countryCode: maybe(text),
});
const paying = record({
  ...asked,
  creditCardId: maybe(int),
  cvv: maybe(text),
  addressText: maybe(text),
  zipCode: maybe(text),
  isPickup: maybe(int),
  deliveryDate: maybe(text),
});

/** An order, or a change to one, that the back end makes as soon as the shopper has paid on the provider's page. */
type Ordered = OrderRequest &
  Update & { action: 'checkout' | 'checkoutUpdate' | 'finishUserConfirm'; branchId: number };

/** What the app sends to open the payment page for a card. For `_init-external-payment`, that is the whole order. */
interface CardPayment extends Partial<Pick<OrderRequest, 'taxSaved' | 'ebtWeightDeposit'>> {
  cartId?: number;
  /** The id of a placed order, if the shopper pays for changes to it. */
  orderId?: number;
  creditCardId?: number;
  languageId?: number;
  payments?: { methodId?: number; amount?: number }[];
}

/**
 * Adds the payment provider's pages, and the routes that open them. As with a real provider, these pages are on another
 * host. Afterwards the shopper returns to the back end's host. Of a credit card, only the last four digits are stored.
 */
export function paymentRoutes(api: Routes, state: State): void {
  const visits = new Map<string, Visit>();
  /** Payment tokens of EBT cards whose PIN has been entered. */
  const ebtTokens = new Set<string>();

  const redirectToProvider = (
    host: string,
    reply: Pick<FastifyReply, 'header' | 'redirect'>,
    visit: Omit<Visit, 'home'>,
  ) => {
    reply.header('Referrer-Policy', 'no-referrer').header('Cache-Control', 'no-store');
    return reply.redirect(startVisit(host, visit));
  };
  const startVisit = (host: string, visit: Omit<Visit, 'home'>): string => {
    const id = randomUUID();
    visits.set(id, { ...visit, home: `http://${host}` });
    return `http://${otherHostName(host)}/provider/${id}`;
  };
  const shopperOf = (token: string, uid: number) =>
    state.shoppers.find(({ id }) => id === uid && id === state.sessions.get(token));
  const kindOfWindow = () => (state.retailer.creditCardWindowType === 2 ? 'window' : 'iframe');
  /** Returns the amount to pay. For changes to a placed order, that is only the increase in its price. */
  const amountToPay = ({ cartId, orderId }: CardPayment): number => {
    const cart = state.carts.get(cartId!);
    const order = state.orders.find(({ id }) => id === (cart?.editOrderId ?? orderId));
    const total = cart ? cartTotal(state, cart) : (order?.totalAmount ?? 0);
    return Math.max(0, total - (order?.initialCheckoutCharge ?? 0));
  };
  const cardPaymentVisit = (shopper: Shopper, query: CardPayment) => {
    // The card is the last payment. It pays what the others, such as food stamps, leave over.
    const others = query.payments?.slice(0, -1) ?? [];
    const amount = roundToCents(
      others.reduce((rest, part) => rest - (part.amount ?? 0), amountDue(query, amountToPay(query))),
    );
    const card = shopper.creditCards?.find(({ id }) => id === query.creditCardId)?.lastFourDigits;
    const shown = amount ? state.retailer.currencySymbol + amount.toFixed(2) : undefined;
    return {
      form: { title: 'Pay', button: 'Pay', asks: 'card', amount: shown, card } as const,
      languageId: query.languageId,
      isAddCard: false,
      accept: (): PaymentFinish => ({ paymentToken: randomUUID(), authNum: '0123456', amount, paymentsNumber: 1 }),
    };
  };

  const cards = {
    initcardinfo: {
      title: 'Add a card',
      asks: 'card',
      accept: (shopper: Shopper, number: string) =>
        addCreditCard(shopper, number, joinByCreditCard(state, shopper, number)),
    },
    '_init-ebt-card': { title: 'Add an EBT card', asks: 'number', accept: addEbtCard },
    initmaxgiftcard: {
      title: 'Add a gift card',
      asks: 'number',
      accept: (_: Shopper, card: string) => giftCardOutcome(card),
    },
    initfinitione: {
      title: 'Add a gift card',
      asks: 'number',
      accept: (_: Shopper, card: string) => giftCardOutcome(card),
    },
  } as const;
  for (const [path, { accept, ...form }] of Object.entries(cards)) {
    api.get(
      `${ofUser}/${path}`,
      { schema: { params: ids('rid', 'uid'), querystring: adding }, config: { page: true } },
      ({ params, query, host }, reply) => {
        const shopper = shopperOf(query.token, params.uid);
        if (!shopper) return reply.code(401).send({ error: 'Token not active' });
        return redirectToProvider(host, reply, {
          form: { ...form, button: 'Add the card' },
          finish: `add_card_${path === 'initcardinfo' ? kindOfWindow() : 'iframe'}.finished`,
          languageId: query.languageId,
          isAddCard: true,
          accept: card => accept(shopper, card),
        });
      },
    );
  }

  const payments: Record<string, Partial<Visit> | undefined> = {
    initpayment: undefined,
    '_init-ebt-payment': {
      form: { title: 'Pay', button: 'Pay', asks: 'pin' },
      finish: 'ebt_payment.finished',
      accept: () => {
        const paymentToken = randomUUID();
        ebtTokens.add(paymentToken);
        return { paymentToken };
      },
    },
    initpaypal: {
      form: { title: 'Pay with PayPal', button: 'Pay', asks: 'phone' },
      finish: 'paypal.finished',
    },
    initICreditMasterPass: {
      form: { title: 'Pay with MasterPass', button: 'Pay', asks: 'phone' },
      finish: 'iCreditMasterPass.finished',
    },
  };
  for (const [path, own] of Object.entries(payments)) {
    api.get(
      `${ofUser}/${path}`,
      { schema: { params: ids('rid', 'uid'), querystring: paying }, config: { page: true } },
      ({ params, query, host }, reply) => {
        const shopper = shopperOf(query.token, params.uid);
        if (!shopper) return reply.code(401).send({ error: 'Token not active' });
        const finish = `payment_${kindOfWindow()}.finished`;
        const visit = { finish, ...cardPaymentVisit(shopper, query), ...own };
        if (path === 'initpaypal') visit.accept = phone => payWithPaypal(shopper, phone);
        return redirectToProvider(host, reply, visit);
      },
    );
  }

  api.post(
    `${ofUser}/_init-external-payment`,
    { schema: { params: ids('rid', 'uid'), body: table(anything) } },
    (request, reply) => {
      const shopper = requireShopper(state, request, reply);
      if (!shopper) return reply;
      const body = request.body as unknown as CardPayment & Ordered;
      const visit: Omit<Visit, 'finish' | 'home'> = cardPaymentVisit(shopper, body);
      const { action, branchId } = body;
      // Refuses now, before the shopper enters a card for an order that can't be placed.
      if (action === 'checkout' && isSlotGone(state, branchId, body))
        return reply.code(409).send({ code: 'deliveryTimeNotAvailable' });
      // The back end places or changes the order as soon as the card is charged.
      if (action !== 'finishUserConfirm') {
        visit.accept = number => {
          const { order, refusal } =
            action === 'checkout' ? checkOut(state, shopper, branchId, body) : changeOrder(state, shopper, body);
          const main = order?.paymentData?.mainPayment;
          if (main) main.lastFourDigits = lastDigits(number);
          return order ? { actionResponse: { id: order.id } } : { error: refusal?.error ?? refusal?.code };
        };
      }
      return { url: startVisit(request.host, { ...visit, finish: `external_payment_${kindOfWindow()}.finished` }) };
    },
  );
  api.post(
    `${ofUser}/_ebt-balance`,
    { schema: { params: ids('rid', 'uid'), body: record({ paymentToken: text }) } },
    (request, reply) => {
      if (!requireShopper(state, request, reply)) return reply;
      if (!ebtTokens.has(request.body.paymentToken)) return reply.code(400).send({ error: 'Unauthorized action' });
      return { fsBalance: 120.5, cbBalance: 64 };
    },
  );
  api.get(
    `${ofUser}/_giftCard-balance`,
    { schema: { params: ids('rid', 'uid'), querystring: record({ cardNum: text, methodId: number }) } },
    (request, reply) => {
      if (!requireShopper(state, request, reply)) return reply;
      const { cardNum } = request.query;
      if (cardNum.endsWith('0002'))
        return reply.code(404).send({ error: 'The card number was either not found or found twice.' });
      if (cardNum.endsWith('0003')) return reply.code(403).send({ error: 'userIsBlocked' });
      const { token, lastFourDigits, balance } = giftCardOutcome(cardNum).paymentData!;
      return { token, lastFourDigits, balance: cardNum.endsWith('0004') ? 0 : balance };
    },
  );

  providerRoutes(api, visits);
}

/** Adds the routes of the payment provider's host. */
function providerRoutes(api: Routes, visits: Map<string, Visit>): void {
  const path = '/provider/:id';
  const params = record({ id: text });
  api.addContentTypeParser('application/x-www-form-urlencoded', { parseAs: 'string' }, (_, body, done) =>
    done(null, Object.fromEntries(new URLSearchParams(body as string))),
  );
  api.get(path, { schema: { params }, config: { page: true } }, (request, reply) => {
    const visit = visits.get(request.params.id);
    return visit
      ? reply.type('text/html').send(formPage(visit.form, visit.languageId))
      : sendExpiredPage(request, reply);
  });
  api.post(
    path,
    {
      schema: { params, body: record({ do: text, number: maybe(text), cvv: maybe(text) }) },
      config: { page: true },
    },
    (request, reply) => {
      const { params, body } = request;
      const visit = visits.get(params.id);
      if (!visit) return sendExpiredPage(request, reply);
      const typed = body.number?.replaceAll(' ', '') ?? '';
      if (typed.endsWith('0003')) return reply.type('text/html').send(waitingPage(visit.languageId));
      // If the form is sent twice, the second response has the same outcome.
      if (!visit.outcome) {
        const refusal = { error: translate(visit.languageId, 'Refusal by credit company.') };
        if (body.do === 'cancel' || typed.endsWith('0004')) visit.outcome = {};
        else if (typed.endsWith('0002')) visit.outcome = visit.isAddCard ? { err: refusal } : { error: refusal };
        else visit.outcome = visit.accept(typed);
      }
      return reply.redirect(`${visit.home}/provider/${params.id}/finished`, 303);
    },
  );
  api.get(`${path}/finished`, { schema: { params }, config: { page: true } }, (request, reply) => {
    const { finish, outcome, languageId } = visits.get(request.params.id) ?? {};
    return outcome
      ? reply.type('text/html').send(finishPage({ name: finish, ...outcome }, languageId))
      : sendExpiredPage(request, reply);
  });
}

const lastDigits = (number: string) => number.slice(-4);

function addCreditCard(shopper: Shopper, number: string, isLoyalty: boolean): PaymentFinish {
  const cards = (shopper.creditCards ??= []);
  const card = { id: 31 + cards.length, lastFourDigits: lastDigits(number), cardType: 0 };
  while (cards.some(({ id }) => id === card.id)) card.id++;
  cards.push({ ...card, isActive: true, isDefault: !cards.length, ...(isLoyalty && { isLoyalty }) });
  return {};
}

function addEbtCard(shopper: Shopper, number: string): PaymentFinish {
  shopper.ebtCards = [{ id: 61, lastFourDigits: lastDigits(number) }];
  return {};
}

const giftCardOutcome = (cardNumber: string): PaymentFinish => ({
  paymentData: {
    token: randomUUID(),
    cardNumber,
    lastFourDigits: lastDigits(cardNumber),
    queryTransId: randomUUID(),
    balance: 150,
  },
});

function payWithPaypal(shopper: Shopper, phone: string): PaymentFinish {
  const accounts = (shopper.paypalAccounts ??= []);
  const payerId = `PAYER${lastDigits(phone)}`;
  if (!accounts.some(each => each.payerId === payerId)) {
    accounts.push({ id: 41 + accounts.length, email: shopper.email, payerId, isDefault: !accounts.length });
  }
  return { paymentToken: randomUUID(), payerId };
}

/**
 * Replaces "localhost" by "127.0.0.1", or the reverse. So the payment pages have another origin than the shop, as those
 * of a real provider do. Other hosts stay as they are.
 */
const otherHostName = (host: string) =>
  host.startsWith('localhost') ? host.replace('localhost', '127.0.0.1') : host.replace(/^127\.0\.0\.1/, 'localhost');
