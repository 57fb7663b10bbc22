import { tryParseJson } from '../../frame/json';
import { onDevice } from '../../frame/kept';
import { cleanQuantity, isProduct } from '../line';
import type { RequestLines } from '../types';
import { Additions } from './additions';
import type { Changes } from './changes';
import { Known, type Unwanted } from './known';
import { additionsBeyond, amountIn, withAmount } from './server-line';
import { type Late, late } from './unanswered';
import { isOld, linesOf } from './waiting';

const KEY = 'unsentCartLines';
/** What is set aside for a shopper who isn't here: their login has expired, or a link has logged in somebody else. */
const ASIDE = 'unsentOfReturning';

/** What is to be sent to a server's cart, or to a new one, as the device keeps it. */
interface Unsent {
  /** Nobody else gets it. A guest's is of whoever logs in next. */
  owner?: number;
  cartId?: number;
  keptAt?: number;
  lines: RequestLines;
  /** How much that cart had of each, as far as this device knew. */
  there: Record<string, number>;
  /** When each was changed. */
  at: Record<string, number>;
  /** Keys of those whose quantity was typed. */
  typed: string[];
  /** By how much, by line key and name. */
  additions: Additions['byKey'];
  /** What requests carried that had no answer. */
  sent: Late[];
  /** What leaves the server's cart besides: everything else, or the lines with these keys. */
  unwanted?: Unwanted;
  unwantedUntil?: number;
  /** All this is meant for the order that the cart edits. */
  isForOrder?: boolean;
}

/** What is stored for who is here. What is another shopper's waits until they are back. */
function storedFor(owner?: number): string | null {
  const text = onDevice.getItem(KEY);
  const { owner: other = owner } = read(text);
  if (!text || other === owner) return text;
  onDevice.setItem(ASIDE, text);
  onDevice.removeItem(KEY);
  return null;
}

/** Stores what the server hasn't confirmed, for the next start of the app. */
export function keepUnsent(changes: Changes, cartId?: number): void {
  const stored = storedFor(changes.owner);
  // Another tab may have lines of its own to keep.
  const others = stored === changes.stored ? null : stored;
  const hasNone = changes.isEmpty && !changes.known.unwanted;
  if (others && hasNone) return void (changes.stored = null);
  adopt(changes, unsentIn(others, cartId));
  const unsent = unsentOf(changes, cartId);
  changes.stored = hasNone ? null : JSON.stringify(unsent);
  if (changes.stored) onDevice.setItem(KEY, changes.stored);
  else onDevice.removeItem(KEY);
}

/** What another tab has stored would be written over: this one sees to it as well. */
function adopt(changes: Changes, { lines, there, at, typed, additions, sent }: Unsent): void {
  const { known, waiting } = changes;
  for (const [key, line] of Object.entries(lines)) {
    const { [key]: here } = changes.lines;
    const own = waiting.wanted(key);
    const more = changes.additions.learn(key, additions[key]);
    if (!more || (own && !isProduct(line))) continue;
    if (!known.has(key) && key in there) known.set(key, there[key]);
    const before = own ? amountIn(own) : known.amountOf(key);
    const quantity = Math.max(cleanQuantity(before + more), 0);
    if (here) here.quantity = quantity;
    const isTyped = typed.includes(key) || waiting.get(key)?.isTyped;
    waiting.put(key, { line: withAmount(line, quantity), at: at[key], isTyped });
    known.doubt();
  }
  known.unanswered.learn(sent, key => changes.has(key));
}

function unsentOf(changes: Changes, cartId?: number): Unsent {
  const { additions, isForOrder, known, waiting } = changes;
  const underway = [...(changes.underway?.changes ?? [])];
  // The request under way may fail.
  const all = [...underway, ...waiting.all];
  const lines = linesOf(all);
  for (const [key, line] of Object.entries(lines)) additions.name(key, known.moreIn(key, line));
  const there = Object.keys(lines).filter(key => known.has(key));
  return {
    owner: changes.owner,
    cartId,
    keptAt: Date.now(),
    lines,
    there: Object.fromEntries(there.map(key => [key, known.amountOf(key)])),
    at: Object.fromEntries(all.map(([key, { at }]) => [key, at])),
    typed: all.flatMap(([key, { isTyped }]) => (isTyped ? key : [])),
    additions: additions.byKey,
    sent: [...known.unanswered.all, late(linesOf(underway))],
    unwanted: known.unwanted,
    unwantedUntil: known.unwantedUntil,
    isForOrder,
  };
}

/** Begins with what an earlier page left to be sent to that cart. */
export function restoreUnsent(changes: Changes, cartId?: number): void {
  changes.stored = storedFor(changes.owner);
  begin(changes, unsentIn(changes.stored, cartId));
}

/** The same with what has waited for who is back by now. Answers the cart that they go on with. */
export function takeBack(changes: Changes, cartId?: number): number | undefined {
  const unsent = read(onDevice.getItem(ASIDE));
  if (!unsent.owner || unsent.owner !== changes.owner) return cartId;
  onDevice.removeItem(ASIDE);
  if (!cartId && changes.isEmpty) {
    begin(changes, unsent);
    return unsent.cartId;
  }
  // They have begun another cart meanwhile. If the two are merged, what this one has of a product wins: it gets only what
  // the other hadn't.
  const news = Object.entries(unsent.lines).filter(([key]) => !unsent.there[key]);
  if (!unsent.isForOrder) changes.add(additionsBeyond({}, Object.fromEntries(news)));
  return cartId;
}

function begin(changes: Changes, unsent: Unsent): void {
  const { lines, there, at, typed } = unsent;
  changes.forget();
  changes.isForOrder = !!unsent.isForOrder;
  changes.additions = new Additions(unsent.additions);
  const known = (changes.known = new Known(unsent.sent));
  if (!isOld(unsent.keptAt)) known.begin(unsent.unwanted, unsent.unwantedUntil);
  for (const [key, line] of Object.entries(lines)) {
    changes.waiting.put(key, { line, at: at[key], isTyped: typed.includes(key) });
    if (key in there) known.set(key, there[key]);
  }
}

/** What was stored, as far as it concerns that cart. */
function unsentIn(text: string | null, cartId?: number): Unsent {
  const stored = read(text);
  const { additions, at, cartId: storedId, isForOrder, lines, sent, there } = stored;
  if (storedId === cartId) return stored;
  // Another cart has been begun meanwhile, or has taken this one's place: what was put in and this one never got joins it.
  const mayBeThere = (key: string) => !!isForOrder || sent.some(({ lines }) => key in lines);
  const isLeft = (key: string) => !storedId || !(mayBeThere(key) || (there[key] && isOld(at[key])));
  const left = Object.entries(lines).filter(([key]) => isLeft(key));
  return { ...read(null), additions, at, lines: additionsBeyond(storedId ? there : {}, Object.fromEntries(left)) };
}

function read(text: string | null): Unsent {
  const nothing = { additions: {}, at: {}, lines: {}, sent: [], there: {}, typed: [] };
  return { ...nothing, ...tryParseJson<Partial<Unsent>>(text, {}) };
}
