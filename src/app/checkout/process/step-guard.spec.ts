import { EnvironmentInjector, runInInjectionContext } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { StateService, UIRouter, UIRouterGlobals, provideUIRouter } from '@uirouter/angular';
import { MDesign } from '../../frame/dialogs/m-design';
import type { Screen } from '../../frame/routing/screen';
import { PROCESS, STEPS, orderSteps } from '../step-order';
import { states } from '../states';
import type { CheckoutStep } from '../types';
import { StepGuard } from './step-guard';

const { ADDRESS, TIMES, PAYMENT, SUMMARY, MAP } = STEPS;

/** A wizard on one of its steps. */
async function on(name: string, validateView?: CheckoutStep['validateView']) {
  const alert = vi.fn(async () => undefined);
  const parents = ['app', 'app.cart', 'app.cart.checkout'].map(name => ({ name }));
  const steps = (states as Screen[])
    .filter(state => state.name.startsWith(PROCESS))
    .map(({ name, checkoutViewOriginalIndex }) => ({ name, checkoutViewOriginalIndex }));
  TestBed.configureTestingModule({
    providers: [
      provideUIRouter({ states: [...parents, ...steps] }),
      { provide: MDesign, useValue: { alert, allClosed: async () => undefined } },
    ],
  });
  const router = TestBed.inject(UIRouter);
  orderSteps(router.stateRegistry, false);
  const state = TestBed.inject(StateService);
  state.defaultErrorHandler(() => undefined);
  await state.go(name);
  const wizard = { step: { validateView }, isPrevViewAnimation: false };
  const guard = runInInjectionContext(TestBed.inject(EnvironmentInjector), () => new StepGuard(wizard as never));
  const go = (to: string) => state.go(to).catch(() => undefined);
  return { go, guard, alert, wizard, at: () => TestBed.inject(UIRouterGlobals).current.name };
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
  const { go, at, guard } = await on(TIMES, validateView);
  await go(PAYMENT);
  await go(ADDRESS);
  expect([at(), guard.isPending]).toEqual([TIMES, true]);
  settle();
  await vi.waitFor(() => expect(at()).toBe(PAYMENT));
  expect([guard.isPending, validateView.mock.calls.length]).toEqual([false, 1]);
});

it.each([
  [undefined, PAYMENT],
  [{}, TIMES],
])('a check that fails with %o leads to %s', async (reason, expected) => {
  const { go, at, guard } = await on(TIMES, () => Promise.reject(reason));
  await go(PAYMENT);
  await vi.waitFor(() => expect([at(), guard.isPending]).toEqual([expected, false]));
});
