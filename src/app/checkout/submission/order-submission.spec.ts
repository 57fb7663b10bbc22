import { TestBed } from '@angular/core/testing';
import { Session } from '../../account/session';
import { ChosenArea } from '../../areas/chosen-area';
import { User } from '../../account/user';
import { AddressForm } from '../../areas/address-form/address-form';
import { StateService } from '@uirouter/angular';
import { DataLayer } from '../../analytics/data-layer';
import { ShopperArea } from '../../areas/shopper-area';
import { Cart } from '../../cart/cart';
import { CartSync } from '../../cart/sync/cart-sync';
import { Api } from '../../frame/api/api';
import type { HttpOptions } from '../../frame/api/http';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { Root } from '../../frame/root';
import { Orders } from '../../orders/orders';
import { ExternalCheckout } from '../external-checkout/external-checkout';
import { OrderDraft } from '../order-draft';
import { PageClosed } from '../../payments/finish-message';
import { type FoundOrder, SHOW_FOUND } from '../../payments/show-found';
import { PaymentsService } from '../../payments/payments-service';
import type { OrderPayment, PaymentDetails } from '../../payments/types';
import { CheckoutDelivery } from '../process/delivery';
import { CheckoutSteps } from '../process/steps';
import { BitCheckout } from './bit-checkout';
import { OrderEnd } from './order-end';
import { OrderPreparation } from './order-preparation';
import { OrderSubmission } from './order-submission';

type Answer = object | { statusCode: number; response?: object };
const outage = { statusCode: 500 };
const refused = { statusCode: 400, response: { error: 'No' } };
const placed = { id: 7, isCreditCardLoyalty: false };
const eligible = { totalWithoutTax: 90, totalWithTax: 90, depositWithTax: 0 };
const existing = { statusCode: 409, response: { error: 'Already checked out', orderId: 7 } };

/** Submits an order. `answers` are the responses to the requests that place it, one after another. */
async function submit(
  answers: Answer[],
  paymentDetails: PaymentDetails = { paymentMethod: 'CreditCard' },
  {
    duplicate = {} as object | object[],
    page = { paymentToken: 'token', authNum: '1', amount: 100 } as object,
    isWithoutCards = true,
    shown = 100,
    isGivenUp = false,
    isOrderedOnPage = false,
    /** How many PINs the shopper enters before they cancel. */
    pins = Infinity,
    meanwhile = (_cart: { total: object; serverCartId?: number }): void => undefined,
    /** Called while the data of analytics is loading, before the shopper pays. */
    oncePaid = (): unknown => undefined,
    onceSent = (): unknown => undefined,
    presses = 1,
  } = {},
) {
  const sent: [path: string, data: Record<string, unknown>][] = [];
  const request = vi.fn(async ({ url, data }: HttpOptions) => {
    const path = url.split('/').at(-1)!;
    sent.push([path, structuredClone(data) as Record<string, unknown>]);
    if (isGivenUp) TestBed.inject(OrderDraft).reset();
    const isSearch = path === 'isDuplicateOrder';
    if (!isSearch && path !== '_checkout') return {};
    if (!isSearch) onceSent();
    const found = () => (Array.isArray(duplicate) ? (duplicate.shift() ?? {}) : duplicate);
    const answer = isSearch ? found() : answers.shift()!;
    if ('statusCode' in answer) throw answer;
    return answer;
  });
  const none = { finalPriceWithTax: 0 };
  const cart = {
    total: { finalPriceWithTax: 100, serviceFee: none, deliveryCost: none },
    getLines: () => [],
    getEBTEligible: () => ({ snap: eligible, cash: eligible, entireCart: eligible }),
    lines: {},
    isSynced: true,
    init: async () => ({}),
    serverCartId: 9 as number | undefined,
    checkUserCreditLimited: async () => false,
    clear: vi.fn(async () => ({})),
  };
  const checkoutPaymentMethods = isWithoutCards ? [{ name: 'CreditCard', branchDeliveryTypeId: 1 }] : [];
  const retailer = { branches: [{ id: 3 }], settings: {}, deliveryAreaMethod: 2, checkoutPaymentMethods };
  const getBranchSettings = () => ({});
  const branch = { id: 1, creditCardSupportsExternalPaymentFlow: isOrderedOnPage };
  const config = { retailer, branch, language: { id: 2, culture: 'en' }, getBranchSettings };
  const go = vi.fn(async () => undefined);
  const alert = vi.fn(async () => undefined);
  const confirm = async ({ ok }: { ok: string }) => ok === 'Proceed to PIN code';
  const payWithCreditCard = vi.fn(async () => {
    meanwhile(cart);
    if ('statusCode' in page || page instanceof Error) throw page;
    return page;
  });
  let approved = 0;
  const initEBTPayment = async () => {
    if (approved === pins) throw new Error('canceled');
    return { paymentToken: `pin ${++approved}` };
  };
  const getGaParams = async () => {
    await oncePaid();
    return {};
  };
  const emit = vi.fn();
  const push = vi.fn();
  const steps = { isPlacing: false, goTo: vi.fn() };
  TestBed.configureTestingModule({
    providers: [
      { provide: Api, useValue: { request } },
      { provide: Cart, useValue: cart },
      { provide: CartSync, useValue: {} },
      ...[ChosenArea, Config].map(provide => ({ provide, useValue: config })),
      { provide: DataLayer, useValue: { push, pushDebug: vi.fn(), getGaParams } },
      { provide: MDesign, useValue: { alert, waitUntilNoneBlocks: async () => undefined, confirm } },
      { provide: Events, useValue: { emit, on: vi.fn() } },
      { provide: ExternalCheckout, useValue: { forgetOwnPayment: () => undefined } },
      { provide: Orders, useValue: { getOrderDetails: async () => ({}) } },
      { provide: SHOW_FOUND, useValue: (order: FoundOrder) => TestBed.inject(OrderEnd).showFoundOrder(order) },
      { provide: PaymentsService, useValue: { initEBTPayment, payWithCreditCard } },
      { provide: ShopperArea, useValue: {} },
      { provide: Root, useValue: { initDialogClosed: true } },
      { provide: StateService, useValue: { go } },
      { provide: AddressForm, useValue: { place: {} } },
      { provide: BitCheckout, useValue: {} },
      {
        provide: CheckoutDelivery,
        useValue: {
          setChosenAreaFromOrder: async () => undefined,
          refreshDeliveryTimes: async () => undefined,
          renewTimes: async () => false,
        },
      },
      { provide: CheckoutSteps, useValue: steps },
      { provide: Session, useValue: { getUserLoginData: () => ({ uid: 501 }) } },
      {
        provide: User,
        useValue: {
          settings: { areaId: 101 },
          refresh: async () => undefined,
          reloadInBackground: async () => undefined,
        },
      },
      OrderPreparation,
      OrderSubmission,
    ],
  });
  const draft = TestBed.inject(OrderDraft);
  draft.reset({
    method: 'delivery',
    paymentDetails,
    addressDetails: { phone: '0501234567' },
    timesDetails: {
      branchArea: { area: { id: 101, name: 'Tel Aviv', deliveryTypeId: 1 } },
      deliveryTime: { id: 5, type: 1, pickingBranchId: 3 },
    },
  });
  const submission = TestBed.inject(OrderSubmission);
  vi.useFakeTimers();
  for (let press = 0; press < presses; press++) {
    const all = [submission.submitOrder(shown), submission.submitOrder(shown)];
    await vi.advanceTimersByTimeAsync(60_000);
    await Promise.all(all);
  }
  vi.useRealTimers();
  const tries = sent.filter(([path]) => path === '_checkout').map(([, data]) => data);
  const releases = sent.filter(([path]) => path === '_cancelTokenPayment').map(([, data]) => data);
  const released = releases.map(({ payments }) => (payments as OrderPayment[])[0].token);
  const paths = sent.map(([path]) => path);
  return {
    tries,
    cancelled: releases[0],
    released,
    paths,
    go,
    cart,
    draft,
    steps,
    alert,
    emit,
    push,
    payWithCreditCard,
  };
}

const finish = ['app.cart.checkout.finish', expect.objectContaining({ order: 7 }), expect.anything()];

beforeEach(() => localStorage.clear());

it.each<[name: string, answers: Answer[], retries: number[]]>([
  ['with a single request if that succeeds', [placed], [4]],
  ['with the third request if the first two fail', [outage, { statusCode: 0 }, placed], [4, 3, 2]],
  ['only once if the first request gets no response', [{ statusCode: 0 }, existing], [4, 3]],
])('places the order %s', async (_, answers, retries) => {
  const { tries, cancelled, go, cart, paths, steps } = await submit(answers);
  expect(tries.map(({ retries }) => retries)).toEqual(retries);
  expect(tries[0]['payments']).toMatchObject([{ methodId: 2, isMain: true, token: 'token', preAuthAmount: 100 }]);
  expect(cancelled).toBeUndefined();
  expect(go).toHaveBeenCalledExactlyOnceWith(...finish);
  expect(cart.clear).toHaveBeenCalledExactlyOnceWith(true);
  expect(steps.isPlacing).toBe(false);
  // The order moves to the branch that packs it before the shopper's account is updated.
  expect(paths.slice(-2)).toEqual(['updatePickingBranch', ':uid']);
  const kept = localStorage.getItem('latestCheckoutData')!;
  expect(JSON.parse(kept)).toMatchObject({ orderId: 7, isDelivery: true });
  expect(kept).not.toContain('"token"');
});

it.each<[name: string, answers: Answer[], details: PaymentDetails | undefined, tries: number, amount?: number]>([
  ['tries five times, then cancels the card payment', [outage, outage, outage, outage, outage], undefined, 5, 100],
  ['cancels the card payment after one refusal', [refused], undefined, 1, 100],
  ['sends no second request if the shopper pays by phone', [outage], { paymentMethod: 'CallCustomer' }, 1],
  // These tokens are account and order numbers, which the next order uses again. So they aren't cancelled.
  ['cancels no payment by store credit', [refused], { paymentMethod: 'StoreCredit', storeCredit: 'A1' }, 1],
  ['cancels no payment by an organisation', [refused], { paymentMethod: 'Organization', orderNumber: 'O1' }, 1],
])('if an order can’t be placed, %s', async (_, answers, details, count, amount) => {
  const { tries, cancelled, go, cart, emit } = await submit(answers, details);
  expect(tries).toHaveLength(count);
  expect(cancelled).toEqual(amount && { payments: [expect.objectContaining({ token: 'token', amount })] });
  expect(go).not.toHaveBeenCalled();
  expect(cart.clear).not.toHaveBeenCalled();
  expect(emit).toHaveBeenCalledWith('qvApi.error', expect.anything());
  expect(localStorage.getItem('latestCheckoutData')).toBeNull();
});

const there = { orderExists: true, orderId: 7 };

it.each<[name: string, times: number, answers: Answer[], setup?: Parameters<typeof submit>[2]]>([
  ['one purchase if the order is placed', 1, [placed]],
  ['one purchase if the order is placed, but the response is lost', 1, [{ statusCode: 0 }, existing]],
  [
    'no purchase if the order is only found after all requests have failed',
    0,
    Array(5).fill({ statusCode: 0 }),
    { duplicate: [{}, { statusCode: 0 }, there] },
  ],
  ['no purchase if another device has placed the order', 0, [], { duplicate: there }],
  ['no purchase if another device places the order during the payment', 0, [placed], { page: existing }],
])('analytics counts %s', async (_, times, answers, setup) => {
  const { go, push } = await submit(answers, undefined, setup);
  expect(go).toHaveBeenCalledExactlyOnceWith(...finish);
  const purchases = () => push.mock.calls.filter(([event]) => event === 'purchase');
  expect(purchases()).toHaveLength(times);
  // Another tab of this device may find the same order.
  await TestBed.inject(OrderEnd).finishOrder({ id: 7, isCreditCardLoyalty: null }, { cartId: 9 });
  expect(purchases().length).toBeLessThanOrEqual(1);
});

it('after another device has ordered the cart, products that aren’t in that order stay in the cart', async () => {
  const { cart } = await submit([placed]);
  const [milk, bread, eggs] = [1, 2, 3].map(id => ({ type: 1, quantity: 1, product: { id } }));
  const addLines = vi.fn(async () => []);
  Object.assign(cart, { addLines, lines: { 10: milk, 20: bread, 30: eggs } });
  vi.spyOn(TestBed.inject(Orders), 'getOrderDetails').mockResolvedValue({ lines: [milk, bread] } as never);
  await TestBed.inject(OrderEnd).showFoundOrder({
    foundId: 7,
    cartId: 9,
    total: 1,
    approved: [],
    quantities: { 10: 1 },
  });
  expect(addLines).toHaveBeenCalledExactlyOnceWith([expect.objectContaining({ product: { id: 3 } })]);
});

it.each([
  ['shows no failed payment with Bit', false, 1],
  ['keeps the payment with Bit if the screen with its result is opening', true, 0],
])('while the app loads an order that was found, it %s', async (_, isShowingResult, times) => {
  await submit([placed]);
  const external = Object.assign(TestBed.inject(ExternalCheckout), { isShowingResult, forgetOwnPayment: vi.fn() });
  vi.spyOn(TestBed.inject(Orders), 'getOrderDetails').mockReturnValue(new Promise(() => undefined));
  void TestBed.inject(OrderEnd).showFoundOrder({ foundId: 7, cartId: 9, total: 1, approved: [] });
  expect(external.forgetOwnPayment).toHaveBeenCalledTimes(times);
});

it('if the cart has already been ordered, shows that order instead of charging the card again', async () => {
  const { tries, cancelled, go, cart, payWithCreditCard } = await submit([], undefined, {
    duplicate: { orderExists: true, orderId: 7 },
  });
  expect(tries).toEqual([]);
  expect(cancelled).toBeUndefined();
  expect(go).toHaveBeenCalledExactlyOnceWith(...finish);
  expect(payWithCreditCard).not.toHaveBeenCalled();
  expect(cart.clear).toHaveBeenCalledExactlyOnceWith(true);
});

it('shows an order that was placed, although its request got no response', async () => {
  const duplicate = [{ orderExists: false }, { orderExists: true, orderId: 7 }];
  const { tries, go, cart, emit } = await submit([{ statusCode: 0 }], { paymentMethod: 'CallCustomer' }, { duplicate });
  expect(tries).toHaveLength(1);
  expect(emit).not.toHaveBeenCalledWith('qvApi.error', expect.anything());
  expect(go).toHaveBeenCalledExactlyOnceWith(...finish);
  expect(cart.clear).toHaveBeenCalledExactlyOnceWith(true);
});

it('shows the order if the first request placed it without a response, and the retry is refused', async () => {
  const duplicate = [{ orderExists: false }, { orderExists: true, orderId: 7 }];
  const gone = { statusCode: 400, response: { code: 'deliveryTimeNotAvailable' } };
  const { alert, cancelled, go } = await submit([{ statusCode: 0 }, gone], undefined, { duplicate });
  expect(go).toHaveBeenCalledExactlyOnceWith(...finish);
  expect(cancelled).toBeUndefined();
  expect(alert).not.toHaveBeenCalled();
});

const dearer = (cart: { total: object }) => void Object.assign(cart.total, { finalPriceWithTax: 120 });

it.each([
  ['since the shopper saw it', 90, undefined, 0],
  ['while the card was being charged', 100, dearer, 1],
])('places no order if the price has changed %s', async (_, shown, meanwhile, pages) => {
  const { tries, alert, cancelled, payWithCreditCard } = await submit([placed], undefined, { shown, meanwhile });
  expect(payWithCreditCard).toHaveBeenCalledTimes(pages);
  expect(tries).toEqual([]);
  expect(alert).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('check the new total'));
  expect(!!cancelled).toBe(pages > 0);
});

it('charges nothing if the order is cancelled before the payment', async () => {
  const { tries, payWithCreditCard } = await submit([placed], undefined, { isGivenUp: true });
  expect([tries.length, payWithCreditCard.mock.calls.length]).toEqual([0, 0]);
});

it('if another device orders the cart during the payment, cancels the payment and shows that order', async () => {
  const duplicate = [{}, { orderExists: true, orderId: 7 }];
  const meanwhile = (cart: { serverCartId?: number }) => (cart.serverCartId = undefined);
  const { tries, alert, cancelled, go } = await submit([placed], undefined, { duplicate, meanwhile });
  expect(tries).toEqual([]);
  expect(alert).not.toHaveBeenCalled();
  expect(cancelled).toMatchObject({ payments: [{ token: 'token' }] });
  expect(go).toHaveBeenCalledExactlyOnceWith(...finish);
});

it.each([
  ['was placed on another device before the shopper could pay by card', existing],
  ['is placed together with the card payment', { actionResponse: { id: 7 } }],
])('shows the confirmation if the order %s', async (_, page) => {
  const { tries, go, payWithCreditCard } = await submit([outage], undefined, { page });
  expect(payWithCreditCard).toHaveBeenCalledTimes(1);
  expect(tries).toMatchObject([{ checkoutResponse: { id: 7 } }]);
  expect(go).toHaveBeenCalledExactlyOnceWith(...finish);
});

it.each<[name: string, answers: Answer[], page?: object]>([
  ['when the order is sent', [{ statusCode: 400, response: { code: 'deliveryTimeNotAvailable' } }]],
  ['before the card is charged', [], { statusCode: 409, response: { code: 'deliveryTimeNotAvailable' } }],
])('if the slot is no longer available %s, lets the shopper choose another', async (_, answers, page) => {
  const { alert, draft, steps } = await submit(answers, undefined, page && { page });
  expect(alert).toHaveBeenCalledTimes(1);
  expect(draft.timesDetails?.deliveryTime).toBeUndefined();
  expect(steps.goTo).toHaveBeenCalledExactlyOnceWith('app.cart.checkout.process.times');
});

it('says that an order’s slot is no longer available even if the shopper has begun another order', async () => {
  const gone = { statusCode: 400, response: { code: 'deliveryTimeNotAvailable' } };
  const { alert } = await submit([gone], undefined, { onceSent: () => TestBed.inject(OrderDraft).reset() });
  expect(alert).toHaveBeenCalledTimes(1);
});

const paypal: PaymentDetails = {
  paymentMethod: 'PayPal',
  paymentToken: 'consent',
  paypalPayerId: 'P3',
  paypalAccount: { id: 3, email: 'a', payerId: 'P3' },
};

it('if an order paid by PayPal is refused, cancels the payment', async () => {
  const gone = { statusCode: 400, response: { code: 'deliveryTimeNotAvailable' } };
  const { cancelled, draft, tries } = await submit([gone], { ...paypal });
  expect(tries).toMatchObject([{ payments: [{ token: 'consent' }] }]);
  expect(cancelled).toMatchObject({ payments: [{ token: 'consent' }] });
  expect(draft.paymentDetails).toEqual({ paymentMethod: 'PayPal' });
});

it('if the request for an order paid by PayPal gets no response, the shopper has to pay again', async () => {
  const lost = { statusCode: 0 };
  const duplicate = [{}, lost, {}];
  const { released, steps, tries } = await submit([lost, lost, lost, lost, lost], paypal, { duplicate, presses: 2 });
  expect([tries.length, released]).toEqual([5, ['consent']]);
  expect(new Set(steps.goTo.mock.calls.flat())).toEqual(new Set(['app.cart.checkout.process.payment']));
});

const ebt: PaymentDetails = {
  paymentMethod: 'EBT',
  ebt: { fsAmount: 30, cbAmount: 20 },
  ebtCard: { id: 61, lastFourDigits: '6161' },
};
const others = { orderExists: true, orderId: 7 };

it.each<[name: string, options: Parameters<typeof submit>[2], answers: Answer[], released: string[]]>([
  ['the first EBT payment if the shopper enters no PIN for the second', { pins: 1 }, [], ['pin 1']],
  ['both EBT payments if the credit card’s payment page can’t be opened', { page: outage }, [], ['pin 1', 'pin 2']],
  [
    'both EBT payments if another device has ordered the cart',
    { page: outage, duplicate: [{}, others] },
    [],
    ['pin 1', 'pin 2'],
  ],
  ['both EBT payments if the order turns out to be placed already', { page: existing }, [existing], ['pin 1', 'pin 2']],
  [
    'no payment if paying by credit card also places the order',
    { page: { actionResponse: { id: 7 } } },
    [existing],
    [],
  ],
  ['all payments if the order is refused', {}, [{ statusCode: 400, response: {} }], ['pin 1', 'pin 2', 'token']],
  ['no payment if the order is placed', {}, [placed], []],
])('for an order paid by EBT and credit card, cancels %s', async (_, options, answers, expected) => {
  const { released } = await submit(answers, ebt, options);
  expect(released).toEqual(expected);
});

it('cancels no payment if the card’s payment page has placed the order, and the back end confirms it', async () => {
  const { released } = await submit([placed], ebt, {
    page: { actionResponse: { id: 7 } },
    duplicate: [{}, others],
  });
  expect(released).toEqual([]);
});

it('shows the placed order if the shopper closes the payment page right after entering the card', async () => {
  const { go, released } = await submit([], ebt, {
    isOrderedOnPage: true,
    // Entering the card takes the shopper a minute.
    meanwhile: () => void vi.setSystemTime(Date.now() + 60_000),
    page: new PageClosed(),
    duplicate: [{}, {}, others],
  });
  expect(released).toEqual([]);
  expect(go).toHaveBeenCalledExactlyOnceWith(...finish);
});

it('cancels a PayPal payment if the cart has already been ordered', async () => {
  const { released, tries } = await submit([], paypal, { duplicate: others });
  expect([tries, released]).toEqual([[], ['consent']]);
});
