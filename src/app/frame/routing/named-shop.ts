import { Location } from '@angular/common';
import { Injector } from '@angular/core';
import { Transition, TransitionService } from '@uirouter/angular';
import { Config } from '../config/config';
import { queryOf } from '../config/start-address';
import { Reload } from '../reload';
import { Address, useHash } from './address';
import { languageInPath, languageOf } from './language-path';

/** URL parameters that choose the retailer, the branch and the language when the app starts. */
const READ_AT_START = ['retailerId', 'branchId', 'lang'];

/**
 * Whether a URL names another retailer, branch or language than the current URL. To open it, the page has to reload.
 */
export function namesAnotherShop(address: string, current: string): boolean {
  const [named, here] = [queryOf(address), queryOf(current)];
  const isOther = (name: string) => named.has(name) && named.get(name) !== here.get(name);
  // If the shopper has changed the language on this page, links from before that still contain the previous language.
  const isUnchanged = languageOf(current) === languageInPath;
  return (isUnchanged && languageOf(address) !== languageInPath) || READ_AT_START.some(isOther);
}

/**
 * If a link has opened the shop in a certain branch, keeps this branch in the URL of every screen until the shopper
 * chooses an area. Removes other branches and retailers from URLs. Otherwise, a reload after "back" could open a branch
 * that the shopper has left.
 */
export function keepShopInUrl(transitionService: TransitionService, injector: Injector): void {
  const correctShop = (transition: Transition) => {
    const { branchId, retailerId } = transition.params();
    const { loginAsData, retailerId: current } = injector.get(Config);
    const isRetailer = !retailerId || Number(retailerId) === current;
    if (isRetailer && (Number(branchId) || undefined) === loginAsData.branchId) return undefined;
    // "Back" leads to the screen on which the link was tapped, so return to the shopper's own branch. In a browser, the
    // page reloads by itself then.
    if (useHash && loginAsData.branchId && !branchId && injector.get(Address).isStepBack(transition)) {
      injector.get(Reload).reloadAt(injector.get(Location).path());
      return false;
    }
    const named = { branchId: loginAsData.branchId?.toString(), retailerId: isRetailer ? retailerId : undefined };
    return transition.targetState().withParams(named);
  };
  transitionService.onBefore({}, correctShop, { priority: 150 });
}
