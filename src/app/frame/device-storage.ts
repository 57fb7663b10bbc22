/** What a full device didn't take. It is known until the page goes. */
const unkept = new Map<string, string>();

/** The device's storage, for what goes on when that is full. The browser's own fails then. */
export const deviceStorage: Pick<Storage, 'getItem' | 'setItem' | 'removeItem'> = {
  getItem: key => unkept.get(key) ?? localStorage.getItem(key),
  setItem(key, text) {
    unkept.delete(key);
    try {
      localStorage.setItem(key, text);
    } catch {
      // What was there before doesn't hold any more.
      localStorage.removeItem(key);
      unkept.set(key, text);
    }
  },
  removeItem(key) {
    unkept.delete(key);
    localStorage.removeItem(key);
  },
};
