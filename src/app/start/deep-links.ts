import { Location } from '@angular/common';
import { Injector, NgZone, inject, runInInjectionContext } from '@angular/core';
import { Session } from '../account/session';
import { Config } from '../frame/config/config';
import { readStartAddress } from '../frame/config/start-address';
import { MDesign } from '../frame/dialogs/m-design';
import { onDevice } from '../frame/kept';
import { quietly } from '../frame/quietly';
import { Links } from '../frame/routing/links';
import { namesAnotherShop } from '../frame/routing/named-shop';
import { NativeShellService } from '../frame/shell/native-shell-service';
import { storeInvitation, showRetailerPromotion } from './invitation';

declare global {
  /**
   * Called by the phone app's shell with each link of the app's own scheme that the shopper taps anywhere on the phone.
   */
  var handleOpenURL: ((url: string) => void) | undefined;
}

/** `Reload` sets this before it reloads the phone app. */
const RELOADED_KEY = 'zentaroDeepLinkReload';

/** Opens links such as "commyshop://cart" in the phone app, if its id is "com.my.shop". */
export function openDeepLinks(): void {
  const [config, injector, zone] = [inject(Config), inject(Injector), inject(NgZone)];
  if (!config.appId) return;
  const prefix = `${config.appId.replaceAll('.', '').toLowerCase()}://`;
  // After a reload, the shell again sends the link that opened the app. Ignore it then.
  let isReloaded = onDevice.getItem(RELOADED_KEY) !== null;

  const openLink = async (path: string) => {
    // If a dialog is open, waits until all dialogs at the start of the app are done, so that the screen behind them
    // doesn't change.
    const design = injector.get(MDesign);
    if (design.activeDialog) await design.waitForInitDialog();
    const links = injector.get(Links);
    const { address, invitation, signOn } = readStartAddress(path);
    const loggedIn = signOn && injector.get(Session).logInFromLink(signOn);
    // If the link names another retailer, branch or language, the app reloads, which would cancel the login.
    if (namesAnotherShop(address, injector.get(Location).path())) await quietly(loggedIn);
    storeInvitation(invitation);
    if (!links.go(address)) links.go('/');
    if (invitation) void runInInjectionContext(injector, showRetailerPromotion);
  };
  globalThis.handleOpenURL = url => {
    if (isReloaded || !url.toLowerCase().startsWith(prefix)) return;
    const path = '/' + url.slice(prefix.length).replace(/^\/+/, '');
    zone.run(() => setTimeout(() => void openLink(path)));
  };
  void inject(NativeShellService).ready.then(() =>
    setTimeout(() => {
      onDevice.removeItem(RELOADED_KEY);
      isReloaded = false;
    }, 100),
  );
}
