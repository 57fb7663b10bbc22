import { Location } from '@angular/common';
import { inject } from '@angular/core';
import { QvDeliveryAreasService } from '../areas/delivery-areas';
import { Config } from '../frame/config/config';
import { queryOf } from '../frame/config/start-address';
import { OF_RETAILER, inTab } from '../frame/kept';
import { Reload } from '../frame/reload';

const SWITCHED_KEY = 'zentaroSwitchedRetailer';

/**
 * Reloads the app with the retailer that the URL names, if this build has that retailer. The promise settles only if
 * the app doesn't reload.
 */
export async function switchToRetailerInUrl(): Promise<void> {
  const [areas, config, reload] = [inject(QvDeliveryAreasService), inject(Config), inject(Reload)];
  const id = Number(queryOf(inject(Location).path()).get('retailerId'));
  const isOther = id !== config.retailerId && qv.mobileData.multiRetailers.retailers?.some(each => each.id === id);
  // Whether the page has just reloaded to switch to this retailer. If it still shows another one, it mustn't try again,
  // because it would reload forever.
  const isInVain = inTab.getItem(SWITCHED_KEY) === String(id);
  inTab.removeItem(SWITCHED_KEY);
  if (!isOther || isInVain) return;
  try {
    await areas.setRetailerIdCookie(id);
  } catch {
    return;
  }
  inTab.setItem(SWITCHED_KEY, String(id));
  reload.clearLocalStorage(OF_RETAILER);
  reload.reload();
  await new Promise(() => undefined);
}
