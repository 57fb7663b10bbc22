import { wait } from '../wait';
import { isOutage } from './outage';

/** Asks in the background until there is an answer, later and later. A refusal is one, and what isn't wanted any more fails. */
export async function atLast<T>(ask: () => Promise<T>, isWanted = () => true): Promise<T> {
  for (let pause = 5000; isWanted(); pause = Math.min(2 * pause, 120_000)) {
    try {
      return await ask();
    } catch (failure) {
      if (!isOutage(failure)) throw failure;
    }
    await wait(pause);
  }
  throw undefined;
}
