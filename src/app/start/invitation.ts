import { inject } from '@angular/core';
import { Config } from '../frame/config/config';
import { MDesign } from '../frame/dialogs/m-design';
import { quietly } from '../frame/quietly';

/** Shows a shopper who follows an invitation what it brings. */
export async function showInvitation(): Promise<void> {
  const [config, design] = [inject(Config), inject(MDesign)];
  await config.waitForInit();
  const promotion = config.retailer?.promotion;
  if (!promotion) return;
  const load = () => import('./promotion/promotion').then(m => m.PromotionDialog);
  await quietly(design.dialog({ load, inputs: { promotion }, dontPreventRouteChange: true }));
}
