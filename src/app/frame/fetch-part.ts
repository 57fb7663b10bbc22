import { wait } from './wait';

const LONGEST_MS = 16_000;

/**
 * Loads code that the shopper hasn't asked for, such as the one for push messages. Retries until it succeeds, because
 * its callers don't handle failures.
 *
 * The build also puts this around the imports of `@defer` blocks (`scripts/bundle.mjs`). Angular itself tries only once
 * to load the code of such a block. If that failed, the side menu, for example, would never open.
 */
export async function fetchPart<T>(load: () => Promise<T>): Promise<T> {
  for (let pause = 500; ; pause = Math.min(pause * 2, LONGEST_MS)) {
    try {
      return await load();
    } catch {
      await wait(pause);
    }
  }
}

Object.assign(globalThis, { fetchPart });
