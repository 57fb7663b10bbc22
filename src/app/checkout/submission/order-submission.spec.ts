import { TestBed } from '@angular/core/testing';
import { Session } from '../../account/session';
import { ChosenArea } from '../../areas/chosen-area';
import { User } from '../../account/user';
import { AddressForm } from '../../areas/address-form/address-form';
import { StateService } from '@uirouter/angular';
import { DataLayer } from '../../analytics/data-layer';
import { ShopperArea } from '../../areas/shopper-area';
import { Cart } from '../../cart/cart';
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

/** Submits an order whose checkout requests are answered so, one after another. */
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
    /** The PIN pages that the shopper goes through before leaving one. */
    pins = Infinity,
    meanwhile = (_cart: { total: object; serverCartId?: number }): void => undefined,
    /** While analytics is waited for, between paying and sending. */
    oncePaid = (): unknown => undefined,
    onceSent = (): unknown => undefined,
    presses = 1,
  } = {},
) {
  const sent: [path: string, data: Record<string, unknown>][] = [];
  const request = vi.fn(async ({ url, data }: HttpOptions) => {
    const path = url.split('/').at(-1)!;
    sent.push([path, structuredClone(data) as Record<string, unknown>]);
    if (isGivenUp) TestBed.inject(OrderDraft).begin();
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
    isInStep: true,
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
      ...[ChosenArea, Config].map(provide => ({ provide, useValue: config })),
      { provide: DataLayer, useValue: { push, pushDebug: vi.fn(), getGaParams } },
      { provide: MDesign, useValue: { alert, allClosed: async () => undefined, confirm } },
      { provide: Events, useValue: { emit, on: vi.fn() } },
      { provide: ExternalCheckout, useValue: { abandon: () => undefined } },
      { provide: Orders, useValue: { getOrderDetails: async () => ({}) } },
      { provide: SHOW_FOUND, useValue: (order: FoundOrder) => TestBed.inject(OrderEnd).showFound(order) },
      { provide: PaymentsService, useValue: { initEBTPayment, payWithCreditCard } },
      { provide: ShopperArea, useValue: {} },
      { provide: Root, useValue: { initDialogClosed: true } },
      { provide: StateService, useValue: { go } },
      { provide: AddressForm, useValue: { place: {} } },
      { provide: BitCheckout, useValue: {} },
      {
        provide: CheckoutDelivery,
        useValue: {
          keepArea: async () => undefined,
          getFreshTimes: async () => undefined,
          renewTimes: async () => false,
        },
      },
      { provide: CheckoutSteps, useValue: steps },
      { provide: Session, useValue: { getUserLoginData: () => ({ uid: 501 }) } },
      { provide: User, useValue: { settings: { areaId: 101 }, refresh: async () => undefined } },
      OrderPreparation,
      OrderSubmission,
    ],
  });
  const draft = TestBed.inject(OrderDraft);
  draft.begin({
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
  ['at once', [placed], [4]],
  ['after outages', [outage, { statusCode: 0 }, placed], [4, 3, 2]],
  ['although its answer was lost', [{ statusCode: 0 }, existing], [4, 3]],
])('places one order %s, and keeps its token', async (_, answers, retries) => {
  const { tries, cancelled, go, cart, paths, steps } = await submit(answers);
  expect(tries.map(({ retries }) => retries)).toEqual(retries);
  expect(tries[0]['payments']).toMatchObject([{ methodId: 2, isMain: true, token: 'token', preAuthAmount: 100 }]);
  expect(cancelled).toBeUndefined();
  expect(go).toHaveBeenCalledExactlyOnceWith(...finish);
  expect(cart.clear).toHaveBeenCalledExactlyOnceWith(true);
  expect(steps.isPlacing).toBe(false);
  // The branch that packs it hears of it before the shopper's record does.
  expect(paths.slice(-2)).toEqual(['updatePickingBranch', ':uid']);
  const kept = localStorage.getItem('latestCheckoutData')!;
  expect(JSON.parse(kept)).toMatchObject({ orderId: 7, isDelivery: true });
  expect(kept).not.toContain('"token"');
});

it.each<[name: string, answers: Answer[], details: PaymentDetails | undefined, tries: number, amount?: number]>([
  ['five tries with a token', [outage, outage, outage, outage, outage], undefined, 5, 100],
  ['a refusal', [refused], undefined, 1, 100],
  ['one try without a token', [outage], { paymentMethod: 'CallCustomer' }, 1],
  // The next order stands on the same number.
  ['a refusal on credit on file', [refused], { paymentMethod: 'StoreCredit', storeCredit: 'A1' }, 1],
  ['a refusal to an organisation', [refused], { paymentMethod: 'Organization', orderNumber: 'O1' }, 1],
])('gives up after %s, and frees what was held back', async (_, answers, details, count, amount) => {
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
  ['was placed', 1, [placed]],
  ['was placed, though its answer was lost', 1, [{ statusCode: 0 }, existing]],
  ['was found in the end', 0, Array(5).fill({ statusCode: 0 }), { duplicate: [{}, { statusCode: 0 }, there] }],
  ['another device has placed', 0, [], { duplicate: there }],
  ['another device has placed while the shopper paid', 0, [placed], { page: existing }],
])('one device tells analytics of an order that %s', async (_, times, answers, setup) => {
  const { go, push } = await submit(answers, undefined, setup);
  expect(go).toHaveBeenCalledExactlyOnceWith(...finish);
  const purchases = () => push.mock.calls.filter(([event]) => event === 'purchase');
  expect(purchases()).toHaveLength(times);
  // Another tab of the device may find it, too.
  await TestBed.inject(OrderEnd).show({ id: 7, isCreditCardLoyalty: null }, { cartId: 9 });
  expect(purchases().length).toBeLessThanOrEqual(1);
});

it('what another device has ordered of the same cart isn’t left for the next order', async () => {
  const { cart } = await submit([placed]);
  const [milk, bread, eggs] = [1, 2, 3].map(id => ({ type: 1, quantity: 1, product: { id } }));
  const addLines = vi.fn(async () => []);
  Object.assign(cart, { addLines, lines: { 10: milk, 20: bread, 30: eggs } });
  vi.spyOn(TestBed.inject(Orders), 'getOrderDetails').mockResolvedValue({ lines: [milk, bread] } as never);
  await TestBed.inject(OrderEnd).showFound({ foundId: 7, cartId: 9, total: 1, approved: [], quantities: { 10: 1 } });
  expect(addLines).toHaveBeenCalledExactlyOnceWith([expect.objectContaining({ product: { id: 3 } })]);
});

it('shows the order that was there before, and neither charges nor sends another', async () => {
  const { tries, cancelled, go, cart, payWithCreditCard } = await submit([], undefined, {
    duplicate: { orderExists: true, orderId: 7 },
  });
  expect(tries).toEqual([]);
  expect(cancelled).toBeUndefined();
  expect(go).toHaveBeenCalledExactlyOnceWith(...finish);
  expect(payWithCreditCard).not.toHaveBeenCalled();
  expect(cart.clear).toHaveBeenCalledExactlyOnceWith(true);
});

it('asks whether there is an order when no answer came, before it says that there is none', async () => {
  const duplicate = [{ orderExists: false }, { orderExists: true, orderId: 7 }];
  const { tries, go, cart, emit } = await submit([{ statusCode: 0 }], { paymentMethod: 'CallCustomer' }, { duplicate });
  expect(tries).toHaveLength(1);
  expect(emit).not.toHaveBeenCalledWith('qvApi.error', expect.anything());
  expect(go).toHaveBeenCalledExactlyOnceWith(...finish);
  expect(cart.clear).toHaveBeenCalledExactlyOnceWith(true);
});

it('a refusal after a lost answer isn’t believed before the order was looked for', async () => {
  const duplicate = [{ orderExists: false }, { orderExists: true, orderId: 7 }];
  const gone = { statusCode: 400, response: { code: 'deliveryTimeNotAvailable' } };
  const { alert, cancelled, go } = await submit([{ statusCode: 0 }, gone], undefined, { duplicate });
  expect(go).toHaveBeenCalledExactlyOnceWith(...finish);
  expect(cancelled).toBeUndefined();
  expect(alert).not.toHaveBeenCalled();
});

const dearer = (cart: { total: object }) => void Object.assign(cart.total, { finalPriceWithTax: 120 });

it.each([
  ['since it was shown', 90, undefined, 0],
  ['while the card was being charged', 100, dearer, 1],
])('a total that has changed %s isn’t ordered, and what was paid comes free', async (_, shown, meanwhile, pages) => {
  const { tries, alert, cancelled, payWithCreditCard } = await submit([placed], undefined, { shown, meanwhile });
  expect(payWithCreditCard).toHaveBeenCalledTimes(pages);
  expect(tries).toEqual([]);
  expect(alert).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('check the new total'));
  expect(!!cancelled).toBe(pages > 0);
});

it('an order that is given up before it is paid is neither paid nor sent', async () => {
  const { tries, payWithCreditCard } = await submit([placed], undefined, { isGivenUp: true });
  expect([tries.length, payWithCreditCard.mock.calls.length]).toEqual([0, 0]);
});

it('another device orders the cart while the card is being charged', async () => {
  const duplicate = [{}, { orderExists: true, orderId: 7 }];
  const meanwhile = (cart: { serverCartId?: number }) => (cart.serverCartId = undefined);
  const { tries, alert, cancelled, go } = await submit([placed], undefined, { duplicate, meanwhile });
  expect(tries).toEqual([]);
  expect(alert).not.toHaveBeenCalled();
  expect(cancelled).toMatchObject({ payments: [{ token: 'token' }] });
  expect(go).toHaveBeenCalledExactlyOnceWith(...finish);
});

it.each([existing, { actionResponse: { id: 7 } }])('takes the order that the card page has placed', async page => {
  const { tries, go, payWithCreditCard } = await submit([outage], undefined, { page });
  expect(payWithCreditCard).toHaveBeenCalledTimes(1);
  expect(tries).toMatchObject([{ checkoutResponse: { id: 7 } }]);
  expect(go).toHaveBeenCalledExactlyOnceWith(...finish);
});

it.each<[name: string, answers: Answer[], page?: object]>([
  ['when the order is sent', [{ statusCode: 400, response: { code: 'deliveryTimeNotAvailable' } }]],
  ['before the card is charged', [], { statusCode: 409, response: { code: 'deliveryTimeNotAvailable' } }],
])('a slot that is gone %s leads back to the times', async (_, answers, page) => {
  const { alert, draft, steps } = await submit(answers, undefined, page && { page });
  expect(alert).toHaveBeenCalledTimes(1);
  expect(draft.timesDetails?.deliveryTime).toBeUndefined();
  expect(steps.goTo).toHaveBeenCalledExactlyOnceWith('app.cart.checkout.process.times');
});

it('who begins another order meanwhile still hears that the slot of this one is gone', async () => {
  const gone = { statusCode: 400, response: { code: 'deliveryTimeNotAvailable' } };
  const { alert } = await submit([gone], undefined, { onceSent: () => TestBed.inject(OrderDraft).begin() });
  expect(alert).toHaveBeenCalledTimes(1);
});

const paypal: PaymentDetails = {
  paymentMethod: 'PayPal',
  paymentToken: 'consent',
  paypalPayerId: 'P3',
  paypalAccount: { id: 3, email: 'a', payerId: 'P3' },
};

it('a consent that a refused order has used up isn’t sent again, though only the slot was gone', async () => {
  const gone = { statusCode: 400, response: { code: 'deliveryTimeNotAvailable' } };
  const { cancelled, draft, tries } = await submit([gone], { ...paypal });
  expect(tries).toMatchObject([{ payments: [{ token: 'consent' }] }]);
  expect(cancelled).toMatchObject({ payments: [{ token: 'consent' }] });
  expect(draft.paymentDetails).toEqual({ paymentMethod: 'PayPal' });
});

it('a consent isn’t sent again either when it wasn’t known for a while that no order stands on it', async () => {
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
  ['the second PIN isn’t given', { pins: 1 }, [], ['pin 1']],
  ['the card’s page is closed', { page: outage }, [], ['pin 1', 'pin 2']],
  ['another device was quicker', { page: outage, duplicate: [{}, others] }, [], ['pin 1', 'pin 2']],
  ['the cart is ordered before the card’s page opens', { page: existing }, [existing], ['pin 1', 'pin 2']],
  ['the card’s page has placed the order', { page: { actionResponse: { id: 7 } } }, [existing], []],
  ['the order is refused', {}, [{ statusCode: 400, response: {} }], ['pin 1', 'pin 2', 'token']],
  ['the order is placed', {}, [placed], []],
])('of several payments all come free that no order stands on: %s', async (_, options, answers, expected) => {
  const { released } = await submit(answers, ebt, options);
  expect(released).toEqual(expected);
});

it('who loads the app anew just after the card’s page has placed the order frees none of its payments', async () => {
  const { released } = await submit([placed], ebt, {
    page: { actionResponse: { id: 7 } },
    duplicate: [{}, others],
  });
  expect(released).toEqual([]);
});

it('an order that the card’s page places just after it was closed is found, and keeps its payments', async () => {
  const { go, released } = await submit([], ebt, {
    isOrderedOnPage: true,
    // Typing a card takes its time.
    meanwhile: () => void vi.setSystemTime(Date.now() + 60_000),
    page: new PageClosed(),
    duplicate: [{}, {}, others],
  });
  expect(released).toEqual([]);
  expect(go).toHaveBeenCalledExactlyOnceWith(...finish);
});

it('a consent comes free when the cart turns out to be ordered', async () => {
  const { released, tries } = await submit([], paypal, { duplicate: others });
  expect([tries, released]).toEqual([[], ['consent']]);
});
