import { inject } from '@angular/core';
import { Config } from '../frame/config/config';
import type { StartAddress } from '../frame/config/start-address';
import { MDesign } from '../frame/dialogs/m-design';
import { onDevice } from '../frame/kept';
import { quietly } from '../frame/quietly';

/** The registration reads it. */
export function keepInvitation(invitation?: StartAddress['invitation']): void {
  if (!invitation) return;
  onDevice.setItem('inviteId', invitation.inviteId);
  onDevice.setItem('promotionId', invitation.promotionId);
}

/** Shows a shopper who follows an invitation what it brings. */
export async function showInvitation(): Promise<void> {
  const [config, design] = [inject(Config), inject(MDesign)];
  await config.waitForInit();
  const promotion = config.retailer?.promotion;
  if (!promotion) return;
  const load = () => import('./promotion/promotion').then(m => m.PromotionDialog);
  await quietly(design.dialog({ load, inputs: { promotion }, dontPreventRouteChange: true }));
}
