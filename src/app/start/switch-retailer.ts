import { Location } from '@angular/common';
import { inject } from '@angular/core';
import { QvDeliveryAreasService } from '../areas/delivery-areas';
import { Config } from '../frame/config/config';
import { queryOf } from '../frame/config/start-address';
import { OF_RETAILER, inTab } from '../frame/kept';
import { Reload } from '../frame/reload';
import { Destination } from '../frame/routing/destination';
import { succeeds } from '../frame/succeeds';

const SWITCHED_KEY = 'zentaroSwitchedRetailer';

/**
 * Reloads the app with the retailer that the URL names, if this build has that retailer. Returns undefined if no reload
 * is needed. The promise settles only if the app can't reload.
 */
export function switchToRetailerInUrl(): Promise<void> | undefined {
  const config = inject(Config);
  const id = Number(queryOf(inject(Location).path()).get('retailerId'));
  const isOther = id !== config.retailerId && qv.mobileData.multiRetailers.retailers?.some(each => each.id === id);
  // Whether the page has just reloaded to switch to this retailer. If it still shows another one, it mustn't try again,
  // because it would reload forever.
  const isInVain = inTab.getItem(SWITCHED_KEY) === String(id);
  inTab.removeItem(SWITCHED_KEY);
  return isOther && !isInVain ? switchTo(id) : undefined;
}

async function switchTo(id: number): Promise<void> {
  const [areas, destination, reload] = [inject(QvDeliveryAreasService), inject(Destination), inject(Reload)];
  if (!(await succeeds(areas.setRetailerIdCookie(id)))) return;
  inTab.setItem(SWITCHED_KEY, String(id));
  reload.clearLocalStorage(OF_RETAILER);
  // The URL may also contain a login or an invitation for the other retailer's shop.
  reload.reloadAt(destination.opened);
  await new Promise(() => undefined);
}
