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
const current = () => (globalThis as unknown as { Zone: { current: Zone } }).Zone.current;

/** Which app runs now, and on which device. */
const running = () => current().get('device') as Device | undefined;
const app = () => current().get('app') as { isOpen: boolean } | undefined;

/**
 * Lets several devices run side by side, each with a storage of its own and with what only its app hears of. Time passes by
 * Vitest's timers, for all of them. Answers what ends that.
 */
export function shareWorld(): () => void {
  vi.useFakeTimers();
  const { setTimeout: later } = globalThis;
  globalThis.setTimeout = ((work: () => void, ms?: number, ...args: never[]) => {
    const own = app();
    return later(
      current().wrap(() => (!own || own.isOpen) && (work as (...args: never[]) => void)(...args), 'later'),
      ms,
    );
  }) as typeof setTimeout;
  const { localStorage: shared } = globalThis;
  vi.spyOn(globalThis, 'localStorage', 'get').mockImplementation(() => (running()?.storage as Storage) ?? shared);
  vi.spyOn(document, 'hidden', 'get').mockImplementation(() => !!running()?.isAway);
  for (const target of [globalThis, document]) {
    vi.spyOn(target, 'addEventListener').mockImplementation((name: string, listener: unknown) => {
      running()?.listeners.push([name, listener as () => void]);
    });
  }
  return () => {
    globalThis.setTimeout = later;
    vi.useRealTimers();
    vi.restoreAllMocks();
  };
}

/** Services of their own, beside those of others that are open. */
export const apart = (providers: Provider[]): EnvironmentInjector =>
  createEnvironmentInjector(
    [{ provide: ɵINJECTOR_SCOPE, useValue: 'root' }, ...providers],
    TestBed.inject(EnvironmentInjector),
  );

/** A phone on which the shop's app is opened and closed, with the shopper's cart. */
export class Device {
  readonly storage = ownStorage();
  readonly listeners: [string, (event: object) => void][] = [];
  isAway = false;
  isOffline = false;
  /** Who is logged in on it. */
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
    const zone = current().fork({ name: 'app', properties: { device: this, app } });
    this.isAway = false;
    const session = { getUserLoginData: () => this.uid && { uid: this.uid } };
    const answer = async (request: CartRequest) => {
      const answered = this.answer(JSON.parse(JSON.stringify(request)) as CartRequest, this);
      // Nothing reaches an app that is closed.
      return answered.finally(() => (app.isOpen ? undefined : new Promise(() => undefined)));
    };
    const made = zone.run(() =>
      createCart({
        answer,
        locals: { userId: this.uid ?? null },
        providers: [{ provide: Session, useValue: session }],
        open: apart,
      }),
    );
    this.page = Object.assign(app, { zone, made });
  }

  /** Whatever the app is doing, nothing of it goes on. */
  close(): void {
    this.tell('pagehide');
    this.page!.isOpen = false;
    this.page = undefined;
    this.listeners.length = 0;
  }

  /** The shopper does something in the app. */
  use<T>(work: (cart: Device['cart']) => T): T {
    return this.page!.zone.run(() => work(this.cart));
  }

  look(isAway = false): void {
    this.isAway = isAway;
    this.tell('visibilitychange');
  }

  connect(isOffline = false): void {
    this.isOffline = isOffline;
    if (!isOffline) this.tell('online');
  }

  logIn(uid: number): void {
    this.uid = uid;
    this.page!.zone.run(() => this.page!.made.events.emit('login'));
  }

  private tell(name: string): void {
    const heard = this.listeners.filter(([each]) => each === name);
    this.page?.zone.run(() => heard.forEach(([, listener]) => listener(new Event(name))));
  }
}

function ownStorage(): Pick<Storage, 'getItem' | 'setItem' | 'removeItem'> {
  const kept = new Map<string, string>();
  return {
    getItem: key => kept.get(key) ?? null,
    setItem: (key, value) => void kept.set(key, value),
    removeItem: key => void kept.delete(key),
  };
}
