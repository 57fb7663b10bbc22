import { Rejection, Transition, UIRouter } from '@uirouter/angular';
import type { Address } from './address';

/**
 * Makes sure that the screen which the shopper has chosen last opens, even if the code of another one is still loading.
 * The router does this itself, except in two cases.
 */
export function preferLatestNavigation(router: UIRouter, address: Address): void {
  const { globals, transitionService, urlService } = router;

  // First case: while a new screen is loading, the shopper taps a link to the visible screen. The router would cancel
  // the transition to the new screen, but treat it as in progress until the code is loaded. Until then, it would ignore
  // further taps on links to the new screen.
  const forgetTransition = () => (globals.transition = undefined!);
  const stayIfHere = (transition: Transition) => {
    const isHere = transition.to() === transition.from() && !Object.keys(transition.paramsChanged()).length;
    if (!isHere || transition.entering().length) return;
    forgetTransition();
    // If the new screen was loading because of "back", the browser is at that screen's history entry, and has to return
    // from there. This isn't necessary if the shopper has returned with "back" or "forward".
    if (transition.options().source !== 'url') address.undoStep();
  };
  transitionService.onBefore({}, stayIfHere, { priority: -1000 });
  // The shopper may also return to the visible screen with "back" or "forward". The router then starts no transition,
  // so `stayIfHere` isn't called. The transition to the new screen is cancelled here instead.
  const sync = urlService.sync.bind(urlService);
  urlService.sync = (event?: Event) => {
    const isByShopper = event?.type === 'popstate';
    if (isByShopper) forgetTransition();
    sync(event);
    if (isByShopper && !globals.transition) address.markEntryVisible();
  };

  // Second case: while the next screen is loading, the visible screen changes the parameters in its own URL. The router
  // would take this for the shopper's latest choice.
  transitionService.onBefore({}, transition => rejectLateUrlChange(transition), { priority: 200 });
}

/**
 * Cancels a transition by which a screen changes its own URL while the shopper is leaving the screen. Otherwise, it
 * would replace the transition to the next screen.
 */
function rejectLateUrlChange(transition: Transition): Promise<never> | undefined {
  const { globals, stateService } = transition.router;
  const underway = globals.transition;
  const isNote = transition.to() === transition.from() && transition.options().location === 'replace';
  const isLeaving = !!underway && underway.success === undefined && underway.to() !== underway.from();
  if (!isNote || !isLeaving) return undefined;
  // The screen may have wanted to remove parameters from its URL. The next screen inherits these parameters, so they
  // are removed after it has opened.
  const before = transition.params('from');
  const gone = Object.entries(transition.paramsChanged()).filter(([, value]) => value == null);
  const removeParams = () => {
    const left = gone.filter(([name]) => globals.params[name] === before[name]);
    if (left.length) void stateService.go('.', Object.fromEntries(left), { location: 'replace' });
  };
  underway.promise.then(removeParams, removeParams);
  return Rejection.superseded().toPromise() as Promise<never>;
}
