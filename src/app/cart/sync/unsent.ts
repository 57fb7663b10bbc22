import { tryParseJson } from '../../frame/json';
import { onDevice } from '../../frame/kept';
import { roundQuantity, isProduct } from '../line';
import type { RequestLines } from '../types';
import { Additions } from './additions';
import type { Changes } from './changes';
import { Known, type Unwanted } from './known';
import { linesBeyondQuantities, requestedQuantity, withQuantity } from './server-line';
import { type Late, toLateRequest } from './unanswered';
import { isOld, requestLines } from './waiting';

const KEY = 'unsentCartLines';
/**
 * Storage key for the changes of a shopper who is no longer logged in: the login expired, or a link logged in somebody
 * else.
 */
const ASIDE = 'unsentOfReturning';

/** Unsent changes for the back end's cart `cartId`, or for a new cart, as they are stored on the device. */
interface Unsent {
  /** The id of the shopper to whom the changes belong. A guest's changes go to the next shopper who logs in. */
  owner?: number;
  cartId?: number;
  keptAt?: number;
  lines: RequestLines;
  /** The back end's last known quantity of each line. */
  there: Record<string, number>;
  /** When each line was changed. */
  at: Record<string, number>;
  /** Keys of the lines whose quantity the shopper typed. */
  typed: string[];
  /** The quantity changes of each line, by line key. Each change has a random id, so that only one tab sends it. */
  additions: Additions['byKey'];
  /** Requests that the back end hasn't confirmed, but may have applied. */
  sent: Late[];
  /** Which lines to delete from the back end's cart once it has been read, unless they are in `lines`. */
  unwanted?: Unwanted;
  unwantedUntil?: number;
  /** Whether the changes are meant for a placed order that is being edited in the cart. */
  isForOrder?: boolean;
}

/** Returns the stored changes. Another shopper's changes are set aside instead, until that shopper's next login. */
function readOwnOrSetAside(owner?: number): string | null {
  const text = onDevice.getItem(KEY);
  const { owner: other = owner } = parseUnsent(text);
  if (!text || other === owner) return text;
  onDevice.setItem(ASIDE, text);
  onDevice.removeItem(KEY);
  return null;
}

/**
 * Stores the changes that the back end hasn't confirmed, for the next start of the app. Also keeps those that another
 * tab has stored.
 */
export function adoptAndStoreUnsent(changes: Changes, cartId?: number): void {
  const stored = readOwnOrSetAside(changes.owner);
  // If the stored changes aren't those that this tab has stored, they come from another tab.
  const others = stored === changes.stored ? null : stored;
  const hasNone = changes.isEmpty && !changes.known.unwanted;
  if (others && hasNone) return void (changes.stored = null);
  adoptFromTab(changes, parseApplicable(others, cartId));
  const unsent = collectUnsent(changes, cartId);
  changes.stored = hasNone ? null : JSON.stringify(unsent);
  if (changes.stored) onDevice.setItem(KEY, changes.stored);
  else onDevice.removeItem(KEY);
}

/** Takes over the changes that another tab has stored, because this tab is about to overwrite them. */
function adoptFromTab(changes: Changes, { lines, there, at, typed, additions, sent }: Unsent): void {
  const { known, waiting } = changes;
  for (const [key, line] of Object.entries(lines)) {
    const { [key]: here } = changes.lines;
    const own = waiting.wantedLine(key);
    const more = changes.additions.adoptFromTab(key, additions[key]);
    if (!more || (own && !isProduct(line))) continue;
    if (!known.has(key) && key in there) known.setQuantity(key, there[key]);
    const before = own ? requestedQuantity(own) : known.quantityOf(key);
    const quantity = Math.max(roundQuantity(before + more), 0);
    if (here) here.quantity = quantity;
    const isTyped = typed.includes(key) || waiting.get(key)?.isTyped;
    waiting.put(key, { line: withQuantity(line, quantity), at: at[key], isTyped });
    known.markOutdated();
  }
  known.unanswered.adoptFromTab(sent, key => changes.has(key));
}

function collectUnsent(changes: Changes, cartId?: number): Unsent {
  const { additions, isForOrder, known, waiting } = changes;
  const underway = [...(changes.underway?.changes ?? [])];
  // Includes the request in progress, because it may fail.
  const all = [...underway, ...waiting.all];
  const lines = requestLines(all);
  for (const [key, line] of Object.entries(lines)) additions.assignId(key, known.differenceTo(key, line));
  const there = Object.keys(lines).filter(key => known.has(key));
  return {
    owner: changes.owner,
    cartId,
    keptAt: Date.now(),
    lines,
    there: Object.fromEntries(there.map(key => [key, known.quantityOf(key)])),
    at: Object.fromEntries(all.map(([key, { at }]) => [key, at])),
    typed: all.flatMap(([key, { isTyped }]) => (isTyped ? key : [])),
    additions: additions.byKey,
    sent: [...known.unanswered.all, toLateRequest(requestLines(underway))],
    unwanted: known.unwanted,
    unwantedUntil: known.unwantedUntil,
    isForOrder,
  };
}

/** Replaces `changes` with the unsent ones that are stored on the device, as far as they apply to this cart. */
export function restoreUnsent(changes: Changes, cartId?: number): void {
  changes.stored = readOwnOrSetAside(changes.owner);
  replaceChanges(changes, parseApplicable(changes.stored, cartId));
}

/** Restores the changes that waited for this shopper's next login. Returns the id of the cart to continue with. */
export function restoreSetAside(changes: Changes, cartId?: number): number | undefined {
  const unsent = parseUnsent(onDevice.getItem(ASIDE));
  if (!unsent.owner || unsent.owner !== changes.owner) return cartId;
  onDevice.removeItem(ASIDE);
  if (!cartId && changes.isEmpty) {
    replaceChanges(changes, unsent);
    return unsent.cartId;
  }
  // The shopper has begun a new cart meanwhile, which gets the unsent products. Leaves out those that the old cart
  // already contains: if the two carts are merged later, the quantity in the new cart would replace that in the old
  // one.
  const news = Object.entries(unsent.lines).filter(([key]) => !unsent.there[key]);
  if (!unsent.isForOrder) changes.addQuantities(linesBeyondQuantities({}, Object.fromEntries(news)));
  return cartId;
}

function replaceChanges(changes: Changes, unsent: Unsent): void {
  const { lines, there, at, typed } = unsent;
  changes.reset();
  changes.isForOrder = !!unsent.isForOrder;
  changes.additions = new Additions(unsent.additions);
  const known = (changes.known = new Known(unsent.sent));
  if (!isOld(unsent.keptAt)) known.requireReading(unsent.unwanted, unsent.unwantedUntil);
  for (const [key, line] of Object.entries(lines)) {
    changes.waiting.put(key, { line, at: at[key], isTyped: typed.includes(key) });
    if (key in there) known.setQuantity(key, there[key]);
  }
}

/** Returns the stored changes that apply to this cart. */
function parseApplicable(text: string | null, cartId?: number): Unsent {
  const stored = parseUnsent(text);
  const { additions, at, cartId: storedId, isForOrder, lines, sent, there } = stored;
  if (storedId === cartId) return stored;
  // The changes were stored for another cart (`storedId`), or before there was one. Takes over only products that were
  // added. Leaves out those that were meant for an order being edited in the other cart, those that the other cart may
  // have received, and old additions to lines that it already had.
  const mayBeThere = (key: string) => !!isForOrder || sent.some(({ lines }) => key in lines);
  const isLeft = (key: string) => !storedId || !(mayBeThere(key) || (there[key] && isOld(at[key])));
  const left = Object.entries(lines).filter(([key]) => isLeft(key));
  return {
    ...parseUnsent(null),
    additions,
    at,
    lines: linesBeyondQuantities(storedId ? there : {}, Object.fromEntries(left)),
  };
}

function parseUnsent(text: string | null): Unsent {
  const nothing = { additions: {}, at: {}, lines: {}, sent: [], there: {}, typed: [] };
  return { ...nothing, ...tryParseJson<Partial<Unsent>>(text, {}) };
}
