const PATIENCE_MS = 10_000;

/**
 * Runs `work` when no other work with the same name is in progress, in this tab or another one. After waiting for ten
 * seconds, runs it all the same. Browsers without the Web Locks API don't wait.
 */
export async function runExclusively<T>(name: string, work: () => Promise<T>): Promise<T> {
  const { locks } = navigator as Partial<Navigator>;
  if (!locks) return work();
  let release!: () => void;
  const done = new Promise<void>(resolve => (release = resolve));
  // The callback only takes the lock, because it runs outside Angular's zone. The work itself runs below.
  await new Promise<void>(resolve => {
    const signal = AbortSignal.timeout(PATIENCE_MS);
    locks.request(name, { signal }, () => (resolve(), done)).catch(() => resolve());
  });
  return work().finally(release);
}

/** Names of the work in progress, for browsers without the Web Locks API. There, other tabs can't be considered. */
const underway = new Set<string>();

/** Whether work with this name is in progress, in this tab or another one. */
export async function isUnderway(name: string): Promise<boolean> {
  const { locks } = navigator as Partial<Navigator>;
  if (!locks) return underway.has(name);
  const { held = [] } = await locks.query().catch((): LockManagerSnapshot => ({}));
  return held.some(lock => lock.name === name);
}

/**
 * Runs `work`. If work with the same name is already in progress, in this tab or another one, returns "busy" instead.
 */
export async function runUnlessBusy<T>(name: string, work: () => Promise<T>): Promise<T | 'busy'> {
  const { locks } = navigator as Partial<Navigator>;
  let release = (): void => void underway.delete(name);
  let held: Promise<unknown> | undefined;
  if (locks) {
    const done = new Promise<void>(resolve => (release = resolve));
    const isFree = await new Promise<boolean>(resolve => {
      const asked = locks.request(name, { ifAvailable: true }, lock => (resolve(!!lock), lock && done));
      held = asked.catch(() => resolve(true));
    });
    if (!isFree) return 'busy';
  } else if (underway.has(name)) return 'busy';
  else underway.add(name);
  // Releases the lock before the promise settles, so that a caller that awaits it can take the lock at once.
  return work().finally(() => (release(), held));
}
