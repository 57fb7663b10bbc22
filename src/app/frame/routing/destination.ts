import { Location } from '@angular/common';
import { Injectable, Injector, inject } from '@angular/core';
import { RawParams, UIRouter } from '@uirouter/angular';
import { queryOf, readStartAddress, withParams } from '../config/start-address';
import { MDesign } from '../dialogs/m-design';
import { inTab } from '../kept';
import { quietly } from '../quietly';
import { homeUrlOf } from './root-params';

/** Storage key of the URL that the shopper wants to open, in case the page reloads before it is open. */
const UNREACHED_KEY = 'unreachedAddress';

/** Returns the URL that the shopper wants to open: that of the page or, after a reload, a stored one. */
function unreachedUrlOr(address: string): string {
  const [{ type } = { type: '' }] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
  // A URL with the login dialog already contains the screen to open after the login, so no stored URL is needed.
  const isLink = type === 'navigate' || queryOf(address).has('loginDialogRetState');
  return (!isLink && inTab.getItem(UNREACHED_KEY)) || address;
}

export type Opening = [screen: string, params?: RawParams];

/**
 * Remembers the screen that the shopper wants to open until it is open, even if dialogs or a reload come first. Code
 * that has to ask the shopper something before the screen opens calls `openAfter`.
 */
@Injectable({ providedIn: 'root' })
export class Destination {
  private readonly injector = inject(Injector);
  private readonly location = inject(Location);
  /** The URL with which the app was opened. The address bar may no longer show all of it. */
  readonly opened = unreachedUrlOr(this.location.path());
  /** What the URL contained when the app started, such as a login. */
  readonly start = readStartAddress(this.opened);
  /** The screen that the shopper wants to open. Dialogs may have to be answered first. */
  private target?: { screen: string; address: string };
  /** The URL of the screen that is loading after a tap. Until it opens, the page has the URL of the previous screen. */
  private next?: string;

  constructor() {
    const { address, signOn } = this.start;
    const before = this.location.path();
    if (address === before) return;
    this.location.replaceState(address);
    if (!signOn && queryOf(before).has('token')) this.location.go(address);
  }

  /** The name of the screen that the shopper wants to open, as long as a dialog, a request or a reload comes first. */
  get wantedScreen(): string | undefined {
    return this.target?.screen;
  }

  get urlAfterReload(): string {
    return this.target?.address ?? this.next ?? this.location.path();
  }

  /** Whether `urlAfterReload` is the URL of a screen that is loading after a tap, and not yet in the history. */
  get needsHistoryEntry(): boolean {
    return !this.target && !!this.next;
  }

  /**
   * The URL of the home screen. It keeps the parameters that every screen may have, such as those of an open dialog.
   * Only those of a login are left out.
   */
  get homeUrl(): string {
    return homeUrlOf(this.location.path());
  }

  /** Returns the value of a URL parameter that is for one use only. Removes the parameter from the URL. */
  readAndRemoveParam(param: string): string | null {
    const value = queryOf(this.target?.address ?? this.location.path()).get(param);
    if (value && this.target) this.target.address = withParams(this.target.address, { [param]: null });
    if (value) void this.removeFromUrl(param);
    return value;
  }

  /** Whether this screen, or a screen inside it, is open, is opening or is to open after a dialog. */
  isAtOrGoingTo(screen: string): boolean {
    const { current, transition } = this.router.globals;
    return [current.name, transition?.to().name, this.wantedScreen].some(name => `${name}.`.startsWith(`${screen}.`));
  }

  /** Resolves when the next screen has opened, or the parameters of the current screen have changed. */
  nextArrival(): Promise<void> {
    const { transitionService } = this.router;
    return new Promise(resolve => transitionService.onSuccess({}, () => resolve(), { invokeLimit: 1 }));
  }

  /**
   * Calls `ask`, which may show dialogs, and then opens the screen that `ask` returns. Opens nothing if the shopper has
   * gone elsewhere meanwhile.
   */
  async openAfter(opening: Opening, ask: (isWanted: () => boolean) => Promise<Opening | void>): Promise<void> {
    const target = this.setWantedScreen(opening);
    const isWanted = () => this.target === target;
    try {
      const next = await ask(isWanted);
      // Waits until the shopper has read and closed other dialogs that have opened meanwhile.
      if (next) await this.injector.get(MDesign).waitUntilNoneBlocks();
      if (next && isWanted()) await this.router.stateService.go(...next);
    } finally {
      if (isWanted()) this.forgetWantedScreen();
    }
  }

  /** Remembers which screen the shopper wants to open, so that it opens even if the page reloads first. */
  setWantedScreen(opening: Opening) {
    const address = this.urlOf(opening);
    inTab.setItem(UNREACHED_KEY, address);
    return (this.target = { screen: opening[0], address });
  }

  /**
   * Notes that a screen is loading, and forgets any other screen that the shopper wanted to open. `step` is the
   * transition, if it adds an entry to the history.
   */
  noteScreenBeingOpened(opening: Opening, step?: Promise<unknown>): void {
    const address = this.urlOf(opening);
    if (address !== this.target?.address) this.forgetWantedScreen();
    this.next = step && address;
    void quietly(step).then(() => {
      if (this.next === address) this.next = undefined;
    });
  }

  forgetWantedScreen(): void {
    this.target = undefined;
    inTab.removeItem(UNREACHED_KEY);
  }

  private async removeFromUrl(param: string): Promise<void> {
    const { globals, stateService } = this.router;
    if (!globals.current.name) await this.nextArrival();
    await stateService.go('.', { [param]: null }, { location: 'replace' });
  }

  /** Returns the URL of a screen. In the phone app, this removes the "#", because `Location` adds it again. */
  urlOf([screen, params]: Opening): string {
    return this.router.stateService.href(screen, params)?.replace(/^#/, '') ?? '/';
  }

  private get router(): UIRouter {
    return this.injector.get(UIRouter);
  }
}
