import { NgZone } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { StateService, UIRouterGlobals } from '@uirouter/angular';
import { Session } from '../../account/session';
import { PLACING } from '../../cart/paying';
import { Api } from '../../frame/api/api';
import { MDesign } from '../../frame/dialogs/m-design';
import { runUnlessBusy } from '../../frame/one-tab';
import { PENDING_PAYMENT } from '../../frame/reload';
import { OrderDraft } from '../order-draft';
import { CHECKOUT } from '../step-order';
import { ExternalCheckout } from './external-checkout';

const inZone: boolean[] = [];
const go = vi.fn(async () => undefined);
let result: object;
const globals = { current: { name: 'app.home' } };

function createPayment(): ExternalCheckout {
  const request = async () => {
    inZone.push(NgZone.isInAngularZone());
    return result;
  };
  const services = [
    [Api, { request }],
    [MDesign, { waitUntilNoneBlocks: async () => undefined }],
    [OrderDraft, { reset: () => undefined }],
    [Session, { getUserLoginData: () => undefined }],
    [StateService, { go }],
    [UIRouterGlobals, globals],
  ];
  TestBed.configureTestingModule({ providers: services.map(([provide, useValue]) => ({ provide, useValue })) });
  return TestBed.inject(ExternalCheckout);
}

beforeEach(() => {
  vi.useFakeTimers();
  inZone.length = 0;
  result = {};
  go.mockClear();
  localStorage.setItem(PENDING_PAYMENT, 'key');
});

afterEach(() => {
  vi.useRealTimers();
  localStorage.clear();
});

const returnToApp = () => document.dispatchEvent(new Event('resume'));

it.each<[string, (payment: ExternalCheckout) => unknown]>([
  ['after a reload', payment => payment.init()],
  ['when the phone app comes back', payment => [payment.watchCheckoutData(), returnToApp()]],
])('asks for the result of a payment %s, and again while there is none', async (_, start) => {
  const payment = createPayment();
  start(payment);
  await vi.advanceTimersByTimeAsync(5000);
  payment.stopWatchingCheckoutData();
  await vi.advanceTimersByTimeAsync(60_000);
  // The result is only drawn if the app asks for it in Angular's zone.
  expect(inZone).toEqual([true, true]);
});

it('keeps the checkout of the next order open if another tab has shown the result of the payment', async () => {
  createPayment().watchCheckoutData();
  localStorage.removeItem(PENDING_PAYMENT);
  returnToApp();
  globals.current = { name: CHECKOUT };
  await vi.advanceTimersByTimeAsync(60_000);
  expect(go).not.toHaveBeenCalled();
});

it('shows no failed payment while the shopper is paying in another way', async () => {
  result = { response: { error: {} } };
  await runUnlessBusy(PLACING, async () => {
    createPayment().init();
    await vi.advanceTimersByTimeAsync(1000);
  });
  expect(go).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1000);
  expect(go).toHaveBeenCalledWith('app.externalCheckoutFinish');
});
