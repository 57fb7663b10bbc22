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

/** The checkout on one of its steps. */
async function on(name: string, validateView?: CheckoutStep['validateView'], user = {}) {
  const alert = vi.fn(async () => undefined);
  const names = ['app', 'app.cart', 'app.cart.checkout', PROCESS, ...Object.values(STEPS)];
  TestBed.configureTestingModule({
    providers: [
      provideUIRouter({ states: names.map(name => ({ name })) }),
      CheckoutSteps,
      { provide: Root, useValue: {} },
      { provide: ShippingTermsPopup, useValue: { showWithRedirect: async () => undefined } },
      { provide: MDesign, useValue: { alert, allClosed: async () => undefined } },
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
  ['a step that is right', TIMES, PAYMENT, undefined, PAYMENT],
  ['a step that is wrong', TIMES, PAYMENT, { msg: 'No' }, TIMES],
  ['a wrong one backwards', TIMES, ADDRESS, { msg: 'No' }, ADDRESS],
  ['a wrong one to the map', ADDRESS, MAP, { msg: 'No' }, MAP],
  ['a wrong one past others', ADDRESS, SUMMARY, { msg: 'No' }, ADDRESS],
])('leaving %s', async (_, from, to, refusal, expected) => {
  const { go, at, alert } = await on(from, () => refusal);
  await go(to);
  expect([at(), alert.mock.calls.length]).toEqual([expected, refusal && expected === from ? 1 : 0]);
});

it('while a step is being checked nothing moves, and then the move is made without another check', async () => {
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
  [undefined, PAYMENT],
  [{}, TIMES],
])('a check that fails with %o leads to %s', async (reason, expected) => {
  const { go, at, steps } = await on(TIMES, () => Promise.reject(reason));
  await go(PAYMENT);
  await vi.waitFor(() => expect([at(), steps.isPending]).toEqual([expected, false]));
});

it.each([
  ['by card', false, TIMES, 'nextView', PAYMENT],
  ['by card', false, SUMMARY, 'previousView', PAYMENT],
  ['on credit', true, TIMES, 'nextView', SUMMARY],
  ['on credit', true, SUMMARY, 'previousView', TIMES],
  ['on credit', true, TIMES, 'previousView', ADDRESS],
] as const)('who buys %s (%s) is led from %s by %s to %s', async (_, isCreditCustomer, from, button, expected) => {
  const { at, steps } = await on(from, undefined, { isCreditCustomer });
  steps.position = checkoutViewIndex(from);
  steps.begin({});
  await Promise.resolve();
  await steps.step![button]!();
  expect(at()).toBe(expected);
});
