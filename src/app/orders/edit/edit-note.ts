import type { Place } from '../../areas/shopper-place';
import type { OrderedCart } from '../../cart/ordered-cart';
import { tryParseJson } from '../../frame/json';
import { onDevice } from '../../frame/kept';
import type { NewTimeSlot, Order } from '../types';

const KEY = 'zentaroOrderEdit';
const OLD_KEY = 'zentaroAddEditOrderLines';

/** What the device stores about the edit of an order, for all tabs and after a reload. */
export interface EditNote {
  orderId?: number;
  /** Id of the cart in which the order is edited. The same order in another cart is a different edit. */
  cartId?: number;
  /**
   * The order's `cartId` when the edit began on this device. If the order has a different one later, another device has
   * updated it meanwhile.
   */
  madeFrom?: number;
  /**
   * Whether the order's lines have yet to be added to the cart, or are being removed because the edit ends. If the app
   * reloads meanwhile, it adds them again. False once they were added, even if the shopper removes them.
   */
  isOnItsWay?: boolean;
  /**
   * Quantities of what was in the cart before the order's products, by line key. The shopper keeps these if the edit is
   * given up.
   */
  early?: OrderedCart['quantities'];
  /** Id of the shopper's own cart at the server, until it is back. */
  ownCartId?: number;
  /** The shopper's own branch, area and delivery mode, until the app has switched back to them. */
  ownPlace?: Place;
  /** Whether the current cart is for what the shopper packs in the store (Pick & Go), and not for an edit. */
  isInStore?: boolean;
  /** The new slot that the shopper has chosen for the order. */
  slot?: NewTimeSlot;
  /** Another slot, at which the shopper is only looking. */
  triedSlot?: NewTimeSlot;
  /**
   * Whether this device has ended the edit, also by sending the order. If so, the shopper isn't told that another
   * device has ended it.
   */
  isEndedHere?: boolean;
}

/**
 * Takes over what an earlier release has stored under another key. The page may have reloaded because of the new
 * release, in the middle of an edit.
 */
export function migrateOldNote(): void {
  if (Number(onDevice.getItem(OLD_KEY))) changeNote({ isOnItsWay: true });
  onDevice.removeItem(OLD_KEY);
}

export const editNote = (): EditNote => tryParseJson<EditNote>(onDevice.getItem(KEY), {});

/** Whether an order is being edited according to the stored note. */
export function isEditNoted(): boolean {
  const { orderId, isEndedHere } = editNote();
  return !!orderId && !isEndedHere;
}

/** Whether the shopper's own cart, branch or area may still have to be brought back. */
export function isReturnPending(): boolean {
  const { isInStore, isOnItsWay, ownCartId, ownPlace } = editNote();
  return !!(isInStore || isOnItsWay || ownCartId || ownPlace);
}

/** Whether this is the shopper's own cart, and not one for an edit or for Pick & Go. */
export function isOwnCart(cartId?: number): boolean {
  const { ownCartId } = editNote();
  return ownCartId ? ownCartId === cartId : !isReturnPending();
}

export const replaceNote = (note: EditNote): void => onDevice.setItem(KEY, JSON.stringify(note));

export const changeNote = (change: EditNote): void => replaceNote({ ...editNote(), ...change });

/** Stores that this order is being edited in this cart. Drops what was stored about another edit. */
export function noteEdit({ id, cartId: madeFrom }: Order, cartId?: number): void {
  const { orderId = id, cartId: before = cartId, ownCartId, ownPlace, ...rest } = editNote();
  const isSame = orderId === id && before === cartId;
  replaceNote({ madeFrom, ...(isSame && rest), ownCartId, ownPlace, orderId: id, cartId, isEndedHere: undefined });
}

/** Stores that the edit has ended. Keeps what is needed to bring back the shopper's own cart, branch and area. */
export function noteEditEnd(): void {
  const { isInStore, ownCartId, ownPlace } = editNote();
  replaceNote({ isInStore, ownCartId, ownPlace, isEndedHere: true });
}
