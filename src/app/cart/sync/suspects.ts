/**
 * How many requests for a suspect alone have to fail with a status of 500 or more until it counts as the cause. If the
 * back end refuses such a request instead, the first one is enough.
 */
const TRIES_ALONE = 3;

/**
 * Finds the line that makes requests fail, if the back end doesn't name it. All lines of a failed request become
 * suspects. Each suspect is then sent alone, until the back end accepts it, or it turns out to be the cause.
 */
export class Suspects {
  /**
   * The suspects by line key. The value says how many requests for this line alone have failed since it became a
   * suspect.
   */
  private readonly failures = new Map<string, number>();

  has(key: string): boolean {
    return this.failures.has(key);
  }

  /**
   * Returns the changes to send next: all that aren't suspects or, if there are only suspects, one of them. With
   * `isTrial`, never returns a suspect. This shows whether requests also fail without the suspects.
   */
  selectNext<Change>(all: [string, Change][], isTrial: boolean): [string, Change][] {
    const others = all.filter(([key]) => !this.has(key));
    if (others.length || isTrial) return others;
    return [...all].sort(([a], [b]) => this.failures.get(a)! - this.failures.get(b)!).slice(0, 1);
  }

  /** Marks the lines of a failed request as suspects. Returns the line that is known to be the cause, if any. */
  noteFailure(keys: string[], isRefused: boolean): string | undefined {
    // A request without lines has failed as well, so the suspects aren't the cause.
    if (!keys.length) this.failures.clear();
    const [key] = keys;
    const before = keys.length === 1 ? this.failures.get(key) : undefined;
    const count = before === undefined ? 0 : before + 1;
    for (const each of keys) this.failures.set(each, count);
    if (count < TRIES_ALONE && !(count && isRefused)) return undefined;
    this.removeSuspects(key);
    return key;
  }

  /**
   * Call this if these lines can't make a request fail any more, for example because the back end has accepted them.
   */
  removeSuspects(...keys: string[]): void {
    for (const key of keys) this.failures.delete(key);
  }
}
