/** Creates a mock of `navigator.locks`. Several tabs of a test can share it. */
export function mockLocks() {
  const taken = new Set<string>();
  return {
    /** Releases all locks, as browsers do when the tabs that hold them are closed. */
    freeAll: () => taken.clear(),
    query: async () => ({ held: [...taken].map(name => ({ name })) }),
    request: async (name: string, _: object, work: (lock: object | null) => unknown) => {
      if (taken.has(name)) return work(null);
      taken.add(name);
      await work({});
      return taken.delete(name);
    },
  };
}
