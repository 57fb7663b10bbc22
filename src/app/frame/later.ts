type Loader = () => Promise<unknown>;

const likely: Loader[] = [];
const others: Loader[] = [];
/** No browser is busy for longer without being so for good. */
const BUSY_MS = 2000;
/** Who has only just come looks around first. */
const LOOKED_AROUND_MS = 8000;

/** Settles when the browser has nothing better to do. */
export const idle = (): Promise<unknown> =>
  new Promise(resolve =>
    'requestIdleCallback' in window ? requestIdleCallback(resolve, { timeout: BUSY_MS }) : setTimeout(resolve),
  );

/**
 * Names code that isn't needed yet: `fetchLater` gets it while the app is idle, so that nobody waits for it. What
 * hardly anybody opens first comes last.
 */
export const later = (load: Loader, isLikely = true): void => void (isLikely ? likely : others).push(load);

/**
 * Fetches all that was named, one after another. What can't be fetched now is fetched when it is first used. Nothing
 * that shows depends on it: call it outside the zone.
 */
export async function fetchLater(): Promise<void> {
  await fetchEach(likely);
  await new Promise(resolve => setTimeout(resolve, LOOKED_AROUND_MS));
  await fetchEach(others);
}

async function fetchEach(loaders: Loader[]): Promise<void> {
  for (let load = loaders.shift(); load; load = loaders.shift()) {
    await idle();
    await load().catch(() => undefined);
  }
}
