/** What two devices change within that time goes together: the one may not know of the other. */
export const AT_ONCE = 10_000;
export const HOUR = 3_600_000;
/** A request takes that long at most. */
const ON_ITS_WAY = 5000;

/** Somebody has put so many of a product in, or taken them out. */
export interface Change {
  /** None for what was there from the start. */
  device?: object;
  by: number;
  at: number;
  /** When the back end could be told, which is later without a network or after the app was killed. */
  sentAt: number;
  /** It may come to nothing: it was for an order in edit, which can be given up, or hangs on a question. */
  mayFail?: boolean;
}

interface Range {
  least: number;
  most: number;
}

/** What the household wants: all that was put in and taken out, by whom and when. */
export class Wants {
  private readonly changes = new Map<string, Change[]>();

  constructor(private readonly now: () => number) {}

  get names(): string[] {
    return [...this.changes.keys()];
  }

  /** So many were there from the start. */
  begin(name: string, amount: number): void {
    this.changes.set(name, [{ by: amount, at: 0, sentAt: 0 }]);
  }

  /** On that device so many were put in, or taken out. */
  change(name: string, { mayFail, ...made }: { by: number; device: { isOffline: boolean }; mayFail: boolean }): void {
    const at = this.now();
    const sentAt = made.device.isOffline ? Infinity : at;
    this.changes.set(name, [...(this.changes.get(name) ?? []), { ...made, at, sentAt, mayFail }]);
  }

  /** The app is killed: what was done last may not have left it. */
  kill(device: object): void {
    for (const change of this.on(device)) if (change.at > this.now() - ON_ITS_WAY) change.sentAt = Infinity;
  }

  /** What couldn't be told is told now. */
  tell(device: object): void {
    for (const change of this.on(device)) change.sentAt = Math.min(change.sentAt, this.now());
  }

  /** The device is given away, and what it couldn't tell may have gone with it. */
  lose(device: object): void {
    for (const change of this.on(device)) if (change.sentAt === Infinity) change.mayFail = true;
    this.tell(device);
  }

  /** What was put in last on that device, if it has been since then, may have been refused. */
  refuse(device: object, since: number): void {
    const last = this.on(device)
      .toSorted((one, other) => one.at - other.at)
      .at(-1);
    if (last && last.at > since && last.by > 0) last.mayFail = true;
  }

  private on(device: object): Change[] {
    return [...this.changes.values()].flat().filter(change => change.device === device);
  }

  /**
   * How many there have to be. Who takes out what has been ordered, or is just being, comes too late, as does one more of it
   * that is told an hour later.
   */
  amount(name: string, orderedAt: number): Range {
    const isLate = ({ at, by, sentAt }: Change) =>
      by < 0 ? sentAt > orderedAt - AT_ONCE : sentAt > orderedAt && sentAt - at >= HOUR;
    const changes = this.changes.get(name) ?? [];
    return amountAfter(changes.map(change => (isLate(change) ? { ...change, mayFail: true } : change)));
  }
}

/**
 * How many of a product there have to be after all that was done. That is one number, unless devices changed it at once:
 * then the last of them may have counted from what there was before the others.
 */
export function amountAfter(changes: Change[]): Range {
  const amounts: Range[] = [{ least: 0, most: 0 }];
  const sorted = changes.toSorted((one, other) => one.sentAt - other.sentAt);
  for (const [at, change] of sorted.entries()) {
    const { by, device, sentAt } = change;
    const before = sorted.slice(0, at);
    const unseen = before.findIndex(other => other.device !== device && sentAt - other.sentAt < AT_ONCE);
    const seen = amounts.slice(unseen < 0 ? -1 : unseen);
    // What a device tells later may not have known of what others had just done, and that may count instead.
    const knownUntil = sentAt > change.at ? change.at - AT_ONCE : sentAt;
    const isOvertaken = before.some(other => other.device !== device && other.sentAt > knownUntil);
    const mayFail = change.mayFail || isOvertaken;
    const least = Math.min(...seen.map(each => each.least)) + (mayFail ? Math.min(0, by) : by);
    const most = Math.max(...seen.map(each => each.most)) + (mayFail ? Math.max(0, by) : by);
    amounts.push({ least: Math.max(0, least), most: Math.max(0, most) });
  }
  return amounts.at(-1)!;
}
