/** Counts the wrong one-time codes of one dialog. */
export class WrongCodes {
  private count = 0;

  /** Answers whether this one was the last that is allowed; the count then starts again. */
  add(allowed?: string | number): boolean {
    this.count++;
    if (this.count < (Math.trunc(Number(allowed)) || 3)) return false;
    this.count = 0;
    return true;
  }

  forget(): void {
    this.count = 0;
  }
}
