import { roundQuantity } from '../line';
import type { OrderedCart } from '../ordered-cart';
import type { CartLine, RequestLines, ServerLine } from '../types';
import type { Changes } from './changes';
import {
  linesBeyondQuantities,
  requestedQuantity,
  quantityInChosenUnit,
  toDeletionLine,
  serverKey,
  withQuantity,
} from './server-line';
import { isOld, requestLines } from './waiting';

/**
 * Merges the waiting changes with the back end's lines, by the rules in `docs/cart-sync.md`. Returns the cart's lines
 * whose quantity this has changed.
 */
export function mergeWithServer(changes: Changes, server: ServerLine[]): CartLine[] {
  const { known, lines, waiting } = changes;
  const there = new Map(server.map(from => [serverKey(from), from]));
  const amounts = new Map(
    [...there].map(([key, from]) => [
      key,
      quantityInChosenUnit(from, lines[key] ?? waiting.get(key)?.line, waiting.has(key)),
    ]),
  );
  const open = known.unwanted ? [] : [...waiting.keys()].filter(key => !changes.isSent(key));
  const joined = open.filter(key => mergeLine(changes, key, amounts.get(key) ?? 0));
  known.replaceQuantities(amounts);
  for (const key of known.isRead ? [] : unwantedIn(changes, there)) {
    waiting.put(key, { line: toDeletionLine(there.get(key)!) });
    changes.underway!.hasNext = true;
  }
  return joined.flatMap(key => lines[key] ?? []);
}

/** Merges a waiting change with the quantity `now` in the back end. Returns whether there is a new quantity to send. */
function mergeLine(changes: Changes, key: string, now: number): boolean {
  const { known, waiting } = changes;
  if (skipSentElsewhere(changes, key) || isOutdated(changes, key, now)) {
    waiting.delete(key);
    return false;
  }
  const { [key]: line } = changes.lines;
  const change = waiting.get(key)!;
  const own = waiting.wantedLine(key)!;
  const before = requestedQuantity(own);
  const quantity = change.isTyped && before ? before : known.mergeQuantities(key, own, now);
  if (quantity === before) return false;
  // If the back end already has this quantity, the line needn't be sent. But if the cart here shows the line, and its
  // quantity isn't 0, it is sent all the same, because its comment may have changed.
  const isThere = quantity === now && (!line || !now);
  if (isThere) waiting.delete(key);
  else if (line) line.quantity = quantity;
  else change.line = withQuantity(own, quantity);
  return !isThere;
}

/**
 * Checks whether another tab has sent a line's change, or a part of it, or is about to. This tab then treats that part
 * as if the back end already had it. Returns whether it was the whole change.
 */
function skipSentElsewhere({ additions, known, underway, waiting }: Changes, key: string): boolean {
  const done = additions.quantitySentElsewhere(key);
  if (!done) return false;
  known.setQuantity(key, known.quantityOf(key) + done);
  // The other tab's request may still be in progress, so the lines that the back end has just returned may lack the
  // change. Requests the cart again.
  underway!.hasNext = true;
  if (known.differenceTo(key, waiting.wantedLine(key))) return false;
  // The other tab is responsible for this line now. Deletes it from the notes about this tab's unanswered requests, so
  // that a later change in the back end isn't taken for the effect of such a request.
  known.unanswered.removeLine(key);
  return true;
}

/**
 * Whether to drop a change of a line that was already in the back end, because the change is old, and another device
 * has changed the line since.
 */
const isOutdated = ({ known, waiting }: Changes, key: string, now: number): boolean =>
  isOld(waiting.get(key)!.at) && known.quantityOf(key) > 0 && !known.isUnchangedElsewhere(key, now);

/** Returns the keys of lines that only the back end has, and that have to be deleted there. */
const unwantedIn = (changes: Changes, there: Map<string, ServerLine>): string[] =>
  [...there].flatMap(([key, from]) =>
    !changes.has(key) && !changes.lines[key] && changes.known.isUnwanted(from) ? key : [],
  );

/**
 * Call this when the cart has been ordered, perhaps on another device. Returns how much of each line on this device
 * belongs to that order. The rest was added here, and goes into the next cart.
 */
export function orderedQuantities(changes: Changes, ordered: OrderedCart['quantities']): OrderedCart['quantities'] {
  const { isForOrder, known, lines, waiting } = changes;
  if (isForOrder) return ordered;
  const keys = new Set([...Object.keys(lines), ...waiting.keys()]);
  const quantities = [...keys].map(key => {
    const own = waiting.wantedLine(key)!;
    const there = ordered[key] ?? 0;
    return [key, roundQuantity(requestedQuantity(own) + there - known.mergeQuantities(key, own, there))];
  });
  return Object.fromEntries(quantities);
}

/**
 * Call this when the cart has been ordered. Returns the unsent products that the cart doesn't show yet, for example
 * after a reload. Subtracts the quantities that the order already contains. Returns nothing if the changes were for an
 * order being edited.
 */
export function unsentBeyondOrder(changes: Changes, ordered: OrderedCart['quantities']): RequestLines {
  const { isForOrder, lines, waiting } = changes;
  const left = isForOrder ? [] : waiting.all.filter(([key]) => !lines[key] && !isOutdated(changes, key, 0));
  return linesBeyondQuantities(ordered, requestLines(left));
}
