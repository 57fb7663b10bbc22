import { wait } from './wait';

const LONGEST_MS = 16_000;

/**
 * Loads code that works in the background. Retries until it succeeds, because no caller does so, and the shopper isn't
 * told that something is missing.
 *
 * The build also puts this around the imports of `@defer` blocks (`scripts/bundle.mjs`). Angular loads the code of such
 * a block only once, often long before it is needed, so a menu whose code failed to load would never open.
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
