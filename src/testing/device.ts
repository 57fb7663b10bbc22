import { EnvironmentInjector, type Provider, createEnvironmentInjector, ɵINJECTOR_SCOPE } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Session } from '../app/account/session';
import { type CartRequest, createCart } from './cart';
import type { ServerCartAnswer } from '../app/cart/types';

interface Zone {
  fork(options: { name: string; properties: object }): Zone;
  get(key: string): unknown;
  run<T>(work: () => T): T;
  wrap<T extends (...args: never[]) => unknown>(work: T, source: string): T;
}
const currentZone = () => (globalThis as unknown as { Zone: { current: Zone } }).Zone.current;

// These functions return the device and the app to which the running code belongs.
const runningDevice = () => currentZone().get('device') as Device | undefined;
const runningApp = () => currentZone().get('app') as { isOpen: boolean } | undefined;

/**
 * Lets several devices run in one test, each with its own `localStorage`, event listeners and timers. They share
 * `sessionStorage`. Turns on fake timers, so the time is the same on all devices. Returns a function that restores the
 * real globals.
 */
export function simulateDevices(): () => void {
  vi.useFakeTimers();
  const { setTimeout: later } = globalThis;
  globalThis.setTimeout = ((work: () => void, ms?: number, ...args: never[]) => {
    const own = runningApp();
    return later(
      currentZone().wrap(() => (!own || own.isOpen) && (work as (...args: never[]) => void)(...args), 'later'),
      ms,
    );
  }) as typeof setTimeout;
  const { localStorage: shared } = globalThis;
  vi.spyOn(globalThis, 'localStorage', 'get').mockImplementation(() => (runningDevice()?.storage as Storage) ?? shared);
  vi.spyOn(document, 'hidden', 'get').mockImplementation(() => !!runningDevice()?.isAway);
  for (const target of [globalThis, document]) {
    vi.spyOn(target, 'addEventListener').mockImplementation((name: string, listener: unknown) => {
      runningDevice()?.listeners.push([name, listener as () => void]);
    });
  }
  return () => {
    globalThis.setTimeout = later;
    vi.useRealTimers();
    vi.restoreAllMocks();
  };
}

/** Creates an injector with its own instances of all services, so that several apps can run in one test. */
export const createOwnInjector = (providers: Provider[]): EnvironmentInjector =>
  createEnvironmentInjector(
    [{ provide: ɵINJECTOR_SCOPE, useValue: 'root' }, ...providers],
    TestBed.inject(EnvironmentInjector),
  );

/** A simulated phone on which a test can open and close the app, with the shopper's cart. */
export class Device {
  readonly storage = createStorage();
  readonly listeners: [string, (event: object) => void][] = [];
  isAway = false;
  isOffline = false;
  /** Id of the shopper who is logged in on this device. */
  uid?: number;
  private page?: { zone: Zone; isOpen: boolean; made: ReturnType<typeof createCart> };

  constructor(private readonly answer: (request: CartRequest, device: Device) => Promise<ServerCartAnswer>) {}

  get isOpen(): boolean {
    return !!this.page;
  }

  get cart() {
    return this.page!.made.cart;
  }

  open(): void {
    const app = { isOpen: true };
    const zone = currentZone().fork({ name: 'app', properties: { device: this, app } });
    this.isAway = false;
    const session = { getUserLoginData: () => this.uid && { uid: this.uid } };
    const answer = async (request: CartRequest) => {
      const answered = this.answer(JSON.parse(JSON.stringify(request)) as CartRequest, this);
      // A closed app never gets the response.
      return answered.finally(() => (app.isOpen ? undefined : new Promise(() => undefined)));
    };
    const made = zone.run(() =>
      createCart({
        answer,
        locals: { userId: this.uid ?? null },
        providers: [{ provide: Session, useValue: session }],
        open: createOwnInjector,
      }),
    );
    this.page = Object.assign(app, { zone, made });
  }

  /** Closes the app. This stops everything that the app is doing. */
  close(): void {
    this.callListeners('pagehide');
    this.page!.isOpen = false;
    this.page = undefined;
    this.listeners.length = 0;
  }

  /** Runs `work` as a part of this device's app, for example to change the cart as the shopper would. */
  runInApp<T>(work: (cart: Device['cart']) => T): T {
    return this.page!.zone.run(() => work(this.cart));
  }

  changeVisibility(isAway = false): void {
    this.isAway = isAway;
    this.callListeners('visibilitychange');
  }

  changeConnection(isOffline = false): void {
    this.isOffline = isOffline;
    if (!isOffline) this.callListeners('online');
  }

  logIn(uid: number): void {
    this.uid = uid;
    this.page!.zone.run(() => this.page!.made.events.emit('login'));
  }

  private callListeners(name: string): void {
    const heard = this.listeners.filter(([each]) => each === name);
    this.page?.zone.run(() => heard.forEach(([, listener]) => listener(new Event(name))));
  }
}

function createStorage(): Pick<Storage, 'getItem' | 'setItem' | 'removeItem'> {
  const kept = new Map<string, string>();
  return {
    getItem: key => kept.get(key) ?? null,
    setItem: (key, value) => void kept.set(key, value),
    removeItem: key => void kept.delete(key),
  };
}
