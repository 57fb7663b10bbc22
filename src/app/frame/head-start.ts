import { idle } from './later';
import { painted } from './painted';
import { wait } from './wait';

/** For what takes longer to come, nothing waits. */
const AT_MOST_MS = 1000;

/** Settles when what the shopper came for is drawn, so that the rest of the page doesn't hold it up. */
export const headStart = (shown: Promise<unknown>): Promise<unknown> =>
  Promise.race([shown.then(painted).then(idle), wait(AT_MOST_MS)]);
