const TICK = 5000;

/**
 * What comes of the work, unless that takes too long: then it is told to stop, and fails. Time is counted in ticks, as a
 * phone that sleeps has none: it finds the answer when it wakes.
 */
export function within<T>(limit: number, work: (signal: AbortSignal) => Promise<T>): Promise<T> {
  const tooLate = new AbortController();
  const { signal } = tooLate;
  let left = limit / TICK;
  const timer = setInterval(
    () => --left > 0 || tooLate.abort(new DOMException('No answer came in time', 'TimeoutError')),
    TICK,
  );
  const late = new Promise<never>((_, reject) => signal.addEventListener('abort', () => reject(signal.reason)));
  return Promise.race([work(signal), late]).finally(() => clearInterval(timer));
}
