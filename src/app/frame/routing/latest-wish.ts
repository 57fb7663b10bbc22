import { Rejection, Transition, UIRouter } from '@uirouter/angular';
import type { Address } from './address';

/**
 * The screen that the shopper wanted last opens, however long the code of an earlier one takes. The router sees to that
 * itself, but for two wishes.
 */
export function heedLatestWish(router: UIRouter, address: Address): void {
  const { globals, transitionService, urlService } = router;

  // The first is to stay on the screen that shows. The router would abort the step to another one, and then take it for
  // underway until its code has come: asked for again, that screen wouldn't open.
  const stay = () => (globals.transition = undefined!);
  const stayIfHere = (transition: Transition) => {
    const isHere = transition.to() === transition.from() && !Object.keys(transition.paramsChanged()).length;
    if (!isHere || transition.entering().length) return;
    stay();
    // A step back that hasn't led to its screen yet has changed the address already.
    if (transition.options().source !== 'url') address.undo();
  };
  transitionService.onBefore({}, stayIfHere, { priority: -1000 });
  // It begins no step to an entry of the history for that screen.
  const sync = urlService.sync.bind(urlService);
  urlService.sync = (event?: Event) => {
    const isByShopper = event?.type === 'popstate';
    if (isByShopper) stay();
    sync(event);
    if (isByShopper && !globals.transition) address.settle();
  };

  // The second is to leave a screen that still notes something in its address.
  transitionService.onBefore({}, transition => dropLateNote(transition), { priority: 200 });
}

/** What a screen notes in its address while the shopper is leaving it begins no step. */
function dropLateNote(transition: Transition): Promise<never> | undefined {
  const { globals, stateService } = transition.router;
  const underway = globals.transition;
  const isNote = transition.to() === transition.from() && transition.options().location === 'replace';
  const isLeaving = !!underway && underway.success === undefined && underway.to() !== underway.from();
  if (!isNote || !isLeaving) return undefined;
  // What it takes out of the address would go along to the next screen: it is taken out there.
  const before = transition.params('from');
  const gone = Object.entries(transition.paramsChanged()).filter(([, value]) => value == null);
  const takeOut = () => {
    const left = gone.filter(([name]) => globals.params[name] === before[name]);
    if (left.length) void stateService.go('.', Object.fromEntries(left), { location: 'replace' });
  };
  underway.promise.then(takeOut, takeOut);
  return Rejection.superseded().toPromise() as Promise<never>;
}
