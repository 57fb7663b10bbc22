const TICK = 5000;

/**
 * Returns the result of the work. If it takes longer than `limit` milliseconds, aborts it and rejects. Counts ticks of
 * a timer instead of comparing times, because the time in which a phone sleeps mustn't count.
 */
export function withTimeout<T>(limit: number, work: (signal: AbortSignal) => Promise<T>): Promise<T> {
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
