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
  ['opens the next step if the current one has no problem', TIMES, PAYMENT, undefined, PAYMENT],
  ['shows an alert and stays if the current step has a problem', TIMES, PAYMENT, { msg: 'No' }, TIMES],
  ['opens an earlier step even if the current one has a problem', TIMES, ADDRESS, { msg: 'No' }, ADDRESS],
  ['opens the map even if the address step has a problem', ADDRESS, MAP, { msg: 'No' }, MAP],
  ['shows an alert and skips no steps if the current one has a problem', ADDRESS, SUMMARY, { msg: 'No' }, ADDRESS],
])('changing steps: %s', async (_, from, to, refusal, expected) => {
  const { go, at, alert } = await on(from, () => refusal);
  await go(to);
  expect([at(), alert.mock.calls.length]).toEqual([expected, refusal && expected === from ? 1 : 0]);
});

it('opens no other step until the current one is checked, then opens the next', async () => {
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
  ['without a reason, the next step opens', undefined, PAYMENT],
  ['with a reason, the step stays open', {}, TIMES],
])('if the check of a step fails %s', async (_, reason, expected) => {
  const { go, at, steps } = await on(TIMES, () => Promise.reject(reason));
  await go(PAYMENT);
  await vi.waitFor(() => expect([at(), steps.isPending]).toEqual([expected, false]));
});

it.each([
  ['by card, from the times to the payment', false, TIMES, 'nextView', PAYMENT],
  ['by card, from the summary back to the payment', false, SUMMARY, 'previousView', PAYMENT],
  ['on credit, from the times to the summary', true, TIMES, 'nextView', SUMMARY],
  ['on credit, from the summary back to the times', true, SUMMARY, 'previousView', TIMES],
  ['on credit, from the times back to the address', true, TIMES, 'previousView', ADDRESS],
] as const)('only credit customers skip the payment step (%s)', async (_, isCreditCustomer, from, button, expected) => {
  const { at, steps } = await on(from, undefined, { isCreditCustomer });
  steps.position = checkoutViewIndex(from);
  steps.registerStepAndShowTerms({});
  await Promise.resolve();
  await steps.step![button]!();
  expect(at()).toBe(expected);
});
