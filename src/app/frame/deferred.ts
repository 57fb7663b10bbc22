/** A promise that is settled from outside. What it fails with concerns only who waits for it. */
export interface Deferred<T> {
  promise: Promise<T>;
  resolve: (value: T | Promise<T>) => void;
}

export function deferred<T>(): Deferred<T> {
  let resolve!: Deferred<T>['resolve'];
  const promise = new Promise<T>(settle => (resolve = settle));
  promise.catch(() => undefined);
  return { promise, resolve };
}
