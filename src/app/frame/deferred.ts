/**
 * A promise that other code settles by calling `resolve`. If it rejects and nothing awaits it, no error is reported.
 */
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
