/** What two devices change within that time goes together: the one may not know of the other. */
export const AT_ONCE = 10_000;

export const HOUR = 3_600_000;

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
    // What others have done while a device had no network may count instead.
    const isOvertaken = before.some(other => other.device !== device && other.sentAt > change.at);
    // What was put in still counts an hour later, while other amounts have had their time.
    const isOutdated = at > 0 && sentAt - change.at > HOUR;
    const mayFail = change.mayFail || isOvertaken || isOutdated;
    const least = Math.min(...seen.map(each => each.least)) + (mayFail ? Math.min(0, by) : by);
    const most = Math.max(...seen.map(each => each.most)) + (mayFail ? Math.max(0, by) : by);
    amounts.push({ least: Math.max(0, least), most: Math.max(0, most) });
  }
  return amounts.at(-1)!;
}
