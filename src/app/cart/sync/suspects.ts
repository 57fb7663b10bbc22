/**
 * After this many failures of requests that contain only one suspect, that line counts as the cause. If the server
 * refuses such a request, one failure is enough.
 */
const TRIES_ALONE = 3;

/**
 * Finds the line that makes the server fail if the response doesn't name it. When a request fails, all its lines become
 * suspects. Each is sent alone until the server accepts it, or has failed on it too often.
 */
export class Suspects {
  /** How often the server has failed on each suspect that was sent alone, by line key. */
  private readonly failures = new Map<string, number>();

  has(key: string): boolean {
    return this.failures.has(key);
  }

  /**
   * Returns the changes to send next. If `isTrial`, because the last request has failed, leaves out all suspects: a
   * server that always fails proves nothing about them.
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

  /** Removes these lines from the suspects, for example because the server has accepted them. */
  removeSuspects(...keys: string[]): void {
    for (const key of keys) this.failures.delete(key);
  }
}
