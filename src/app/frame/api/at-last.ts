import { wait } from '../wait';
import { isOutage } from './outage';

/**
 * Sends a request. After an outage, sends it again, at growing intervals, until there is no outage any more. Rejects if
 * the back end refuses the request, or if `isWanted` returns false before an attempt.
 */
export async function retryOutages<T>(ask: () => Promise<T>, isWanted = () => true): Promise<T> {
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
