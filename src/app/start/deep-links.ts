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
import { keepInvitation, showInvitation } from './invitation';

declare global {
  /** The phone app's shell hands over each link of the app's own scheme that was tapped anywhere on the phone. */
  var handleOpenURL: ((url: string) => void) | undefined;
}

/** Set by `Reload`. */
const RELOADED_KEY = 'zentaroDeepLinkReload';

/** Follows links such as "myshop://cart" into the phone app. */
export function followDeepLinks(): void {
  const [config, injector, zone] = [inject(Config), inject(Injector), inject(NgZone)];
  if (!config.appId) return;
  const prefix = `${config.appId.replaceAll('.', '').toLowerCase()}://`;
  // After a reload the shell hands over once more the link that opened the app.
  let isReloaded = onDevice.getItem(RELOADED_KEY) !== null;

  const follow = async (path: string) => {
    // The opening dialogs keep their screen.
    const design = injector.get(MDesign);
    if (design.activeDialog) await design.waitForInitDialog();
    const links = injector.get(Links);
    const { address, invitation, signOn } = readStartAddress(path);
    const loggedIn = signOn && injector.get(Session).signOn(signOn);
    // For another branch the app starts anew, which would break that off.
    if (namesAnotherShop(address, injector.get(Location).path())) await quietly(loggedIn);
    keepInvitation(invitation);
    if (!links.go(address)) links.go('/');
    if (invitation) void runInInjectionContext(injector, showInvitation);
  };
  globalThis.handleOpenURL = url => {
    if (isReloaded || !url.toLowerCase().startsWith(prefix)) return;
    const path = '/' + url.slice(prefix.length).replace(/^\/+/, '');
    zone.run(() => setTimeout(() => void follow(path)));
  };
  void inject(NativeShellService).ready.then(() =>
    setTimeout(() => {
      onDevice.removeItem(RELOADED_KEY);
      isReloaded = false;
    }, 100),
  );
}
