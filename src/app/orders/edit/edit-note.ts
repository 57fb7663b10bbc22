import type { Place } from '../../areas/shopper-place';
import type { OrderedCart } from '../../cart/ordered-cart';
import { tryParseJson } from '../../frame/json';
import { onDevice } from '../../frame/kept';
import type { NewTimeSlot, Order } from '../types';

const KEY = 'zentaroOrderEdit';
const OLD_KEY = 'zentaroAddEditOrderLines';

/** What the device remembers of the edit of an order, for all tabs and after a reload. */
export interface EditNote {
  orderId?: number;
  /** The cart that edits it: in another one it is another edit. */
  cartId?: number;
  /** From which cart it was when its edit began here: who has updated it since has made it from another. */
  madeFrom?: number;
  /**
   * The order's lines have yet to go into the cart, or are being taken out of it for the end: should the app start anew
   * meanwhile, they go in. False once they are in, whatever the shopper does with them then.
   */
  isOnItsWay?: boolean;
  /** What was put into the cart before the order's products, by line key. It stays the shopper's when the edit is given up. */
  early?: OrderedCart['quantities'];
  /** The server's cart that the shopper had before, until it is back. */
  ownCartId?: number;
  /** Where the shopper was before, until they are there again. */
  ownPlace?: Place;
  /** The cart isn't for an order, but for what is packed in the store. */
  isInStore?: boolean;
  /** The time to which the order is to move. */
  slot?: NewTimeSlot;
  /** Another one, at which the shopper is only looking. */
  triedSlot?: NewTimeSlot;
  /** The edit was ended on this device, be it by sending the order: nobody is told that another one did. */
  isEndedHere?: boolean;
}

/** The shop before this one noted `isOnItsWay` by itself, and may have reloaded into this one. */
export function takeOldNote(): void {
  if (Number(onDevice.getItem(OLD_KEY))) changeNote({ isOnItsWay: true });
  onDevice.removeItem(OLD_KEY);
}

export const editNote = (): EditNote => tryParseJson<EditNote>(onDevice.getItem(KEY), {});

/** An order is in edit, as far as this device knows. */
export function isNoted(): boolean {
  const { orderId, isEndedHere } = editNote();
  return !!orderId && !isEndedHere;
}

/** Something of the shopper's own has yet to come back. */
export function isUnfinished(): boolean {
  const { isInStore, isOnItsWay, ownCartId, ownPlace } = editNote();
  return !!(isInStore || isOnItsWay || ownCartId || ownPlace);
}

/** That cart is the shopper's own, and not for what is noted. */
export function isOwnCart(cartId?: number): boolean {
  const { ownCartId } = editNote();
  return ownCartId ? ownCartId === cartId : !isUnfinished();
}

export const replaceNote = (note: EditNote): void => onDevice.setItem(KEY, JSON.stringify(note));

export const changeNote = (change: EditNote): void => replaceNote({ ...editNote(), ...change });

/** That order is in edit in that cart. What was noted of another edit says nothing about this one. */
export function noteEdit({ id, cartId: madeFrom }: Order, cartId?: number): void {
  const { orderId = id, cartId: before = cartId, ownCartId, ownPlace, ...rest } = editNote();
  const isSame = orderId === id && before === cartId;
  replaceNote({ madeFrom, ...(isSame && rest), ownCartId, ownPlace, orderId: id, cartId, isEndedHere: undefined });
}

/** No order is in edit any more, but the shopper's own has yet to come back. */
export function noteEnd(): void {
  const { isInStore, ownCartId, ownPlace } = editNote();
  replaceNote({ isInStore, ownCartId, ownPlace, isEndedHere: true });
}
