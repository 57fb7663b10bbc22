/** Whether the work gets done, for whom the reason of a failure doesn't matter. */
export const succeeds = (work: Promise<unknown>): Promise<boolean> =>
  work.then(
    () => true,
    () => false,
  );
