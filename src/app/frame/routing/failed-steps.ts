import { ErrorHandler, Injector } from '@angular/core';
import { RejectType, Rejection, Transition, UIRouter } from '@uirouter/angular';
import { isOutage } from '../api/outage';
import type { RequestError } from '../api/types';
import { MDesign } from '../dialogs/m-design';
import { offerRetry } from '../dialogs/offer-retry';
import { STATE_NAMES } from '../enums';
import type { LinkedErrors } from '../linked-errors';
import type { Address } from './address';

/** Who can't go to a screen stays where they are, in the history too, and may try again after an outage. */
export function followFailures(router: UIRouter, address: Address, injector: Injector): void {
  const { globals, stateService, transitionService, urlRouter } = router;
  const errors = injector.get<LinkedErrors>(ErrorHandler);
  // The router would write the address of the screen that shows over the entry of the refused one.
  urlRouter.update = () => undefined;

  const told = new WeakSet<Rejection>();
  transitionService.onError({}, transition => {
    const refusal = transition.error() as Rejection;
    const { type, detail } = refusal;
    told.add(refusal);
    // The shopper has gone on since, or the step hadn't begun.
    if (globals.transition !== transition) return;
    if (type === RejectType.ERROR) {
      const wanted = stateService.href(transition.to(), transition.params(), { absolute: true });
      errors.handleError(detail, wanted);
      // Where nothing shows yet, there is no screen to stay on.
      const isFirst = !transition.from().name && transition.to().name !== STATE_NAMES.HOME;
      const leave = () => isFirst && void stateService.go(STATE_NAMES.HOME, {}, { location: 'replace' });
      if (isOutage(detail)) void askAgain(transition, detail, injector).then(again => again || leave());
      else leave();
    }
    if (type === RejectType.ABORTED || type === RejectType.ERROR) address.undo(transition);
  });
  // The router tells here of these once more, and of a screen that can't be drawn after a step that succeeded.
  stateService.defaultErrorHandler((error: Rejection) => {
    if (error.type === RejectType.ERROR && !told.has(error)) errors.handleError(error.detail);
  });
}

/** What the screen needs couldn't be had: the shopper may try again. */
async function askAgain(transition: Transition, outage: RequestError, injector: Injector): Promise<boolean> {
  const again = await offerRetry(injector.get(MDesign), outage);
  if (again) void transition.router.stateService.go(transition.to().name!, transition.params());
  return again;
}
