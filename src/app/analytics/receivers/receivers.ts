import { Injector, Type, inject } from '@angular/core';
import { Config } from '../../frame/config/config';
import { loadWithRetries } from '../../frame/later';
import { TrackingTransparency } from '../tracking-transparency';

const RECEIVERS = [
  () => import('./ai-analytics').then(m => m.QvAIAnalyticService),
  () => import('./adobe-analytics').then(m => m.AdobeAnalytics),
  () => import('./mix-panel').then(m => m.QvMixPanel),
];

/** Starts the analytics services that listen to the app's events, if the shopper may be tracked. */
export async function startReceivers(): Promise<void> {
  const [config, injector, tracking] = [inject(Config), inject(Injector), inject(TrackingTransparency)];
  await Promise.all([config.waitForInit(), tracking.waitForPermission()]);
  if (!tracking.isTrackingAllowed) return;
  const start = async (load: () => Promise<Type<{ init(): unknown }>>) =>
    injector.get(await loadWithRetries(load)).init();
  // Some browsers block some of these services. The others start all the same.
  await Promise.all(RECEIVERS.map(load => start(load).catch(console.error)));
}
