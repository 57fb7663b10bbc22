/**
 * Errors that usually mean a fault in the code: these types, and Angular's errors, whose messages begin with "NG0".
 */
const FAULTS = [TypeError, ReferenceError, RangeError, SyntaxError];
const OF_ANGULAR = /^NG0\d/;

/** Logs a failure if it looks like a fault in the code. Ignores other failures, such as those of requests. */
export function logIfFault(failure: unknown): undefined {
  const isFault = FAULTS.some(kind => failure instanceof kind);
  if (isFault || OF_ANGULAR.test((failure as Error | undefined)?.message ?? '')) console.error(failure);
}

/**
 * Resolves with the result of the work, or with undefined if it fails. For work whose failure doesn't matter to the
 * caller, because the shopper has been told, or needn't know.
 *
 *     const settings = await quietly(this.user.getUserSettings());
 */
export const quietly = <T>(work?: Promise<T>): Promise<T | undefined> =>
  (work ?? Promise.resolve(undefined)).catch(logIfFault);
