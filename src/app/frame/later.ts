import { ErrorHandler, type Injector } from '@angular/core';
import { quietly } from './quietly';
import { useHash } from './routing/address';
import { wait } from './wait';

type Loader = () => Promise<unknown>;

const loaders: Loader[] = [];
/** No browser is busy for longer without being so for good. */
const BUSY_MS = 2000;
/** How long the second and the third try wait. */
const PAUSES_MS = [300, 1500];

/** Settles when the browser has nothing better to do. */
export const idle = (): Promise<unknown> =>
  new Promise(resolve =>
    'requestIdleCallback' in window ? requestIdleCallback(resolve, { timeout: BUSY_MS }) : setTimeout(resolve),
  );

/** Loads code that the shopper waits for: a bad connection gets three tries, a missing one says so at once. */
export async function insist<T>(load: () => Promise<T>): Promise<T> {
  for (const pause of PAUSES_MS) {
    try {
      return await load();
    } catch (error) {
      if (!navigator.onLine) throw error;
      await wait(pause);
    }
  }
  return load();
}

/** The same where callers stay silent at any failure, as after a closed dialog: here the shopper hears of missing code. */
export async function insistAloud<T>(injector: Injector, load: () => Promise<T>): Promise<T> {
  try {
    return await insist(load);
  } catch (error) {
    injector.get(ErrorHandler).handleError(error);
    throw error;
  }
}

/** Names code that must be at hand even without a network: `fetchLater` loads it while the app is idle. */
export const later = (load: Loader): void => void loaders.push(load);

/**
 * Loads what was named, then has the other screens' files put into the browser's cache, without running them. Nothing
 * that shows depends on it: call it outside the zone.
 */
export async function fetchLater(): Promise<void> {
  for (let load = loaders.shift(); load; load = loaders.shift()) {
    await idle();
    await quietly(load());
  }
  // The phone app has its files at hand.
  if ('Worker' in window && !useHash) new Worker('later.js');
}
