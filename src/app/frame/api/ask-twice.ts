import { wait } from '../wait';
import { isOutage } from './outage';

const PAUSE = 2000;

/** For what comes unseen and is missed only later: an answer that a shaky line has lost is asked for once more. */
export const askTwice = <T>(ask: () => Promise<T>): Promise<T> =>
  ask().catch(async error => {
    if (!isOutage(error)) throw error;
    await wait(PAUSE);
    return ask();
  });
