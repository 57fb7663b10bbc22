import { Injector, inject } from '@angular/core';
import { Config } from '../../frame/config/config';
import { TrackingTransparency } from '../tracking-transparency';

/** Brings those who listen to the shopper by themselves, once the shopper may be tracked. */
export async function startReceivers(): Promise<void> {
  const [config, injector, tracking] = [inject(Config), inject(Injector), inject(TrackingTransparency)];
  await Promise.all([config.waitForInit(), tracking.waitForPermission()]);
  if (!tracking.isTrackingAllowed) return;
  const [{ QvAIAnalyticService }, { AdobeAnalytics }, { QvMixPanel }] = await Promise.all([
    import('./ai-analytics'),
    import('./adobe-analytics'),
    import('./mix-panel'),
  ]);
  void injector.get(QvAIAnalyticService).init();
  injector.get(AdobeAnalytics).init();
  // Some browsers block its library.
  await injector.get(QvMixPanel).init();
}
