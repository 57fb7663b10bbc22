import { Injector, runInInjectionContext } from '@angular/core';
import { offerMigration } from '../account/user-migration/offer-migration';
import { startReceivers } from '../analytics/receivers/receivers';
import { NagishLi } from './accessibility/nagish-li';
import { manageFieldFocus } from '../frame/widgets/field-to-field';
import { connectOrRedirectToHub } from './hub/follow-hub';
import { setUpPhone } from './device';
import { keepAccountFresh } from './follow-shopper';
import { dropOutdatedFilters } from './follow-filters';
import { reloadOnRetailerChange } from './follow-retailer';
import { handleOnScreenKeyboard } from './keyboard';
import { keepIdlePageFresh } from './lit-screen';
import { recordScreens } from './screen-recorder';
import { reloadWheneverOutdated } from './versions';

/** Starts everything that runs in the background, and that no screen has to wait for. */
export function startBackgroundWork(injector: Injector): void {
  const companions = [
    setUpPhone,
    manageFieldFocus,
    dropOutdatedFilters,
    handleOnScreenKeyboard,
    keepIdlePageFresh,
    reloadOnRetailerChange,
    keepAccountFresh,
    reloadWheneverOutdated,
    connectOrRedirectToHub,
    offerMigration,
    recordScreens,
    startReceivers,
    () => injector.get(NagishLi).init(),
  ];
  for (const start of companions) {
    // If one of them fails, the others start all the same.
    new Promise(resolve => resolve(runInInjectionContext(injector, start))).catch(console.error);
  }
}
