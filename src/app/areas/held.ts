/** A value that may not be set yet. `get()` waits until it is set. */
export class Held<T> {
  value?: T;
  private readonly waiting: ((value: T) => void)[] = [];

  get(): Promise<T> {
    return this.value === undefined ? new Promise(resolve => this.waiting.push(resolve)) : Promise.resolve(this.value);
  }

  set(value: T): void {
    this.value = value;
    for (const resolve of this.waiting.splice(0)) resolve(value);
  }
}
