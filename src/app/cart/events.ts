import type { OrderedCart } from './ordered-cart';
import type { CartLine, InactiveLine, LineError, OtherCart, ServerCartAnswer, TagTypes } from './types';

/** Where in the shop lines were added. */
export interface AddOptions {
  source?: string;
  index?: number;
  componentType?: number;
  componentPosition?: number;
}

/** An addition or a decrease as analytics wants it. */
export interface QuantityRecord {
  productId: number | string;
  quantity: number;
  cartId?: number;
}

declare module '../frame/events' {
  interface AppEvents {
    /** Lines entered the cart. Without `isSecondTime` they were put in here just now; true says that they are no news. */
    'cart.lines.add': { lines: CartLine[]; isSecondTime?: boolean } & AddOptions;
    /** The shopper added lines. */
    'cart.lines.add.click': { lines: CartLine[] };
    'cart.lines.added': QuantityRecord & { unitPrice: number; sourceType: 'internal'; sourceValue?: string };
    'cart.lines.removed': QuantityRecord;
    /** The shopper has taken the line out: it is marked removed, or gone. */
    'cart.lines.remove.click': { line: CartLine };
    /** Lines left the cart for good. */
    'cart.lines.remove': { lines: CartLine[] };
    'cart.lines.quantityChanged': { lines: CartLine[] };
    /** The shopper changed a quantity with the stepper; no direction when it was typed. */
    'cart.lines.quantityChanged.click': {
      lines: CartLine[];
      direction?: 'increase' | 'decrease';
      source?: string;
    };
    'cart.lines.quantityLimit': { line: CartLine };
    'cart.lines.deliveryItemsLimit': { lines: CartLine[] };
    /** Nothing listens to it so far. */
    'cart.lines.commentsChanged': { lines: CartLine[] };
    /** Nothing listens to it so far. */
    'cart.disableLoyalty.change': { value: boolean };
    /** The server's cart has become an order, of so much of each line, without this device knowing. */
    'cart.ordered': OrderedCart & { cartId: number };
    /** The server cart's id. */
    cartCleared: number | undefined;
    /** The order that the cart edits from now on. */
    'cart.editOrderId.change': number | null;
    'cart.totalCalculated': void;
    'cart.crossProductTagTypes.change': { value: TagTypes; oldValue?: TagTypes };
    /** Everything is sent and answered; the keys of the lines that were sent since the last time. */
    'cart.update.complete': Record<string, true>;
    /** The same, once something that the shopper did is among it. What the cart is to be charged waits for that. */
    'cart.checked': void;
    /** Nothing listens to it so far. */
    'cart.update.loyaltyPoints': unknown;
    /** The shopper has another cart; `next` deletes it, after merging it into this one if asked to. */
    'cart.otherCart': {
      otherCart: OtherCart;
      next: (cartToDelete: number, merge?: boolean) => Promise<ServerCartAnswer>;
    };
    /** Lines that the server dropped, as their products are no longer sold. */
    'cart.lines.inactive': { lines: InactiveLine[] };
    /** Lines that the server refused. */
    'cart.lines.error': { errors: LineError[] };
  }
}
