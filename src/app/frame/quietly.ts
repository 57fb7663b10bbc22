/** What no code throws on purpose: browsers do, and Angular, whose own errors begin with a number. */
const FAULTS = [TypeError, ReferenceError, RangeError, SyntaxError];
const OF_ANGULAR = /^NG0\d/;

/** Nobody tells the shopper of a fault in the code: the console hears of it. Other failures have been told. */
export function tellFault(failure: unknown): undefined {
  const isFault = FAULTS.some(kind => failure instanceof kind);
  if (isFault || OF_ANGULAR.test((failure as Error | undefined)?.message ?? '')) console.error(failure);
}

/**
 * For work that may fail without consequence here: the shopper has been told, or needn't know. Ends with its answer, or
 * without one.
 *
 *     const settings = await quietly(this.user.getUserSettings());
 */
export const quietly = <T>(work?: Promise<T>): Promise<T | undefined> =>
  (work ?? Promise.resolve(undefined)).catch(tellFault);
