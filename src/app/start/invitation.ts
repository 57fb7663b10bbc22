import { inject } from '@angular/core';
import { Config } from '../frame/config/config';
import type { StartAddress } from '../frame/config/start-address';
import { MDesign } from '../frame/dialogs/m-design';
import { onDevice } from '../frame/kept';
import { quietly } from '../frame/quietly';

/** Stores an invitation until the shopper registers. */
export function storeInvitation(invitation?: StartAddress['invitation']): void {
  if (!invitation) return;
  onDevice.setItem('inviteId', invitation.inviteId);
  onDevice.setItem('promotionId', invitation.promotionId);
}

/** Shows what a shopper gets for following an invitation. */
export async function showRetailerPromotion(): Promise<void> {
  const [config, design] = [inject(Config), inject(MDesign)];
  await config.waitForInit();
  const promotion = config.retailer?.promotion;
  if (!promotion || config.isClosed) return;
  const load = () => import('./promotion/promotion').then(m => m.PromotionDialog);
  await quietly(design.dialog({ load, inputs: { promotion }, dontPreventRouteChange: true }));
}
