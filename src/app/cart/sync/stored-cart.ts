import { tryParseJson } from '../../frame/json';
import { onDevice } from '../../frame/kept';
import type { Additions } from './additions';
import { cleanQuantity, isProduct } from '../line';
import type { Product } from '../../product/product';
import type { CartLine, NewLine, RequestLines, ServerCartLine } from '../types';
import { amountIn } from './server-line';
import type { Late } from './unanswered';

export const CART_ID_KEY = 'serverCartId';

/** The server's cart that this device fills, whichever tab began it. */
export function storedCartId(): number | undefined {
  const id = Number(onDevice.getItem(CART_ID_KEY));
  return id > 0 ? id : undefined;
}

export const storeCartId = (id: number): void => onDevice.setItem(CART_ID_KEY, String(id));

export const forgetCartId = (): void => onDevice.removeItem(CART_ID_KEY);

type OldLine = Product & Pick<CartLine, 'isCase' | 'isPseudo' | 'comments' | 'quantity'>;

/** The lines that an older version of the app kept on the device. They are taken over once. */
export function takeOldLines(): NewLine[] {
  const text = onDevice.getItem('myCart');
  onDevice.removeItem('myCart');
  try {
    const products = JSON.parse(text ?? '[]') as OldLine[];
    return products
      .filter(product => product?.id)
      .map(product => {
        const { isCase, isPseudo, comments, quantity, metaData } = product;
        return { product, isCase, isPseudo, comments, quantity, metaData };
      });
  } catch {
    return [];
  }
}

const UNSENT = 'unsentCartLines';
/** So long amounts and removals wait for the server. What was put in waits for ever. */
const HOLDS_FOR = 60 * 60_000;

export const isOld = (at = Date.now()): boolean => Date.now() - at > HOLDS_FOR;

export type Unwanted = 'all' | string[];

/** What is to be sent to a server's cart, or to a new one. */
export interface Unsent {
  cartId?: number;
  keptAt?: number;
  lines: RequestLines;
  /** How much that cart had of each, as far as this device knew. */
  there?: Record<string, number>;
  /** When each was changed. */
  at?: Record<string, number>;
  /** Keys of those whose quantity was typed. */
  typed?: string[];
  /** By how much, by line key and name. */
  additions?: Additions['byKey'];
  /** What requests carried that had no answer. */
  sent?: Late[];
  /** How the lines of such requests stand since. */
  agreed?: RequestLines;
  /** Keys of those that no request has carried yet: what was put in isn't in a cart that was ordered meanwhile. */
  fresh?: string[];
  /** What leaves the server's cart besides: everything else, or the lines with these keys. */
  unwanted?: Unwanted;
  /** All this is meant for the order that the cart edits. */
  isForOrder?: boolean;
}

/** What this page has kept or taken over. Another tab may have lines of its own to keep. */
let own: string | null = null;

/** A product that is put in, not taken out. */
export const isAddition = (line: RequestLines[string]): line is ServerCartLine => 'quantity' in line && isProduct(line);

/** What an earlier start of the app left to be sent to that cart. */
export function readUnsent(cartId?: number): Unsent {
  return unsentIn((own = onDevice.getItem(UNSENT)), cartId);
}

/** What other tabs have stored since. */
export function unsentOfOthers(cartId?: number): Unsent {
  const stored = onDevice.getItem(UNSENT);
  return unsentIn(stored === own ? null : stored, cartId);
}

function unsentIn(text: string | null, cartId?: number): Unsent {
  const none: Unsent = { lines: {} };
  const kept = tryParseJson(text, none);
  if (!kept?.lines) return none;
  // An older version didn't say how much of it was put in.
  const wasThere = ([key, line]: [string, RequestLines[string]]) =>
    kept.fresh?.includes(key) ? [] : [[key, amountIn(line)]];
  const there = kept.there ?? Object.fromEntries(Object.entries(kept.lines).flatMap(wasThere));
  // It may have been a text.
  if (Number(kept.cartId ?? 0) === (cartId ?? 0)) return { ...kept, there };
  // Another cart has been begun meanwhile, or has taken this one's place: what was put in and this one never got joins it.
  const left = Object.entries(kept.lines).flatMap(([key, line]) => {
    if (!isAddition(line)) return [];
    if (!kept.cartId) return [[key, line]];
    const quantity = cleanQuantity(line.quantity - (there[key] ?? 0));
    const isLeft = kept.fresh?.includes(key) && quantity > 0 && !(there[key] && isOld(kept.at?.[key]));
    return isLeft ? [[key, { ...line, quantity }]] : [];
  });
  return { lines: Object.fromEntries(left), at: kept.at, additions: kept.additions };
}

export function keepUnsent(unsent: Unsent): void {
  const before = onDevice.getItem(UNSENT);
  const isOwn = before === own;
  const hasAny = !!unsent.unwanted || Object.keys(unsent.lines).length > 0;
  const hasDoubts = Object.keys(unsent.agreed ?? {}).length > 0 && (isOwn || !before);
  own = hasAny || hasDoubts ? JSON.stringify(unsent) : null;
  if (own) onDevice.setItem(UNSENT, own);
  else if (isOwn) onDevice.removeItem(UNSENT);
}

/** The next shopper on this device gets nothing of what other tabs have stored. */
export const dropUnsent = (): void => onDevice.removeItem(UNSENT);
