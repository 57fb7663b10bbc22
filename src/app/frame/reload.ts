import { Location } from '@angular/common';
import { Injectable, Injector, inject } from '@angular/core';
import { UIRouterGlobals } from '@uirouter/angular';
import { withParams } from './config/start-address';
import { type DeviceKey, onDevice } from './kept';
import { useHash } from './routing/address';
import { Destination } from './routing/destination';
import { belongsToOneShopper } from './routing/page-access';
import { withoutLogin } from './routing/root-params';

/** Storage key of a payment in an external wallet whose result the shopper hasn't seen yet. */
export const PENDING_PAYMENT = 'zentaroExternalCheckoutData';
/** Storage key of attempts to order whose result isn't known yet, or whose payments may still have to be cancelled. */
export const PENDING_ORDER = 'unansweredOrder';
/** Storage key of the id of the current language. */
export const CHOSEN_LANGUAGE = 'zentaroLanguageId';
/** Storage key, in `inTab`, of a placed or changed order whose confirmation the shopper hasn't seen yet. */
export const UNTOLD_ORDER = 'untoldOrder';

/** Reloads the page, at the current URL or another one. Can also clear the device's storage. */
@Injectable({ providedIn: 'root' })
export class Reload {
  private readonly destination = inject(Destination);
  private readonly injector = inject(Injector);
  private readonly location = inject(Location);

  /** Reloads the page at the screen that the shopper is about to open, or else at the current screen. */
  reload(): void {
    const { urlAfterReload, needsHistoryEntry } = this.destination;
    // Adds a history entry, so that "back" returns to the current screen.
    if (needsHistoryEntry) this.location.go(urlAfterReload);
    this.reloadAt(urlAfterReload);
  }

  /**
   * Reloads the page because its shopper is no longer logged in. If the current screen shows an order or a list of that
   * shopper, opens the home screen instead.
   */
  reloadHereOrHome(): void {
    const { current } = this.injector.get(UIRouterGlobals);
    if (belongsToOneShopper(current, this.location.path())) this.reloadAt(this.destination.homeUrl);
    else this.reload();
  }

  /** Reloads the page at another URL of the app. "Back" then returns to the current screen. */
  reloadAtLink(address: string): void {
    ignoreLastDeepLink();
    if (!useHash) return location.assign(address);
    this.location.go(address);
    this.reloadAt(address);
  }

  /** Reloads the page at another URL of the app, which replaces the current URL in the history. */
  reloadAt(address: string): void {
    this.destination.forgetWantedScreen();
    if (address !== this.location.path()) this.location.replaceState(address);
    ignoreLastDeepLink();
    location.reload();
  }

  /** Like `reload`, but removes these parameters from the URL. */
  reloadWithout(params: readonly string[]): void {
    this.reloadAt(withParams(this.destination.urlAfterReload, Object.fromEntries(params.map(name => [name, null]))));
  }

  /**
   * Ends a login that came with a link, by reloading the page without it. The login that is stored on the device stays.
   */
  endLinkedLogin(): void {
    this.reloadAt(withoutLogin(this.destination.urlAfterReload));
  }

  /**
   * Clears `localStorage`, including the login. Only the keys in `others` stay, and those that `kept.ts` never clears,
   * such as a payment in progress.
   */
  clearLocalStorage(others?: readonly DeviceKey[]): void {
    onDevice.clearPersonalExcept(others);
  }

  /**
   * Clears `localStorage` after the login has expired, except for the branch, the area and what is kept for the same
   * shopper's next login. Then reloads the page at the home screen, or at the current one if that is the result of a
   * payment or tracks a delivery.
   */
  clearAllStorage(): void {
    this.clearLocalStorage(onDevice.keysOf('place', 'returning'));
    clearRetailerCookie();
    const { transition, current } = this.injector.get(UIRouterGlobals);
    const screen = (transition?.to() ?? current).name ?? '';
    const isKept = ['app.externalCheckoutFinish', 'app.shipment-tracking'].includes(screen);
    // Removes the token of a login link from the URL. Otherwise, the next start would use the expired login again.
    const here = withParams(this.location.path(), { token: null });
    this.reloadAt(isKept ? here : this.destination.homeUrl);
  }
}

/** After a reload, the phone app's shell again sends the link that opened the app. Makes the app ignore it. */
function ignoreLastDeepLink(): void {
  if (qv.mobileData.appId) onDevice.setItem('zentaroDeepLinkReload', '1');
}

/** Deletes the cookie for every part of the path, because it may have been set for any of them. */
function clearRetailerCookie(): void {
  const parts = location.pathname.split('/').slice(1);
  const paths = parts.map((_, index) => '/' + parts.slice(0, index).join('/'));
  for (const path of ['', ...paths.map(path => `; path=${path}`), `; path=${location.pathname}`]) {
    document.cookie = `retailerId=; expires=Thu, 01-Jan-1970 00:00:01 GMT${path}`;
  }
}
