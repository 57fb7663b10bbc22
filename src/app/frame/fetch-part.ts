import { wait } from './wait';

const LONGEST_MS = 16_000;

/**
 * Fetches a part that a template puts off (`@defer`) until it comes. The framework asks once for each, often long before
 * it is needed, and a menu that failed then would never open. The build puts this around them (`scripts/bundle.mjs`).
 */
async function fetchPart<T>(load: () => Promise<T>): Promise<T> {
  for (let pause = 500; ; pause = Math.min(pause * 2, LONGEST_MS)) {
    try {
      return await load();
    } catch {
      await wait(pause);
    }
  }
}

Object.assign(globalThis, { fetchPart });
