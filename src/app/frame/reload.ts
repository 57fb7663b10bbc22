import { Location } from '@angular/common';
import { Injectable, Injector, inject } from '@angular/core';
import { UIRouterGlobals } from '@uirouter/angular';
import { withParams } from './config/start-address';
import { type DeviceKey, onDevice } from './kept';
import { useHash } from './routing/address';
import { Destination } from './routing/destination';
import { isOfOneShopper } from './routing/page-access';
import { withoutLogin } from './routing/root-params';

/** An external payment whose result hasn't been fetched yet. */
export const PENDING_PAYMENT = 'zentaroExternalCheckoutData';
/** Orders of which nobody knows yet whether they were placed. */
export const PENDING_ORDER = 'unansweredOrder';
/** What the shopper has chosen to read. */
export const CHOSEN_LANGUAGE = 'zentaroLanguageId';
/** In the tab's own storage: an order is placed, and the screen that says so hasn't opened yet. */
export const UNTOLD_ORDER = 'untoldOrder';

/** Starts the app afresh, with or without what the device keeps. */
@Injectable({ providedIn: 'root' })
export class Reload {
  private readonly destination = inject(Destination);
  private readonly injector = inject(Injector);
  private readonly location = inject(Location);

  /** Where the shopper wants to go, or is. */
  reload(): void {
    const { address, isStep } = this.destination;
    // "Back" leads to the screen on which it was pressed.
    if (isStep) this.location.go(address);
    this.startAt(address);
  }

  /** The last shopper has left: the order or list that shows isn't the next one's. */
  handOver(): void {
    const { current } = this.injector.get(UIRouterGlobals);
    if (isOfOneShopper(current, this.location.path())) this.startAt(this.destination.home);
    else this.reload();
  }

  /** At an address of the app that a link leads to, from which "back" leads to this page. */
  follow(address: string): void {
    if (!useHash) return location.assign(address);
    this.location.go(address);
    this.startAt(address);
  }

  /** At another address of the app. */
  startAt(address: string): void {
    this.destination.giveUp();
    if (address !== this.location.path()) this.location.replaceState(address);
    // The shell hands over once more the link that opened the app; it has been followed already.
    if (qv.mobileData.appId) onDevice.setItem('zentaroDeepLinkReload', '1');
    location.reload();
  }

  /** Where the shopper wants to go, or is, without these parameters. */
  startWithout(params: readonly string[]): void {
    this.startAt(withParams(this.destination.address, Object.fromEntries(params.map(name => [name, null]))));
  }

  /** What the device keeps stays, and whoever is logged in on it; who a link has logged in isn't any more. */
  endLinkedLogin(): void {
    this.startAt(withoutLogin(this.destination.address));
  }

  /** Empties local storage, login included, but for what survives every clearing and what is named. */
  clearLocalStorage(others?: readonly DeviceKey[]): void {
    onDevice.clear(others);
  }

  /**
   * Empties it but for where the device shops and what waits for the shopper, who may log in again, and starts at the home
   * screen, unless the result of a payment is showing.
   */
  clearAllStorage(): void {
    this.clearLocalStorage(onDevice.keysOf('place', 'returning'));
    clearRetailerCookie();
    const { transition, current } = this.injector.get(UIRouterGlobals);
    const isPaymentResult = (transition?.to() ?? current).name === 'app.externalCheckoutFinish';
    // Without the login token that a link may have brought, or the next start would end here again.
    const here = withParams(this.location.path(), { token: null });
    this.startAt(isPaymentResult ? here : this.destination.home);
  }
}

/** The cookie may have been set for any part of the path. */
function clearRetailerCookie(): void {
  const parts = location.pathname.split('/').slice(1);
  const paths = parts.map((_, index) => '/' + parts.slice(0, index).join('/'));
  for (const path of ['', ...paths.map(path => `; path=${path}`), `; path=${location.pathname}`]) {
    document.cookie = `retailerId=; expires=Thu, 01-Jan-1970 00:00:01 GMT${path}`;
  }
}
