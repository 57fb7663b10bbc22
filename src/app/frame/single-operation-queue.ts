/**
 * Runs one operation at a time. While one is running, only one more can wait. Further calls don't run their operation,
 * but return the result of the waiting one.
 */
export class SingleOperationQueue<T = unknown> {
  private running?: Promise<unknown>;
  private waiting?: Promise<T>;

  do(operation: () => T | Promise<T>): Promise<T> {
    if (this.waiting) return this.waiting;
    if (this.running) {
      return (this.waiting = this.running.then(() => {
        this.waiting = undefined;
        return this.do(operation);
      }));
    }
    const result = new Promise<T>(resolve => resolve(operation()));
    const end = () => (this.running = undefined);
    this.running = result.then(end, end);
    return result;
  }
}
