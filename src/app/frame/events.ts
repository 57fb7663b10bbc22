import { DestroyRef, Injectable } from '@angular/core';

/** Every application-wide event and its payload. Each subsystem merges its own in with `declare module`. */
export interface AppEvents {
  'initDialog.closed': void;
}

/** The application-wide events. Listeners never answer. */
@Injectable({ providedIn: 'root' })
export class Events {
  private readonly handlers = new Map<keyof AppEvents, Set<(payload: never) => void>>();

  /** A handler that throws is reported and doesn't keep the others from hearing the event. */
  emit<K extends keyof AppEvents>(name: K, ...payload: AppEvents[K] extends void ? [] : [AppEvents[K]]): void {
    for (const handler of [...(this.handlers.get(name) ?? [])]) {
      try {
        handler(payload[0] as never);
      } catch (error) {
        console.error(error);
      }
    }
  }

  /** Listens until the answered function is called or `until` is destroyed. */
  on<K extends keyof AppEvents>(name: K, handler: (payload: AppEvents[K]) => void, until?: DestroyRef): () => void {
    const handlers = this.handlers.get(name) ?? new Set();
    // Its own function, so that one handler may listen twice.
    const own = (payload: never) => handler(payload);
    this.handlers.set(name, handlers.add(own));
    const off = () => void handlers.delete(own);
    until?.onDestroy(off);
    return off;
  }

  /** The next event of that name. */
  next<K extends keyof AppEvents>(name: K): Promise<AppEvents[K]> {
    return new Promise(resolve => {
      const off = this.on(name, payload => {
        off();
        resolve(payload);
      });
    });
  }
}
