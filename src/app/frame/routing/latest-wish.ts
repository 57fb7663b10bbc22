import { Rejection, Transition, UIRouter } from '@uirouter/angular';
import type { Address } from './address';

/**
 * Makes sure that the screen which the shopper has chosen last opens, even if the code of another one is still loading.
 * The router does this itself, except in two cases.
 */
export function preferLatestNavigation(router: UIRouter, address: Address): void {
  const { globals, transitionService, urlService } = router;

  // First case: while another screen is loading, the shopper chooses the visible one. The router would cancel the
  // transition to the other screen, but consider it in progress until the code is loaded. Until then, that screen
  // couldn't be opened.
  const forgetTransition = () => (globals.transition = undefined!);
  const stayIfHere = (transition: Transition) => {
    const isHere = transition.to() === transition.from() && !Object.keys(transition.paramsChanged()).length;
    if (!isHere || transition.entering().length) return;
    forgetTransition();
    // A step back to a screen that is still loading has already changed the URL.
    if (transition.options().source !== 'url') address.undoStep();
  };
  transitionService.onBefore({}, stayIfHere, { priority: -1000 });
  // If the shopper goes to a history entry of the visible screen, the router starts no transition, and `stayIfHere`
  // isn't called. So this does the same.
  const sync = urlService.sync.bind(urlService);
  urlService.sync = (event?: Event) => {
    const isByShopper = event?.type === 'popstate';
    if (isByShopper) forgetTransition();
    sync(event);
    if (isByShopper && !globals.transition) address.markEntryVisible();
  };

  // Second case: while the shopper is leaving a screen, that screen changes the parameters in its URL.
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
  // The cancelled transition may have been to remove parameters from the URL. The next screen inherits these
  // parameters, so they are removed after it has opened.
  const before = transition.params('from');
  const gone = Object.entries(transition.paramsChanged()).filter(([, value]) => value == null);
  const removeParams = () => {
    const left = gone.filter(([name]) => globals.params[name] === before[name]);
    if (left.length) void stateService.go('.', Object.fromEntries(left), { location: 'replace' });
  };
  underway.promise.then(removeParams, removeParams);
  return Rejection.superseded().toPromise() as Promise<never>;
}
