/** Resolves with whether the work succeeds, for callers that don't need the reason of a failure. */
export const succeeds = (work: Promise<unknown>): Promise<boolean> =>
  work.then(
    () => true,
    () => false,
  );
