const loaders: (() => Promise<unknown>)[] = [];

/** Settles when the browser has nothing better to do. */
export const idle = (): Promise<unknown> => new Promise(resolve => (window.requestIdleCallback ?? setTimeout)(resolve));

/** Names code that isn't needed yet: `fetchLater` gets it while the app is idle, so that nobody waits for it. */
export const later = (load: () => Promise<unknown>): void => void loaders.push(load);

/** Fetches all that was named, one after another. What can't be fetched now is fetched when it is first used. */
export async function fetchLater(): Promise<void> {
  for (let load = loaders.shift(); load; load = loaders.shift()) {
    await idle();
    await load().catch(() => undefined);
  }
}
