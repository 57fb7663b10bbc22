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
/** Stands for the product of an area's delivery, which the back end puts in its place. */
const ANY_DELIVERY = -1;
const MOST_TRIES = 2;

/** The product that stands for the delivery in a slot, if that costs anything. */
export const feeOf = (slot?: TimeSlot | null, area?: Pick<AreaOfTimes, 'deliveryProductId'>): number | undefined =>
  slot?.deliveryFeeForEntireDay?.retailerProductId ?? slot?.deliveryTimeProductId ?? area?.deliveryProductId;

/** What the checkout knows of an order's way to the shopper. */
export interface Charge {
  /** The product that stands for the delivery, unless that is free. */
  delivery?: number;
  /** The store has yet to scan what is ordered: the cart may be empty. */
  isForStore?: boolean;
}

type FeeLine = Pick<NewLine, 'type' | 'quantity' | 'product' | 'areaId'>;

/**
 * The lines that charge for an order's way to the shopper. All devices share the cart, and each may be about another order or
 * area: the first product brings the fee of its area along, which the back end changes with the area. Only who orders, or
 * changes an order, has what that costs put in, with each press and before the order leaves: a device that is merely looked at
 * leaves the fees as they are.
 */
@Injectable({ providedIn: 'root' })
export class Fees {
  private readonly chosen = inject(ChosenArea);
  private readonly config = inject(Config);
  private readonly edit = inject(OrderEdit);
  private readonly held = inject(CartLines);
  private readonly injector = inject(Injector);
  private readonly server = inject(CartExchange);

  /** What the open checkout charges; nothing as long as that isn't known. */
  ofCheckout?: () => Charge | undefined;
  /** The products that were put in last, and how often in vain: a back end that charges others all the same knows better. */
  private last = { products: '', tries: 0 };

  constructor() {
    inject(Events).on('cart.checked', () => {
      if (!this.putRight()) this.last.tries = 0;
    });
  }

  /** Answers whether something is wrong. What changes is sent as any other change. */
  putRight(): boolean {
    const { present, wanted } = this;
    if (!wanted) return false;
    const isSame = (one: FeeLine, other: FeeLine) =>
      one.type === other.type && one.quantity === other.quantity && this.productIn(one) === this.productIn(other);
    const wrong = present.filter(line => !wanted.some(each => isSame(each, line)));
    const missing = wanted.filter(line => !present.some(each => isSame(each, line)));
    if (!wrong.length && !missing.length) return false;
    const products = String(wanted.map(line => this.productIn(line)));
    if (products !== this.last.products) this.last = { products, tries: 0 };
    if (this.last.tries++ >= MOST_TRIES) return true;
    void this.cart.removeLines(wrong, true);
    if (missing.length) this.cart.addLines(missing).catch(console.error);
    return true;
  }

  /** Products come with their delivery where that is a line of the cart; from a tile they always do. */
  bring(isFromTile = false): void {
    if (!isFromTile && !this.isInCart) return;
    const isCharged =
      !!this.server.editOrderId || !!this.ofCheckout || this.present.some(({ type }) => type === DELIVERY);
    if (!isCharged) this.cart.addDeliveryFeeLineIfNeeded();
  }

  /** The delivery to the area in which the shopper is. */
  lineOfArea(): NewLine | undefined {
    const area = this.chosen.getBranchArea();
    const deliveryTypeId = area ? area.deliveryTypeId : DELIVERY_TYPES.DELIVERY;
    const areaId = area?.id ?? this.config.deliveryLineFallbackAreaId;
    return deliveryTypeId && { quantity: 1, type: DELIVERY, product: { id: ANY_DELIVERY }, areaId, deliveryTypeId };
  }

  /** The lines that the order at hand is to have; nothing as long as nobody can say. */
  private get wanted(): NewLine[] | undefined {
    const { edit, held, ofCheckout } = this;
    const { changes, editOrderId } = this.server;
    if (!changes.isRead) return undefined;
    const charge = editOrderId ? undefined : ofCheckout?.();
    if (!charge?.isForStore && held.getLines().every(isFee)) return undefined;
    if (charge) return this.charge(charge);
    return edit.order && edit.order.id === editOrderId ? this.ofOrder(edit.order) : undefined;
  }

  private charge({ delivery }: Charge): NewLine[] {
    const serviceId = this.config.retailer!.serviceFeeProduct?.id;
    return [
      ...(serviceId ? [{ quantity: 1, type: SERVICE_FEE, product: { id: serviceId } }] : []),
      ...(delivery ? [{ quantity: 1, deliveryProduct: true, type: DELIVERY, product: { id: delivery } }] : []),
    ];
  }

  /** An order in edit pays what it did, unless it moves, or the shopper is trying that. */
  private ofOrder({ lines = [] }: Order): NewLine[] | undefined {
    const slot = editNote().triedSlot ?? this.edit.slot;
    if (slot) return this.charge({ delivery: slot.feeId });
    const own = lines.filter(isFee);
    const known = own.flatMap(({ type, product }) =>
      product ? { quantity: 1, type, product: { id: product.id } } : [],
    );
    return known.length === own.length ? known : undefined;
  }

  private get present(): CartLine[] {
    return this.held.all.filter(isFee);
  }

  private productIn({ product: { id }, areaId }: FeeLine): number | string {
    const area = id === ANY_DELIVERY && this.chosen.branch?.areas?.find(each => each.id === areaId);
    return (area && area.deliveryProduct_Id) || id;
  }

  private get isInCart(): boolean {
    return !!this.config.retailer?.settings.includeDeliveryFeeInCart;
  }

  private get cart(): Cart {
    return this.injector.get(Cart);
  }
}
