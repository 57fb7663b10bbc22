/** If two devices make changes within this time, in milliseconds, they may not know of each other's change. */
export const AT_ONCE = 10_000;
export const HOUR = 3_600_000;
/** The longest time that a request takes, in milliseconds. */
const ON_ITS_WAY = 5000;

/** A change of a product's quantity by the shopper. */
export interface Change {
  /** Undefined for products that were there from the start. */
  device?: object;
  by: number;
  at: number;
  /** When the device could send the change. That is later than `at` if it had no network or the app was killed. */
  sentAt: number;
  /** Whether the change may have no effect, for example because the edit of an order can be cancelled. */
  mayFail?: boolean;
}

interface Range {
  least: number;
  most: number;
}

/** Records all changes of quantities, and calculates from them how many of each product there should be. */
export class Wants {
  private readonly changes = new Map<string, Change[]>();

  constructor(private readonly now: () => number) {}

  get names(): string[] {
    return [...this.changes.keys()];
  }

  /** Records how many of a product there are at the start. */
  setInitialAmount(name: string, amount: number): void {
    this.changes.set(name, [{ by: amount, at: 0, sentAt: 0 }]);
  }

  /** Records that a device has changed the quantity of a product by `by`. */
  recordChange(
    name: string,
    { mayFail, ...made }: { by: number; device: { isOffline: boolean }; mayFail: boolean },
  ): void {
    const at = this.now();
    const sentAt = made.device.isOffline ? Infinity : at;
    this.changes.set(name, [...(this.changes.get(name) ?? []), { ...made, at, sentAt, mayFail }]);
  }

  /** Records that the app on a device was killed or interrupted, so that its latest changes may not have been sent. */
  recordInterruption(device: object): void {
    for (const change of this.changesOn(device)) if (change.at > this.now() - ON_ITS_WAY) change.sentAt = Infinity;
  }

  /** Records that a device can send its unsent changes now. */
  recordSending(device: object): void {
    for (const change of this.changesOn(device)) change.sentAt = Math.min(change.sentAt, this.now());
  }

  /** Records that a device was replaced by another. Changes that it hadn't sent may be lost. */
  recordReplacement(device: object): void {
    for (const change of this.changesOn(device)) if (change.sentAt === Infinity) change.mayFail = true;
    this.recordSending(device);
  }

  /** Records that the shop may have refused the last change on a device, if that has added a product after `since`. */
  recordPossibleRefusal(device: object, since: number): void {
    const last = this.changesOn(device)
      .toSorted((one, other) => one.at - other.at)
      .at(-1);
    if (last && last.at > since && last.by > 0) last.mayFail = true;
  }

  private changesOn(device: object): Change[] {
    return [...this.changes.values()].flat().filter(change => change.device === device);
  }

  /**
   * Returns how many of a product there should be in carts and orders. Once the product is ordered, two kinds of
   * changes may have no effect: a removal that is sent after the order or just before it, and an addition that is sent
   * after the order and at least an hour late.
   */
  expectedAmount(name: string, orderedAt: number): Range {
    const isLate = ({ at, by, sentAt }: Change) =>
      by < 0 ? sentAt > orderedAt - AT_ONCE : sentAt > orderedAt && sentAt - at >= HOUR;
    const changes = this.changes.get(name) ?? [];
    return amountAfter(changes.map(change => (isLate(change) ? { ...change, mayFail: true } : change)));
  }
}

/**
 * Returns how many of a product there should be after the given changes. The result is a range if a change may fail, or
 * if several devices changed the quantity at once: the last of them may not have known of the other changes.
 */
export function amountAfter(changes: Change[]): Range {
  const amounts: Range[] = [{ least: 0, most: 0 }];
  const sorted = changes.toSorted((one, other) => one.sentAt - other.sentAt);
  for (const [at, change] of sorted.entries()) {
    const { by, device, sentAt } = change;
    const before = sorted.slice(0, at);
    const unseen = before.findIndex(other => other.device !== device && sentAt - other.sentAt < AT_ONCE);
    const seen = amounts.slice(unseen < 0 ? -1 : unseen);
    // A device that sends a change late didn't know what other devices had done in the meantime, so the change may have
    // no effect.
    const knownUntil = sentAt > change.at ? change.at - AT_ONCE : sentAt;
    const isOvertaken = before.some(other => other.device !== device && other.sentAt > knownUntil);
    const mayFail = change.mayFail || isOvertaken;
    const least = Math.min(...seen.map(each => each.least)) + (mayFail ? Math.min(0, by) : by);
    const most = Math.max(...seen.map(each => each.most)) + (mayFail ? Math.max(0, by) : by);
    amounts.push({ least: Math.max(0, least), most: Math.max(0, most) });
  }
  return amounts.at(-1)!;
}
