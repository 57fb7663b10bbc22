import type { StateRegistry } from '@uirouter/angular';
import type { Screen } from '../frame/routing/screen';
import { states } from './states';
import { STEPS, indexOf, orderSteps } from './step-order';

it('who buys on credit sees the summary before the payment, and the next shopper doesn’t', () => {
  const all = new Map((states as Screen[]).map(state => [state.name, state]));
  const registry = { get: (name: string) => all.get(name) } as unknown as StateRegistry;
  const order = (isPaymentLast: boolean) => {
    orderSteps(registry, isPaymentLast);
    const names = Object.values(STEPS).toSorted((a, b) => indexOf(registry, a)! - indexOf(registry, b)!);
    return names.map(name => name.split('.').at(-1)).join(' ');
  };
  expect([true, false].map(order)).toEqual(['address map times summary payment', 'address map times payment summary']);
});
