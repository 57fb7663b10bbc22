/** So often may the server fail on a change alone while it takes everything else. */
const TRIES_ALONE = 3;

/**
 * Finds the line that makes the server fail without naming it. When a request fails, all its lines are suspects: each
 * travels alone from then on, until the server takes it or has failed on it too often.
 */
export class Suspects {
  /** How often the server has failed on each alone, by line key. */
  private readonly failures = new Map<string, number>();

  has(key: string): boolean {
    return this.failures.has(key);
  }

  /**
   * Which of the changes go next. Suspects wait until a request without them was answered: a server that fails anyway
   * says nothing about them.
   */
  next<Change>(all: [string, Change][], isTrial: boolean): [string, Change][] {
    const others = all.filter(([key]) => !this.has(key));
    if (others.length || isTrial) return others;
    return [...all].sort(([a], [b]) => this.failures.get(a)! - this.failures.get(b)!).slice(0, 1);
  }

  /** A request with these lines failed. Answers the one that is known to be at fault. */
  failed(keys: string[], isRefused: boolean): string | undefined {
    // The cart itself fails.
    if (!keys.length) this.failures.clear();
    const [key] = keys;
    const before = keys.length === 1 ? this.failures.get(key) : undefined;
    const count = before === undefined ? 0 : before + 1;
    for (const each of keys) this.failures.set(each, count);
    if (count < TRIES_ALONE && !(count && isRefused)) return undefined;
    this.acquit(key);
    return key;
  }

  /** The lines were taken, or have changed so that they start anew. */
  acquit(...keys: string[]): void {
    for (const key of keys) this.failures.delete(key);
  }
}
