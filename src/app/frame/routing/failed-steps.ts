import { ErrorHandler, Injector } from '@angular/core';
import { RejectType, Rejection, Transition, UIRouter } from '@uirouter/angular';
import { isOutage } from '../api/outage';
import type { RequestError } from '../api/types';
import { MDesign } from '../dialogs/m-design';
import { offerRetry } from '../dialogs/offer-retry';
import { STATE_NAMES } from '../enums';
import type { LinkedErrors } from '../linked-errors';
import type { Address } from './address';

/**
 * Handles screens that fail to open or are refused. The visible screen stays open, and the browser usually returns to
 * that screen's history entry. After an outage, the shopper can retry.
 */
export function handleFailedTransitions(router: UIRouter, address: Address, injector: Injector): void {
  const { globals, stateService, transitionService, urlRouter } = router;
  const errors = injector.get<LinkedErrors>(ErrorHandler);
  // Turns off the router's own correction of the URL. If "back" leads to a screen that is refused, the router would
  // write the URL of the visible screen into the refused screen's history entry. `undoStep` goes to the right entry
  // instead.
  urlRouter.update = () => undefined;

  const told = new WeakSet<Rejection>();
  transitionService.onError({}, transition => {
    const refusal = transition.error() as Rejection;
    const { type, detail } = refusal;
    told.add(refusal);
    // Does nothing if another transition has replaced this one, or if this one was refused before it began.
    if (globals.transition !== transition) return;
    if (type === RejectType.ERROR) {
      const wanted = stateService.href(transition.to(), transition.params(), { absolute: true });
      errors.handleError(detail, wanted);
      // If no screen is visible yet, the home screen opens instead.
      const isFirst = !transition.from().name && transition.to().name !== STATE_NAMES.HOME;
      const openHomeIfFirst = () => isFirst && void stateService.go(STATE_NAMES.HOME, {}, { location: 'replace' });
      if (isOutage(detail)) void askAndReopen(transition, detail, injector).then(again => again || openHomeIfFirst());
      else openHomeIfFirst();
    }
    if (type === RejectType.ABORTED || type === RejectType.ERROR) address.undoStep(transition);
  });
  // The router also calls this for the failures that were handled above. Here, only the others are reported, such as a
  // screen that can't be drawn.
  stateService.defaultErrorHandler((error: Rejection) => {
    if (error.type === RejectType.ERROR && !told.has(error)) errors.handleError(error.detail);
  });
}

/** After an outage, asks the shopper whether to open the screen again. Returns whether the shopper has agreed. */
async function askAndReopen(transition: Transition, outage: RequestError, injector: Injector): Promise<boolean> {
  const again = await offerRetry(injector.get(MDesign), outage);
  if (again) void transition.router.stateService.go(transition.to().name!, transition.params());
  return again;
}
