import { inject } from '@angular/core';
import { Retailer } from '../frame/config/retailer';
import { translate } from '../frame/filters/translate';
import { hubRetailer } from '../frame/mobile-data';
import type { NativeShell } from '../frame/shell/native-shell';
import { NativeShellService } from '../frame/shell/native-shell-service';
import { ForceUpdate } from './force-update';
import { StartAfresh } from './start-afresh';

const SPLASH_MS = 500;

/** Sets the phone app up once the phone is ready. */
export async function setUpPhone(): Promise<void> {
  const [native, afresh, retailer, update] = [
    inject(NativeShellService),
    inject(StartAfresh),
    inject(Retailer),
    inject(ForceUpdate),
  ];
  const shell = await native.ready;
  setTimeout(() => shell.splashScreen?.hide(), SPLASH_MS);
  shell.textZoom?.usePreferredTextZoom(false);
  document.addEventListener('offline', () => void reloadOnceOnline(shell, afresh));
  const { inAppBrowser } = shell;
  if (inAppBrowser) {
    const open = (url = '', target?: string, features?: string) => inAppBrowser.open(String(url), target, features);
    window.open = open as unknown as typeof window.open;
  }
  void update.checkAndShow(true);

  const { settings } = await retailer.getRetailerSettings();
  const { appleAppId: appId, androidBundleId } = settings;
  const { appsFlyerId: devKey } = qv.mobileData;
  const ofPlatform = shell.platform === 'ios' && { appId, waitForATTUserAuthorization: 10 };
  if (devKey) shell.attribution?.start({ devKey, ...ofPlatform }).catch(console.error);
  if (hubRetailer()?.id) return;
  shell.appRating?.promptForRating({
    usesUntilPrompt: 3,
    promptAgainForEachNewVersion: false,
    simpleMode: true,
    reviewType: { ios: 'AppStoreReview', android: 'InAppBrowser' },
    storeAppURL: { ios: appId, android: `market://details?id=${androidBundleId}` },
  });
}

let isWaiting = false;

/**
 * Shows an alert while the phone has no connection. When the connection is back, reloads the app, unless the shopper
 * would lose something by that.
 */
async function reloadOnceOnline({ network, notification }: NativeShell, afresh: StartAfresh): Promise<void> {
  if (isWaiting) return;
  isWaiting = true;
  while (network?.connectionType === 'none') {
    const [message, title, button] = [
      'No Internet connection',
      'Please enable Internet connection and retry',
      'Retry',
    ].map(text => translate(text));
    if (!notification) break;
    await notification.alert(message, title, button);
  }
  isWaiting = false;
  if (network?.connectionType !== 'none') await afresh.reloadUnlessBusy();
}
