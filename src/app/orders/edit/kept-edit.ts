import type { OrderedCart } from '../../cart/ordered-cart';
import { tryParseJson } from '../../frame/json';
import type { NewTimeSlot } from '../types';

const KEY = 'zentaroOrderEdit';
const OLD_KEY = 'zentaroAddEditOrderLines';

/** What the device remembers of the edit of an order, for all tabs and after a reload. */
export interface KeptEdit {
  orderId?: number;
  /** The order's lines are yet to go into the cart: after the reload that another branch needs, or any other. */
  isOnItsWay?: boolean;
  /** The server's cart that the shopper had before, until it is back. */
  ownCartId?: number;
  /** To which the order is to move. */
  slot?: NewTimeSlot | null;
  /** No other device is to blame when the edit is over. */
  isEndedHere?: boolean;
  /** What the cart held when the shopper gave the edit up. That may not be known yet elsewhere: the answer may be lost. */
  givenUp?: OrderedCart['quantities'];
}

/** The shop before this one noted `isOnItsWay` by itself, and may have reloaded into this one. */
export function takeOldEdit(): void {
  if (Number(localStorage.getItem(OLD_KEY))) keepEdit({ isOnItsWay: true });
  localStorage.removeItem(OLD_KEY);
}

export const keptEdit = (): KeptEdit => tryParseJson<KeptEdit>(localStorage.getItem(KEY), {});

/** Something of an edit is yet to be seen to: the order's lines, its end or the cart from before. */
export function isUnfinished(): boolean {
  const { givenUp, isOnItsWay, ownCartId } = keptEdit();
  return !!(givenUp || isOnItsWay || ownCartId);
}

export const replaceEdit = (kept: KeptEdit): void => localStorage.setItem(KEY, JSON.stringify(kept));

export const keepEdit = (change: KeptEdit): void => replaceEdit({ ...keptEdit(), ...change });
