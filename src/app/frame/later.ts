import { ErrorHandler, type Injector } from '@angular/core';
import { quietly } from './quietly';
import { useHash } from './routing/address';
import { wait } from './wait';

type Loader = () => Promise<unknown>;

const loaders: Loader[] = [];
const BUSY_MS = 2000;
/** Pauses before the second and the third attempt. */
const PAUSES_MS = [300, 1500];

/** Resolves when the browser is idle, or after two seconds at the latest. If the browser can't tell, resolves soon. */
export const idle = (): Promise<unknown> =>
  new Promise(resolve =>
    'requestIdleCallback' in window ? requestIdleCallback(resolve, { timeout: BUSY_MS }) : setTimeout(resolve),
  );

/** Loads code, with up to three attempts. Stops retrying if the device is offline. */
export async function loadWithRetries<T>(load: () => Promise<T>): Promise<T> {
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

/**
 * Like `loadWithRetries`, but also tells the shopper if the code can't be loaded. Use it where rejections are ignored,
 * for example because closing a dialog causes one, too.
 */
export async function loadOrAlert<T>(injector: Injector, load: () => Promise<T>): Promise<T> {
  try {
    return await loadWithRetries(load);
  } catch (error) {
    injector.get(ErrorHandler).handleError(error);
    throw error;
  }
}

/**
 * Registers something to load in advance, such as the code of alerts, which has to be there even without a network.
 * `startPreloading` calls `load` while the browser is idle.
 */
export const preloadWhenIdle = (load: Loader): void => void loaders.push(load);

/**
 * Loads what was registered with `preloadWhenIdle`. Then puts the files of the other screens into the browser's cache,
 * without running them. Call this outside Angular's zone, because it changes nothing on the screen.
 */
export async function startPreloading(): Promise<void> {
  for (let load = loaders.shift(); load; load = loaders.shift()) {
    await idle();
    await quietly(load());
  }
  // This worker fills the cache. The phone app doesn't need it, because it contains all files.
  if ('Worker' in window && !useHash) new Worker('later.js');
}
