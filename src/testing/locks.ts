/** The browser's locks, as one page or several tabs have them. They are all free at first. */
export function createLocks() {
  const taken = new Set<string>();
  return {
    /** As when the tabs that hold them are closed. */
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
