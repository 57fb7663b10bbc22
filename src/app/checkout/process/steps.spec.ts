import { TestBed } from '@angular/core/testing';
import { StateService, UIRouterGlobals, provideUIRouter } from '@uirouter/angular';
import { User } from '../../account/user';
import { ShippingTermsPopup } from '../../cart/shipping-terms-popup/shipping-terms-popup';
import { MDesign } from '../../frame/dialogs/m-design';
import { Root } from '../../frame/root';
import { PROCESS, STEPS, checkoutViewIndex } from '../step-order';
import type { CheckoutStep } from '../types';
import { CheckoutSteps } from './steps';

const { ADDRESS, TIMES, PAYMENT, SUMMARY, MAP } = STEPS;

/** Opens one of the checkout's steps. */
async function on(name: string, validateView?: CheckoutStep['validateView'], user = {}) {
  const alert = vi.fn(async () => undefined);
  const names = ['app', 'app.cart', 'app.cart.checkout', PROCESS, ...Object.values(STEPS)];
  TestBed.configureTestingModule({
    providers: [
      provideUIRouter({ states: names.map(name => ({ name })) }),
      CheckoutSteps,
      { provide: Root, useValue: {} },
      { provide: ShippingTermsPopup, useValue: { showWithRedirect: async () => undefined } },
      { provide: MDesign, useValue: { alert, waitUntilNoneBlocks: async () => undefined } },
      { provide: User, useValue: user },
    ],
  });
  const state = TestBed.inject(StateService);
  state.defaultErrorHandler(() => undefined);
  await state.go(name);
  const steps = TestBed.inject(CheckoutSteps);
  steps.step = { validateView };
  const go = (to: string) => state.go(to).catch(() => undefined);
  return { go, steps, alert, at: () => TestBed.inject(UIRouterGlobals).current.name };
}

it.each([
  ['opens the next step if the current one is complete', TIMES, PAYMENT, undefined, PAYMENT],
  ['shows an alert instead of the next step if the current one is incomplete', TIMES, PAYMENT, { msg: 'No' }, TIMES],
  ['opens an earlier step even if the current one is incomplete', TIMES, ADDRESS, { msg: 'No' }, ADDRESS],
  ['opens the map even if the address is incomplete', ADDRESS, MAP, { msg: 'No' }, MAP],
  ['shows an alert instead of the last step if the address is incomplete', ADDRESS, SUMMARY, { msg: 'No' }, ADDRESS],
])('the checkout %s', async (_, from, to, refusal, expected) => {
  const { go, at, alert } = await on(from, () => refusal);
  await go(to);
  expect([at(), alert.mock.calls.length]).toEqual([expected, refusal && expected === from ? 1 : 0]);
});

it('opens the next step only after the check of the current one has ended', async () => {
  let settle!: () => void;
  const validateView = vi.fn(() => new Promise<void>(resolve => (settle = resolve)));
  const { go, at, steps } = await on(TIMES, validateView);
  await go(PAYMENT);
  await go(ADDRESS);
  expect([at(), steps.isPending]).toEqual([TIMES, true]);
  settle();
  await vi.waitFor(() => expect(at()).toBe(PAYMENT));
  expect([steps.isPending, validateView.mock.calls.length]).toEqual([false, 1]);
});

it.each([
  ['without a problem, the next step opens', undefined, PAYMENT],
  ['with a problem, the step stays open', {}, TIMES],
])('if the promise for the check of a step rejects %s', async (_, reason, expected) => {
  const { go, at, steps } = await on(TIMES, () => Promise.reject(reason));
  await go(PAYMENT);
  await vi.waitFor(() => expect([at(), steps.isPending]).toEqual([expected, false]));
});

it.each([
  ['from the slots to the payment if the shopper pays by card', false, TIMES, 'nextView', PAYMENT],
  ['back from the summary to the payment if the shopper pays by card', false, SUMMARY, 'previousView', PAYMENT],
  ['from the slots to the summary if the shopper buys on credit', true, TIMES, 'nextView', SUMMARY],
  ['back from the summary to the slots if the shopper buys on credit', true, SUMMARY, 'previousView', TIMES],
  ['back from the slots to the address if the shopper buys on credit', true, TIMES, 'previousView', ADDRESS],
] as const)('the buttons of the checkout lead %s', async (_, isCreditCustomer, from, button, expected) => {
  const { at, steps } = await on(from, undefined, { isCreditCustomer });
  steps.position = checkoutViewIndex(from);
  steps.registerStepAndShowTerms({});
  await Promise.resolve();
  await steps.step![button]!();
  expect(at()).toBe(expected);
});
