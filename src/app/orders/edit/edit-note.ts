import type { Place } from '../../areas/shopper-place';
import type { OrderedCart } from '../../cart/ordered-cart';
import { tryParseJson } from '../../frame/json';
import { onDevice } from '../../frame/kept';
import type { NewTimeSlot, Order } from '../types';

const KEY = 'zentaroOrderEdit';
const OLD_KEY = 'zentaroAddEditOrderLines';

/**
 * What the device stores about the edit of an order. All tabs share it, and it survives a reload.
 *
 * An order is edited in a cart of its own. The shopper's own cart stays at the back end meanwhile, and comes back after
 * the edit. Pick & Go, where shoppers choose their products in a branch, also has a separate cart, and uses some of
 * these fields.
 */
export interface EditNote {
  orderId?: number;
  /** Id of the cart in which the order is edited. The same order in another cart is a different edit. */
  cartId?: number;
  /**
   * The value of `Order.cartId` when the edit began. If the order has another `cartId` later, it has been updated
   * meanwhile, for example by another device.
   */
  madeFrom?: number;
  /**
   * Whether the order's lines still have to be added to the cart. Also true while the edit is ending, because they are
   * removed from the cart first. If the app is closed before the edit has ended, the next start adds them again.
   */
  isOnItsWay?: boolean;
  /**
   * What was in the cart before the order's products: the quantities by line key. The shopper keeps these products if
   * they cancel the edit.
   */
  early?: OrderedCart['quantities'];
  /** Id of the shopper's own cart. Only set while the app uses another cart, for the edit or for Pick & Go. */
  ownCartId?: number;
  /** The shopper's own branch, area and delivery mode, until the app has switched back to them. */
  ownPlace?: Place;
  /** Whether the current cart is the one for Pick & Go, and not for an edit. */
  isInStore?: boolean;
  /** The order's new slot. It is set when the shopper begins to update the order. */
  slot?: NewTimeSlot;
  /** A new slot that the shopper has only picked so far. It becomes `slot` when they begin to update the order. */
  triedSlot?: NewTimeSlot;
  /**
   * Whether the edit has ended on this device, or is just ending, for example because the changed order is being sent.
   * If so, the shopper isn't told that another device has ended it.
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

/** Whether the shopper's own cart, branch or area may have to be brought back, now or after the edit. */
export function isReturnFromEditPending(): boolean {
  const { isInStore, isOnItsWay, ownCartId, ownPlace } = editNote();
  return !!(isInStore || isOnItsWay || ownCartId || ownPlace);
}

/** Whether this is the shopper's own cart, and not one for an edit or for Pick & Go. */
export function isOwnCart(cartId?: number): boolean {
  const { ownCartId } = editNote();
  return ownCartId ? ownCartId === cartId : !isReturnFromEditPending();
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
