import { DestroyRef, Injectable } from '@angular/core';

/** All application-wide events and the types of their payloads. Other folders add their own with `declare module`. */
export interface AppEvents {
  'initDialog.closed': void;
}

/** Emits application-wide events to all listeners. A listener can't return anything to the code that emits. */
@Injectable({ providedIn: 'root' })
export class Events {
  private readonly handlers = new Map<keyof AppEvents, Set<(payload: never) => void>>();

  /**
   * Calls all handlers of an event. If a handler throws, the error is logged and the other handlers are still called.
   */
  emit<K extends keyof AppEvents>(name: K, ...payload: AppEvents[K] extends void ? [] : [AppEvents[K]]): void {
    for (const handler of [...(this.handlers.get(name) ?? [])]) {
      try {
        handler(payload[0] as never);
      } catch (error) {
        console.error(error);
      }
    }
  }

  /** Registers a handler. It is removed when the returned function is called, or when `until` is destroyed. */
  on<K extends keyof AppEvents>(name: K, handler: (payload: AppEvents[K]) => void, until?: DestroyRef): () => void {
    const handlers = this.handlers.get(name) ?? new Set();
    // Wraps the handler, so that the same function can be registered twice.
    const own = (payload: never) => handler(payload);
    this.handlers.set(name, handlers.add(own));
    const off = () => void handlers.delete(own);
    until?.onDestroy(off);
    return off;
  }

  /** Resolves with the payload of the next event with this name. */
  next<K extends keyof AppEvents>(name: K): Promise<AppEvents[K]> {
    return new Promise(resolve => {
      const off = this.on(name, payload => {
        off();
        resolve(payload);
      });
    });
  }
}
