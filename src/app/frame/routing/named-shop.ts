import { Injector } from '@angular/core';
import { Transition, TransitionService } from '@uirouter/angular';
import { Config } from '../config/config';
import { queryOf } from '../config/start-address';

/** By them an address says which shop it is. They are read when the app starts. */
const READ_AT_START = ['retailerId', 'branchId', 'lang'];

/** Only a start of the app leads to what such an address names. */
export function namesAnotherShop(address: string, current: string): boolean {
  const [named, here] = [queryOf(address), queryOf(current)];
  return READ_AT_START.some(name => named.has(name) && named.get(name) !== here.get(name));
}

/**
 * As long as visitors are in the branch by which they came, the address says so, and no other. Else "back" would bring
 * one that they have left to the next start of the app.
 */
export function nameShop(transitionService: TransitionService, injector: Injector): void {
  const name = (transition: Transition) => {
    const { branchId, retailerId } = transition.params();
    const { loginAsData, retailerId: current } = injector.get(Config);
    const isRetailer = !retailerId || Number(retailerId) === current;
    if (isRetailer && (Number(branchId) || undefined) === loginAsData.branchId) return undefined;
    const named = { branchId: loginAsData.branchId?.toString(), retailerId: isRetailer ? retailerId : undefined };
    return transition.targetState().withParams(named);
  };
  transitionService.onBefore({}, name, { priority: 150 });
}
