import { TestBed } from '@angular/core/testing';
import { UIRouterGlobals } from '@uirouter/angular';
import { Session } from '../../../account/session';
import { User } from '../../../account/user';
import { ChosenArea } from '../../../areas/chosen-area';
import { Cart } from '../../../cart/cart';
import { Api } from '../../../frame/api/api';
import type { HttpOptions } from '../../../frame/api/http';
import { Config } from '../../../frame/config/config';
import { MDesign } from '../../../frame/dialogs/m-design';
import { Events } from '../../../frame/events';
import { OrderEdit } from '../../../orders/edit/order-edit';
import { OwnCart } from '../../../orders/edit/own-cart';
import { UPDATE_ORDER_PAYMENT_TYPE } from '../../../orders/enums';
import { Orders } from '../../../orders/orders';
import { calculateEBTAmounts } from '../../../payments/ebt-amounts';
import { PaymentsService } from '../../../payments/payments-service';
import { SHOW_FOUND } from '../../../payments/show-found';
import type { PaymentDetails } from '../../../payments/types';
import { OrderEnd } from '../../submission/order-end';
import { UpdateDraft } from '../update-draft';
import { UpdateSteps } from '../update-steps';
import { ChangeSums } from './change-sums';
import { UpdateSubmission } from './update-submission';

const updated = { id: 7 };
const lost = { statusCode: 0 };
const refused = { statusCode: 400, response: { error: 'No' } };
const made = { statusCode: 409, response: { error: 'Already checked out', orderId: 7 } };
const closed = new Error('canceled');

const { EDIT_ORDER_UPDATE, USER_CONFIRMATION_UPDATE } = UPDATE_ORDER_PAYMENT_TYPE;

/** The back end's response to a search for an order, if the cart has become that order. */
const found = { orderExists: true, orderId: 7 };

interface Setup {
  answers?: object[];
  searches?: object[];
  details?: PaymentDetails;
  page?: object;
  isEdit?: boolean;
  /** By how much the price of the order rises while the card is charged. */
  dearerBy?: number;
  /** The back end updates the order as soon as the card is charged. */
  isOrderedOnPage?: boolean;
  /** How many PIN pages the shopper completes before they close one. */
  pins?: number;
  /** The age limit of a product that another device has added. */
  ageLimit?: number;
}

interface Released {
  payments: { token: string }[];
}

/** Sends the update. After a failure, sends it again, as long as there are further `answers`. */
async function submit(setup: Setup) {
  const {
    answers = [updated],
    searches = [],
    details = {},
    page = { paymentToken: 't' },
    isEdit = true,
    dearerBy = 0,
    pins = Infinity,
    ageLimit: ageRestriction,
    isOrderedOnPage: creditCardSupportsExternalPaymentFlow = false,
  } = setup;
  const sent: Record<string, unknown>[] = [];
  const released: string[] = [];
  const request = vi.fn(async ({ url, data }: HttpOptions) => {
    if (url.endsWith('_cancelTokenPayment')) released.push((data as Released).payments[0].token);
    const isSearch = url.endsWith('isDuplicateOrder');
    if (!isSearch && !/_checkoutUpdate|_finishUserConfirm/.test(url)) return {};
    if (!isSearch) sent.push(data as Record<string, unknown>);
    const answer = isSearch ? (searches.shift() ?? {}) : answers[sent.length - 1];
    if ('statusCode' in answer) throw answer;
    return answer;
  });
  const pay = vi.fn(async () => {
    if (page instanceof Error || 'statusCode' in page) throw page;
    total.finalPriceWithTax += dearerBy;
    return page;
  });
  let approved = 0;
  const askPin = async () => {
    if (approved === pins) throw closed;
    return { paymentToken: `pin ${++approved}` };
  };
  const none = { finalPriceWithTax: 0 };
  const total = { calculating: false, finalPriceWithTax: 100, serviceFee: none, deliveryCost: none };
  const clear = vi.fn(async () => ({}));
  const lines: Record<string, object> = { beer: { id: 'beer', product: { branch: { ageRestriction } } } };
  const cart = {
    total,
    lines,
    getLines: () => Object.values(lines),
    removeLine: ({ id }: { id: string }) => delete lines[id],
    keepSeparate: () => undefined,
    isSynced: true,
    serverCartId: 9,
    editOrderId: isEdit ? 7 : null,
    init: async () => ({}),
    beginEdit: () => undefined,
    endEdit: () => undefined,
    clear,
  };
  const order = { id: 7, cartId: 5, branchDeliveryTypeId: 1 as const };
  const getOrderStatus = async () => ({ statusId: 117 });
  const orders = { lastOrder: null, getOrderStatus };
  const emit = vi.fn();
  const alert = vi.fn(async () => undefined);
  const went: string[] = [];
  const steps = {
    isSending: false,
    checkOrderOrLeave: () => !!draft.order,
    goTo: async (step: string) => void went.push(step),
    leave: async () => void went.push('out'),
  };
  const end = {
    showChange: async (_: object, endEdit?: () => Promise<unknown>) => {
      await endEdit?.();
      went.push('finish');
    },
  };
  const dialog = vi.fn(async () => false);
  const confirm = vi.fn(async ({ ok }: { ok: string }) => ok === 'Proceed to PIN code');
  const showChange = vi.fn(async () => void (draft.order = undefined));
  TestBed.configureTestingModule({
    providers: [
      { provide: Api, useValue: { request } },
      { provide: Cart, useValue: cart },
      { provide: ChosenArea, useValue: { getBranchSettings: () => ({}) } },
      { provide: Config, useValue: { retailer: { creditCardSupportsExternalPaymentFlow } } },
      {
        provide: ChangeSums,
        useValue: {
          get toPay() {
            return total.finalPriceWithTax;
          },
        },
      },
      { provide: Events, useValue: { emit, on: vi.fn() } },
      { provide: MDesign, useValue: { alert, confirm, dialog } },
      { provide: OrderEnd, useValue: end },
      { provide: SHOW_FOUND, useValue: showChange },
      { provide: Orders, useValue: orders },
      { provide: OwnCart, useValue: { restorePlaceAndCart: async () => undefined } },
      { provide: PaymentsService, useValue: { payWithCreditCard: pay, initEBTPayment: askPin } },
      { provide: Session, useValue: { getUserLoginData: () => ({ uid: 501 }) } },
      { provide: UIRouterGlobals, useValue: { params: { userConfirmationToken: 'approved' } } },
      { provide: UpdateSteps, useValue: steps },
      { provide: User, useValue: { settings: {}, refresh: async () => undefined } },
      UpdateDraft,
    ],
  });
  const draft: UpdateDraft = Object.assign(TestBed.inject(UpdateDraft), {
    updateType: { type: isEdit ? EDIT_ORDER_UPDATE : USER_CONFIRMATION_UPDATE, exitState: '', stateBase: '' },
    order,
    isRememberCreditCardsMode: false,
    paymentDetails: { paymentMethod: 'CreditCard', ...details },
  });
  if (details.ebt) {
    const part = { totalWithoutTax: 90, totalWithTax: 90, depositWithTax: 0 };
    const eligible = { snap: part, cash: part, entireCart: part } as never;
    draft.ebtCalculatedAmounts = calculateEBTAmounts(details.ebt, eligible);
  }
  const edit = TestBed.inject(OrderEdit);
  edit.order = order;
  // Each time, the shopper taps twice, on a screen that has opened again.
  vi.useFakeTimers();
  for (let press = 0; press < answers.length && draft.order; press++) {
    const submission = TestBed.runInInjectionContext(() => new UpdateSubmission());
    const pressed = [submission.submit(), submission.submit()];
    await vi.advanceTimersByTimeAsync(60_000);
    await Promise.all(pressed);
    if (!sent.length) break;
  }
  vi.useRealTimers();
  return {
    sent,
    paid: pay.mock.calls.length,
    went: [...new Set(went)],
    isInEdit: !!edit.order,
    left: clear.mock.calls.length,
    told: alert.mock.calls.length + emit.mock.calls.filter(([name]) => name === 'qvApi.error').length,
    asked: dialog.mock.calls.length,
    searched: confirm.mock.calls.filter(([{ ok }]) => ok === 'Retry').length,
    shown: showChange.mock.calls.length,
    released: released.join(' '),
  };
}

const kept = { isInEdit: true, left: 0, went: [], paid: 1 };
const done = { isInEdit: false, left: 1, went: ['finish'], told: 0, paid: 1, released: '' };
const givenUp = { isInEdit: false, left: 1, went: ['out'], told: 1 };

/** A PayPal payment to which the shopper has just consented. The consent is valid only once. */
const paypal: PaymentDetails = {
  paymentMethod: 'PayPal',
  paymentToken: 'p',
  paypalPayerId: 'x',
  paypalAccount: { id: 41, email: '', payerId: 'x' },
};

beforeEach(() => localStorage.clear());

it.each<[string, Setup, object]>([
  ['ends the edit if the update succeeds', {}, done],
  [
    'ends the edit if the order is updated together with the card payment',
    { page: { actionResponse: { id: 7 } } },
    { ...done, sent: [] },
  ],
  [
    'continues the edit if the shopper closes the card’s payment page',
    { page: closed },
    { ...kept, sent: [], told: 0 },
  ],
  [
    'asks for another payment if an update paid by PayPal is refused',
    { answers: [refused], details: paypal },
    { ...kept, went: ['payment'], told: 1, paid: 0, released: 'p' },
  ],
  [
    'asks for another payment if an update paid by PayPal gets no response',
    { answers: [lost, updated], searches: [lost], details: paypal },
    { ...kept, went: ['payment'], sent: [{ orderId: 7 }], paid: 0, searched: 1, released: 'p' },
  ],
  [
    'continues the edit if the price rises during the payment',
    { dearerBy: 5 },
    { ...kept, sent: [], told: 1, released: 't' },
  ],
  ['asks for their age if another device has added beer', { ageLimit: 18 }, { ...done, asked: 1 }],
  ['continues the edit if the update is refused', { answers: [refused] }, { ...kept, told: 1 }],
  [
    'ends the edit if the back end fails with an error text',
    { answers: [{ statusCode: 500, response: { error: 'No' } }] },
    givenUp,
  ],
  ['ends the edit if the login has expired', { answers: [{ statusCode: 401, response: {} }] }, givenUp],
  ['ends the edit if the update arrives, but gets no response', { answers: [lost], searches: [found] }, done],
  ['ends the edit if the update succeeds with an empty response', { answers: [{}] }, done],
  [
    'shows the updated order if the update gets no response, but arrives later',
    { answers: [lost], searches: [{}, found] },
    { ...kept, told: 0, shown: 1, released: '' },
  ],
  [
    'continues the edit if the update gets no response, and hasn’t arrived',
    { answers: [lost] },
    { ...kept, told: 1, released: 't' },
  ],
  [
    'offers a retry if neither the update nor any later request gets a response',
    { answers: [lost], searches: Array(20).fill(lost) },
    { ...kept, told: 0, searched: 1, released: '' },
  ],
])('when the shopper sends the changed order, %s', async (_name, setup, expected) => {
  expect(await submit(setup)).toMatchObject(expected);
});

it('sends the new slot of an edited order together with its products', async () => {
  const slot = { newAreaDeliveryTimeId: 5, newDate: '2026-03-02T00:00:00.000Z' };
  localStorage.setItem('zentaroOrderEdit', JSON.stringify({ orderId: 7, slot }));
  const { sent } = await submit({});
  expect(sent[0]).toMatchObject(slot);
  expect(localStorage.getItem('zentaroOrderEdit')).not.toContain('slot');
});

it('doesn’t charge the shopper again if the last update got no response, but has changed the order', async () => {
  const result = await submit({ answers: [lost, updated], searches: [lost, found] });
  expect(result).toMatchObject({ paid: 1, sent: [{ orderId: 7 }], shown: 1, released: '' });
});

const ebt: PaymentDetails = {
  paymentMethod: 'EBT',
  ebt: { fsAmount: 30, cbAmount: 20 },
  ebtCard: { id: 61, lastFourDigits: '6161' },
};

it('asks for one PIN for the food stamps and one for the cash benefits of an EBT card', async () => {
  const { sent, released } = await submit({ details: ebt });
  expect(sent[0]).toMatchObject({
    newCartId: 9,
    orderId: 7,
    payments: [
      { methodId: 9, typeId: 3, amount: 30, preAuthAmount: 30, creditCardId: 61, token: 'pin 1' },
      { methodId: 9, typeId: 4, amount: 20, preAuthAmount: 20, creditCardId: 61, token: 'pin 2' },
      { methodId: 2, isMain: false, token: 't' },
    ],
  });
  expect(released).toBe('');
});

it.each<[string, Setup, string]>([
  ['the first EBT payment if the shopper enters no PIN for the second', { pins: 1 }, 'pin 1'],
  ['both EBT payments if the shopper closes the credit card’s payment page', { page: closed }, 'pin 1 pin 2'],
  ['all payments if the price rises during the payment', { dearerBy: 5 }, 'pin 1 pin 2 t'],
  ['all payments if the update is refused', { answers: [refused] }, 'pin 1 pin 2 t'],
  ['both EBT payments if another device has updated the order', { page: closed, searches: [found] }, 'pin 1 pin 2'],
  [
    'both EBT payments if the order turns out to be updated already',
    { page: made, isOrderedOnPage: true },
    'pin 1 pin 2',
  ],
  [
    'no payment if paying by credit card may have updated the order',
    { page: closed, searches: [found], isOrderedOnPage: true },
    '',
  ],
])('for a changed order paid by EBT and credit card, cancels %s', async (_, setup, released) => {
  expect(await submit({ details: ebt, ...setup })).toMatchObject({ released });
});

it('offers a retry if the shopper can’t pay for changes that the store has made to an order', async () => {
  const { sent, asked, left } = await submit({ isEdit: false, answers: [{ statusCode: 500, response: {} }] });
  expect([Object.keys(sent[0]), asked, left]).toEqual([['userConfirmationToken', 'payments'], 1, 0]);
});
