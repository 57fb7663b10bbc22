import { cleanQuantity } from '../line';
import type { OrderedCart } from '../ordered-cart';
import type { CartLine, RequestLines, ServerLine } from '../types';
import type { Changes } from './changes';
import { additionsBeyond, amountIn, amountOf, deletionOf, serverKey, withAmount } from './server-line';
import { isOld, linesOf } from './waiting';

/**
 * Puts together what waits here and what the server has by now, as `docs/cart-sync.md` says. Answers the lines whose
 * quantity is another with that.
 */
export function join(changes: Changes, server: ServerLine[]): CartLine[] {
  const { known, lines, waiting } = changes;
  const there = new Map(server.map(from => [serverKey(from), from]));
  const amounts = new Map(
    [...there].map(([key, from]) => [key, amountOf(from, lines[key] ?? waiting.get(key)?.line, waiting.has(key))]),
  );
  const open = known.unwanted ? [] : [...waiting.keys()].filter(key => !changes.isSent(key));
  const joined = open.filter(key => joinLine(changes, key, amounts.get(key) ?? 0));
  known.take(amounts);
  for (const key of known.isRead ? [] : unwantedIn(changes, there)) {
    waiting.put(key, { line: deletionOf(there.get(key)!) });
    changes.underway!.hasNext = true;
  }
  return joined.flatMap(key => lines[key] ?? []);
}

/** Answers whether the quantity is another with that. */
function joinLine(changes: Changes, key: string, now: number): boolean {
  const { known, waiting } = changes;
  if (countDone(changes, key) || isOver(changes, key, now)) {
    waiting.delete(key);
    return false;
  }
  const { [key]: line } = changes.lines;
  const change = waiting.get(key)!;
  const own = waiting.wanted(key)!;
  const before = amountIn(own);
  const quantity = change.isTyped && before ? before : known.together(key, own, now);
  if (quantity === before) return false;
  // All is there already. Of a line that is here, a comment may wait.
  const isThere = quantity === now && (!line || !now);
  if (isThere) waiting.delete(key);
  else if (line) line.quantity = quantity;
  else change.line = withAmount(own, quantity);
  return !isThere;
}

/** What another tab has changed meanwhile isn't changed again: it counts as there. Answers whether that is all. */
function countDone({ additions, known, underway, waiting }: Changes, key: string): boolean {
  const done = additions.doneElsewhere(key);
  if (!done) return false;
  known.set(key, known.amountOf(key) + done);
  // It may still be on its way.
  underway!.hasNext = true;
  if (known.moreIn(key, waiting.wanted(key))) return false;
  // That tab brings it there, not a late request.
  known.unanswered.forget(key);
  return true;
}

/** What another device has made of the line since is newer than a change that has waited for so long. */
const isOver = ({ known, waiting }: Changes, key: string, now: number): boolean =>
  isOld(waiting.get(key)!.at) && known.amountOf(key) > 0 && !known.isAsLeft(key, now);

/** The cart was emptied before it was read: these lines that it turns out to hold go as well. */
const unwantedIn = (changes: Changes, there: Map<string, ServerLine>): string[] =>
  [...there].flatMap(([key, from]) =>
    !changes.has(key) && !changes.lines[key] && changes.known.isUnwanted(from) ? key : [],
  );

/**
 * The cart has been ordered, perhaps on another device: how much of each line that is wanted here went with it. The rest
 * was put in here on top of what the cart was last known to hold, whatever others had made of that.
 */
export function orderedOf(changes: Changes, ordered: OrderedCart['quantities']): OrderedCart['quantities'] {
  const { isForOrder, known, lines, waiting } = changes;
  if (isForOrder) return ordered;
  const keys = new Set([...Object.keys(lines), ...waiting.keys()]);
  const quantities = [...keys].map(key => {
    const own = waiting.wanted(key)!;
    const there = ordered[key] ?? 0;
    return [key, cleanQuantity(amountIn(own) + there - known.together(key, own, there))];
  });
  return Object.fromEntries(quantities);
}

/** What an earlier page left to be sent, beyond what went with the order. */
export function leftUnordered(changes: Changes, ordered: OrderedCart['quantities']): RequestLines {
  const { isForOrder, lines, waiting } = changes;
  const left = isForOrder ? [] : waiting.all.filter(([key]) => !lines[key] && !isOver(changes, key, 0));
  return additionsBeyond(ordered, linesOf(left));
}
