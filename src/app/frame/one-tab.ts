const PATIENCE_MS = 10_000;

/** Does it while no other tab of the shop does what bears the same name, unless that one takes too long. */
export async function inOneTab<T>(name: string, work: () => Promise<T>): Promise<T> {
  const { locks } = navigator as Partial<Navigator>;
  if (!locks) return work();
  let release!: () => void;
  const done = new Promise<void>(resolve => (release = resolve));
  // The work itself runs here and not in the callback, which the app's zone doesn't know.
  await new Promise<void>(resolve => {
    const signal = AbortSignal.timeout(PATIENCE_MS);
    locks.request(name, { signal }, () => (resolve(), done)).catch(() => resolve());
  });
  return work().finally(release);
}

/** What is being done, where the browser has no locks. */
const underway = new Set<string>();

/** Whether something of that name is being done, here or in another tab. Who only asks is in nobody's way. */
export async function isUnderway(name: string): Promise<boolean> {
  const { locks } = navigator as Partial<Navigator>;
  if (!locks) return underway.has(name);
  const { held = [] } = await locks.query().catch((): LockManagerSnapshot => ({}));
  return held.some(lock => lock.name === name);
}

/** Does it unless something of that name is being done, here or in another tab, however long that takes: `busy` then. */
export async function ifFree<T>(name: string, work: () => Promise<T>): Promise<T | 'busy'> {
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
  // Whoever waits for the end finds it free.
  return work().finally(() => (release(), held));
}
