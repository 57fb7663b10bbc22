import { Rejection, Transition, UIRouter } from '@uirouter/angular';
import type { Address } from './address';

/**
 * Makes sure that the screen which the shopper has chosen last opens, even if the code of another one is still loading.
 * The router does this itself, except in the cases below.
 */
export function preferLatestNavigation(router: UIRouter, address: Address): void {
  const { globals, transitionService, urlService } = router;

  // While another screen is loading, the shopper may tap a link to the visible screen, in order to stay there. The
  // router would cancel the other screen's transition, but treat it as in progress until the code is loaded. Until
  // then, it would ignore further taps on links to the other screen. So `forgetTransition` cancels the transition.
  const forgetTransition = () => (globals.transition = undefined!);
  const stayIfHere = (transition: Transition) => {
    const isHere = transition.to() === transition.from() && !Object.keys(transition.paramsChanged()).length;
    if (!isHere || transition.entering().length) return;
    forgetTransition();
    // If the other screen was loading because of "back", the browser is already at that screen's history entry.
    // `undoStep` then leads it back to the entry of the visible screen. If the shopper has used "back" or "forward" to
    // stay, the browser is already there.
    if (transition.options().source !== 'url') address.undoStep();
  };
  transitionService.onBefore({}, stayIfHere, { priority: -1000 });
  // Instead of tapping a link, the shopper may also use "back" or "forward" to stay on the visible screen. The router
  // then starts no transition, so `stayIfHere` isn't called. The other screen's transition is cancelled here instead.
  const sync = urlService.sync.bind(urlService);
  urlService.sync = (event?: Event) => {
    const isByShopper = event?.type === 'popstate';
    if (isByShopper) forgetTransition();
    sync(event);
    if (isByShopper && !globals.transition) address.markEntryVisible();
  };

  // While another screen is loading, the visible screen may change the parameters in its own URL. The router would take
  // this for the shopper's latest choice, and no longer open the other screen.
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
