import { Injectable, Injector, inject } from '@angular/core';
import { ChosenArea } from '../areas/chosen-area';
import { DELIVERY_TYPES } from '../areas/enums';
import type { AreaOfTimes, TimeSlot } from '../areas/types';
import { Config } from '../frame/config/config';
import { Events } from '../frame/events';
import { editNote } from '../orders/edit/edit-note';
import { OrderEdit } from '../orders/edit/order-edit';
import type { Order } from '../orders/types';
import { Cart } from './cart';
import { CartLines } from './cart-lines';
import { CART_LINE_TYPES } from './enums';
import { isFee } from './line';
import { CartExchange } from './sync/cart-exchange';
import type { CartLine, NewLine } from './types';

const { DELIVERY, SERVICE_FEE } = CART_LINE_TYPES;
/** A placeholder for the fee product of an area. The back end replaces it with the real one. */
const ANY_DELIVERY = -1;
const MOST_TRIES = 2;

/** Returns the id of the product that charges for the delivery in a slot, or undefined if the delivery is free. */
export const feeProductId = (
  slot?: TimeSlot | null,
  area?: Pick<AreaOfTimes, 'deliveryProductId'>,
): number | undefined =>
  slot?.deliveryFeeForEntireDay?.retailerProductId ?? slot?.deliveryTimeProductId ?? area?.deliveryProductId;

/** What the checkout knows about the fees of an order. */
export interface Charge {
  /** The id of the product that charges for the delivery. Undefined if the delivery is free. */
  delivery?: number;
  /** Whether the products are scanned in the branch later, so that the cart may still be empty. */
  isForStore?: boolean;
}

type FeeLine = Pick<NewLine, 'type' | 'quantity' | 'product' | 'areaId'>;

/**
 * Adds the delivery fee of the shopper's area to a cart without a fee, when a product is added or an area is chosen. In
 * the checkout and during the edit of an order, corrects the delivery fee and the service fee instead. Wrong fees stay
 * at other times, because another device of the shopper may be in the checkout with the same cart, and need these fees.
 */
@Injectable({ providedIn: 'root' })
export class Fees {
  private readonly chosen = inject(ChosenArea);
  private readonly config = inject(Config);
  private readonly edit = inject(OrderEdit);
  private readonly held = inject(CartLines);
  private readonly injector = inject(Injector);
  private readonly server = inject(CartExchange);

  /**
   * Returns what the checkout charges, or undefined as long as that isn't known. Only set while the checkout is open.
   */
  ofCheckout?: () => Charge | undefined;
  /**
   * The fees that `correctFees` has last tried to set, and how often it has tried that in a row. After `MOST_TRIES`, it
   * accepts the fees that the back end charges.
   */
  private last = { products: '', tries: 0 };

  constructor() {
    inject(Events).on('cart.checked', () => {
      if (!this.correctFees()) this.last.tries = 0;
    });
  }

  /** Returns whether the fees in the cart are wrong. If so, also corrects them, unless that has failed too often. */
  correctFees(): boolean {
    const { currentFees, expectedFees } = this;
    if (!expectedFees) return false;
    const isSame = (one: FeeLine, other: FeeLine) =>
      one.type === other.type &&
      one.quantity === other.quantity &&
      this.resolveFeeProductId(one) === this.resolveFeeProductId(other);
    const wrong = currentFees.filter(line => !expectedFees.some(each => isSame(each, line)));
    const missing = expectedFees.filter(line => !currentFees.some(each => isSame(each, line)));
    if (!wrong.length && !missing.length) return false;
    const products = String(expectedFees.map(line => this.resolveFeeProductId(line)));
    if (products !== this.last.products) this.last = { products, tries: 0 };
    if (this.last.tries++ >= MOST_TRIES) return true;
    void this.cart.removeLines(wrong, true);
    if (missing.length) this.cart.addLines(missing).catch(console.error);
    return true;
  }

  /**
   * Call this when a product is added or the area changes. Adds the delivery fee if the cart has none. If the retailer
   * doesn't show the fee in the cart, adds it only when the shopper adds a product from its tile (`isFromTile`).
   */
  addDeliveryFeeIfMissing(isFromTile = false): void {
    if (!isFromTile && !this.isFeeShownInCart) return;
    const isCharged =
      !!this.server.editOrderId || !!this.ofCheckout || this.currentFees.some(({ type }) => type === DELIVERY);
    if (!isCharged) this.cart.addDeliveryFeeLineIfNeeded();
  }

  /** Returns the line that charges for a delivery to the shopper's area. */
  areaFeeLine(): NewLine | undefined {
    const area = this.chosen.getBranchArea();
    const deliveryTypeId = area ? area.deliveryTypeId : DELIVERY_TYPES.DELIVERY;
    const areaId = area?.id ?? this.config.deliveryLineFallbackAreaId;
    return deliveryTypeId && { quantity: 1, type: DELIVERY, product: { id: ANY_DELIVERY }, areaId, deliveryTypeId };
  }

  /**
   * The fees that the cart should have. They are only known in the checkout and during the edit of an order. Otherwise,
   * this is undefined.
   */
  private get expectedFees(): NewLine[] | undefined {
    const { edit, held, ofCheckout } = this;
    const { changes, editOrderId } = this.server;
    if (!changes.isRead) return undefined;
    const charge = editOrderId ? undefined : ofCheckout?.();
    if (!charge?.isForStore && held.getLines().every(isFee)) return undefined;
    if (charge) return this.feeLines(charge);
    return edit.order && edit.order.id === editOrderId ? this.orderFees(edit.order) : undefined;
  }

  private feeLines({ delivery }: Charge): NewLine[] {
    const serviceId = this.config.retailer!.serviceFeeProduct?.id;
    return [
      ...(serviceId ? [{ quantity: 1, type: SERVICE_FEE, product: { id: serviceId } }] : []),
      ...(delivery ? [{ quantity: 1, deliveryProduct: true, type: DELIVERY, product: { id: delivery } }] : []),
    ];
  }

  /**
   * Returns the fees of the order being edited. If the shopper has picked a new slot, even without confirming it yet,
   * these are the fees for that slot. Otherwise, they are those with which the order was placed.
   */
  private orderFees({ lines = [] }: Order): NewLine[] | undefined {
    const slot = editNote().triedSlot ?? this.edit.slot;
    if (slot) return this.feeLines({ delivery: slot.feeId });
    const own = lines.filter(isFee);
    const known = own.flatMap(({ type, product }) =>
      product ? { quantity: 1, type, product: { id: product.id } } : [],
    );
    return known.length === own.length ? known : undefined;
  }

  private get currentFees(): CartLine[] {
    return this.held.all.filter(isFee);
  }

  private resolveFeeProductId({ product: { id }, areaId }: FeeLine): number | string {
    const area = id === ANY_DELIVERY && this.chosen.branch?.areas?.find(each => each.id === areaId);
    return (area && area.deliveryProduct_Id) || id;
  }

  private get isFeeShownInCart(): boolean {
    return !!this.config.retailer?.settings.includeDeliveryFeeInCart;
  }

  private get cart(): Cart {
    return this.injector.get(Cart);
  }
}
