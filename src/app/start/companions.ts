import { Injector, runInInjectionContext } from '@angular/core';
import { offerMigration } from '../account/user-migration/offer-migration';
import { startReceivers } from '../analytics/receivers/receivers';
import { NagishLi } from './accessibility/nagish-li';
import { followFields } from '../frame/widgets/field-to-field';
import { followHub } from './hub/follow-hub';
import { followDevice } from './device';
import { showInvitation } from './invitation';
import { followShopper } from './follow-shopper';
import { followFilters } from './follow-filters';
import { followRetailer } from './follow-retailer';
import { followKeyboard } from './keyboard';
import { followLitScreen } from './lit-screen';
import { recordScreens } from './screen-recorder';
import { Destination } from '../frame/routing/destination';
import { followVersions } from './versions';

/** Starts everything that runs in the background, and that no screen has to wait for. */
export function startCompanions(injector: Injector): void {
  const companions = [
    followDevice,
    followFields,
    followFilters,
    followKeyboard,
    followLitScreen,
    followRetailer,
    followShopper,
    followVersions,
    followHub,
    offerMigration,
    recordScreens,
    startReceivers,
    () => injector.get(NagishLi).init(),
    ...(injector.get(Destination).start.invitation ? [showInvitation] : []),
  ];
  for (const start of companions) {
    // If one of them fails, the others start all the same.
    new Promise(resolve => resolve(runInInjectionContext(injector, start))).catch(console.error);
  }
}
