import { Location } from '@angular/common';
import { Injectable, Injector, inject } from '@angular/core';
import { RawParams, UIRouter } from '@uirouter/angular';
import { queryOf, readStartAddress, withParams } from '../config/start-address';
import { MDesign } from '../dialogs/m-design';
import { inTab } from '../kept';
import { quietly } from '../quietly';
import { homeOf } from './root-params';

/** Where the visitor wants to go, should the page be loaded anew before. */
const UNREACHED_KEY = 'unreachedAddress';

/** The link by which the visitor came: this address, unless the page was loaded anew and it stands for another. */
function linkOf(address: string): string {
  const [{ type } = { type: '' }] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
  // The login's address says itself where it leads.
  const isLink = type === 'navigate' || queryOf(address).has('loginDialogRetState');
  return (!isLink && inTab.getItem(UNREACHED_KEY)) || address;
}

/** A screen, with its parameters. */
export type Opening = [screen: string, params?: RawParams];

/**
 * Where the visitor wants to go, from the address by which they come until they stand there. Whoever has to ask something
 * first asks, and hands back to it.
 */
@Injectable({ providedIn: 'root' })
export class Destination {
  private readonly injector = inject(Injector);
  private readonly location = inject(Location);
  /** What the address brought that opened the app. The bar has forgotten it. */
  readonly start = readStartAddress(linkOf(this.location.path()));
  /** What opens once the shopper has done or read what comes first. */
  private target?: { screen: string; address: string };
  /** The screen that was pressed last, while it is on its way and the address is still that of the one before. */
  private next?: string;

  constructor() {
    const { address, signOn } = this.start;
    const before = this.location.path();
    if (address === before) return;
    this.location.replaceState(address);
    if (!signOn && queryOf(before).has('token')) this.location.go(address);
  }

  /** The screen that the visitor has yet to reach. */
  get wanted(): string | undefined {
    return this.target?.screen;
  }

  /** Where the app goes on if it has to start anew. */
  get address(): string {
    return this.target?.address ?? this.next ?? this.location.path();
  }

  /** That is a step on from the screen that shows. */
  get isStep(): boolean {
    return !this.target && !!this.next;
  }

  /** The home screen, with what the address says beside its screen: a product, a cart, a new password. */
  get home(): string {
    return homeOf(this.location.path());
  }

  /** What the address says for one use: it says so no longer. */
  take(param: string): string | null {
    const value = queryOf(this.target?.address ?? this.location.path()).get(param);
    if (value && this.target) this.target.address = withParams(this.target.address, { [param]: null });
    if (value) void this.forget(param);
    return value;
  }

  /** Whether that screen, or one inside it, shows or is about to. */
  isFor(screen: string): boolean {
    const { current, transition } = this.router.globals;
    return [current.name, transition?.to().name, this.wanted].some(name => `${name}.`.startsWith(`${screen}.`));
  }

  /** The next screen shows. */
  arrival(): Promise<void> {
    const { transitionService } = this.router;
    return new Promise(resolve => transitionService.onSuccess({}, () => resolve(), { invokeLimit: 1 }));
  }

  /** Asks something first, then opens the screen that this answers, unless the visitor has gone elsewhere meanwhile. */
  async after(opening: Opening, ask: (isWanted: () => boolean) => Promise<Opening | void>): Promise<void> {
    const target = this.set(opening);
    const isWanted = () => this.target === target;
    try {
      const next = await ask(isWanted);
      // Notices that come meanwhile are read first.
      if (next) await this.injector.get(MDesign).allClosed();
      if (next && isWanted()) await this.router.stateService.go(...next);
    } finally {
      if (isWanted()) this.giveUp();
    }
  }

  /** The visitor wants to go there. So does the app, should it start anew before. */
  set(opening: Opening) {
    const address = this.addressOf(opening);
    inTab.setItem(UNREACHED_KEY, address);
    return (this.target = { screen: opening[0], address });
  }

  /** A screen is on its way: what was wanted before is given up, unless it is this one. `step` is one with a new address. */
  turnTo(opening: Opening, step?: Promise<unknown>): void {
    const address = this.addressOf(opening);
    if (address !== this.target?.address) this.giveUp();
    this.next = step && address;
    void quietly(step).then(() => {
      if (this.next === address) this.next = undefined;
    });
  }

  /** The visitor goes elsewhere. */
  giveUp(): void {
    this.target = undefined;
    inTab.removeItem(UNREACHED_KEY);
  }

  private async forget(param: string): Promise<void> {
    const { globals, stateService } = this.router;
    if (!globals.current.name) await this.arrival();
    await stateService.go('.', { [param]: null }, { location: 'replace' });
  }

  /** The phone app's addresses come with their "#", which is added again. */
  addressOf([screen, params]: Opening): string {
    return this.router.stateService.href(screen, params)?.replace(/^#/, '') ?? '/';
  }

  /** Looked up late: the configuration reads the address before there is a router. */
  private get router(): UIRouter {
    return this.injector.get(UIRouter);
  }
}
