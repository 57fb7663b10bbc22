import { wait } from './wait';

const LONGEST_MS = 16_000;

/**
 * Fetches a part that works in the background until it comes: nobody would ask for it again, or be told that it is missing.
 *
 * So it is with what a template puts off (`@defer`). The framework asks once for each, often long before it is needed, and a
 * menu that failed then would never open. The build puts this around them (`scripts/bundle.mjs`).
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
