import { idle } from './later';
import { nextPaint } from './painted';
import { wait } from './wait';

const AT_MOST_MS = 1000;

/**
 * Resolves when `shown` has resolved, its changes are painted and the browser is idle, or after a second at the latest.
 * The rest of the page waits for this before it is drawn, so that it doesn't delay what the shopper came for.
 */
export const waitUntilShown = (shown: Promise<unknown>): Promise<unknown> =>
  Promise.race([shown.then(nextPaint).then(idle), wait(AT_MOST_MS)]);
