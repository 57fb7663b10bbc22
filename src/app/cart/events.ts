import type { OrderedCart } from './ordered-cart';
import type { CartLine, InactiveLine, LineError, OtherCart, ServerCartAnswer, TagTypes } from './types';

/** Where in the app lines were added, for analytics. */
export interface AddOptions {
  source?: string;
  index?: number;
  componentType?: number;
  componentPosition?: number;
}

/** An increase or decrease of a quantity, in the format for analytics. */
export interface QuantityRecord {
  productId: number | string;
  quantity: number;
  cartId?: number;
}

declare module '../frame/events' {
  interface AppEvents {
    /**
     * Lines were added to the cart. `isNew` is true if they were just added on this device, or are moved from an ordered
     * cart to the next one. All other lines come from the back end's cart, or are put back by the app, such as those of
     * an order being edited. `isSecondTime` is true for lines that are put back, and for those that come with the
     * response to an earlier addition.
     */
    'cart.lines.add': { lines: CartLine[]; isNew?: boolean; isSecondTime?: boolean } & AddOptions;
    /** Lines were added on this device, by the shopper or by the app. */
    'cart.lines.add.click': { lines: CartLine[] };
    'cart.lines.added': QuantityRecord & { unitPrice: number; sourceType: 'internal'; sourceValue?: string };
    'cart.lines.removed': QuantityRecord;
    /**
     * A line was removed, usually by the shopper. The cart either no longer contains it, or still shows it, marked as
     * removed.
     */
    'cart.lines.remove.click': { line: CartLine };
    /** Lines were deleted from the cart. */
    'cart.lines.remove': { lines: CartLine[] };
    'cart.lines.quantityChanged': { lines: CartLine[] };
    /** The shopper has changed a quantity with the stepper. There is no `direction` if they typed it. */
    'cart.lines.quantityChanged.click': {
      lines: CartLine[];
      direction?: 'increase' | 'decrease';
      source?: string;
    };
    'cart.lines.quantityLimit': { line: CartLine };
    'cart.lines.deliveryItemsLimit': { lines: CartLine[] };
    /** No code listens to this event yet. */
    'cart.lines.commentsChanged': { lines: CartLine[] };
    /** No code listens to this event yet. */
    'cart.disableLoyalty.change': { value: boolean };
    /**
     * This device has found out that the back end's cart was ordered, for example by another device. `quantities` says
     * how much of each line belongs to the order.
     */
    'cart.ordered': OrderedCart & { cartId: number };
    /** The cart was emptied. The value is the id of the back end's cart. */
    cartCleared: number | undefined;
    /** The edit of an order has begun or ended in the cart. The value is the order's id, or null. */
    'cart.editOrderId.change': number | null;
    'cart.totalCalculated': void;
    'cart.crossProductTagTypes.change': { value: TagTypes; oldValue?: TagTypes };
    /**
     * The back end's cart was read or updated, and no other request follows at once. The value has the keys of the
     * lines that the back end has saved since the previous event.
     */
    'cart.update.complete': Record<string, true>;
    /**
     * Emitted after "cart.update.complete" if a request had the option `isPress`, mostly because the shopper has
     * changed something. At this event, the fees are corrected, and the checkout asks for the shopper's age if
     * necessary.
     */
    'cart.checked': void;
    /** No code listens to this event yet. */
    'cart.update.loyaltyPoints': unknown;
    /**
     * The shopper has another cart in the back end. `next` deletes that cart. With `merge`, its lines are moved into
     * this one first.
     */
    'cart.otherCart': {
      otherCart: OtherCart;
      next: (cartToDelete: number, merge?: boolean) => Promise<ServerCartAnswer>;
    };
    /** The back end has removed lines, because their products are no longer sold. */
    'cart.lines.inactive': { lines: InactiveLine[] };
    /** The back end has refused lines. */
    'cart.lines.error': { errors: LineError[] };
  }
}
