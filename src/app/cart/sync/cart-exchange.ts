import { Injectable, inject } from '@angular/core';
import { ChosenArea } from '../../areas/chosen-area';
import { Api } from '../../frame/api/api';
import { Config } from '../../frame/config/config';
import type { Area } from '../../frame/config/types';
import { Events } from '../../frame/events';
import { Destination } from '../../frame/routing/destination';
import { ShopperCoupons } from '../../loyalty/shopper-coupons';
import { CartLines } from '../cart-lines';
import { isPaying } from '../paying';
import type {
  CartLine,
  CartLocals,
  CartMetaData,
  SendOptions,
  ServerCart,
  ServerCartAnswer,
  ServerCartRequest,
  SpecialReminders,
  TimeTravel,
} from '../types';
import { Changes, Sent } from './changes';
import { mergeLines } from './merge';
import { serverKey } from './server-line';
import { forgetCartId, storeCartId } from './stored-cart';
import { trafficParams } from './traffic-params';

type Timer = ReturnType<typeof setTimeout>;

const CARTS = '/v2/retailers/:rid/branches/:bid/carts';
const SHOW_CHANGED_FOR = 3000;

/** The server's cart: what a request tells it, and what its answer says. */
@Injectable({ providedIn: 'root' })
export class CartExchange {
  private readonly api = inject(Api);
  private readonly chosen = inject(ChosenArea);
  private readonly config = inject(Config);
  private readonly destination = inject(Destination);
  private readonly events = inject(Events);
  private readonly held = inject(CartLines);
  private readonly shopperCoupons = inject(ShopperCoupons);
  readonly changes = new Changes(this.held.byKey);

  cartId?: number;
  /** The order that the cart edits. */
  editOrderId: number | null = null;
  /** That order has been read. Else its lines can't be told from the shopper's own, and all go when the edit ends. */
  private isOrderKnown = false;
  /** When the server prices the cart for. */
  timeTravel?: TimeTravel;
  /** Prices leave out the shopper's loyalty clubs. */
  isLoyaltyDisabled = false;
  specialReminders: SpecialReminders = {};
  cartMetaData?: CartMetaData;
  tipsWasRemoved?: boolean;
  /** Products whose line was just confirmed. */
  readonly changedProducts: Record<number | string, Timer> = {};
  /** Where the shopper came from; the server is told once. */
  trafficParams = trafficParams(document.referrer, location);

  /** Sends the changes, or only asks for the cart; answers at once where there is neither a cart nor a need for one. */
  async request(sent: Sent, options: SendOptions, locals: CartLocals): Promise<ServerCartAnswer> {
    const { changes } = sent;
    const { cartToDelete, mergeDeletedCart, paymentMethodId, originatedId, source, forceCreation } = options;
    const { cartId, timeTravel, trafficParams } = this;
    const isAsItIs = this.editOrderId || options.skipActiveProductsValidation;
    const asked = {
      ...(cartToDelete && cartToDelete !== cartId && { deleteCart: cartToDelete, merge: !!mergeDeletedCart }),
      paymentMethodId,
    } satisfies Partial<ServerCartRequest>;
    const pricing = {
      timeTravel,
      deliveryProduct: locals.withDeliveryProduct || this.editOrderId ? true : undefined,
    } satisfies Partial<ServerCartRequest>;

    const apiOptions = { ...locals.apiOptions, id: 'qvServicesServerCart' };
    const loyalty = this.isLoyaltyDisabled ? undefined : locals.loyaltyClubIds;
    const reasons = [forceCreation, changes.size, this.changes.hasSuspects, isAsItIs, ...Object.values(asked)];
    // A price setting alone is no reason to begin a cart before it is known whether the shopper has one.
    const isPriced = Object.values(pricing).some(Boolean);
    const isToRead = !!locals.userId && sent.isToRead;
    if (!cartId && !reasons.some(Boolean) && (!isPriced || isToRead)) {
      if (!locals.userId) return {};
      await this.chosen.waitForBranchId();
      const { isVisiting, ownBranchId } = this.chosen;
      // This request can't ask for the cart as it is.
      const url = isVisiting && ownBranchId ? CARTS.replace(':bid', String(ownBranchId)) : CARTS;
      const answer = await this.api.request<ServerCartAnswer>({ url, params: { loyalty, trafficParams } }, apiOptions);
      sent.hasMore ||= isPriced || (url !== CARTS && !!answer?.cart);
      return answer;
    }
    await this.chosen.waitForBranchId();
    const area = this.chosenArea();
    // While the shopper only looks at a branch, or has yet to say where they are, nothing leaves the cart that it doesn't
    // sell. Who orders there is told.
    const isLooking = this.chosen.isVisiting || this.chosen.branchAreaId === 0;
    const isUnchecked = isAsItIs || (isLooking && !isPaying(this.destination)) ? true : undefined;
    const data: ServerCartRequest = {
      lines: [...changes.values()].map(({ line }) => line),
      ...asked,
      skipActiveProductsValidation: isUnchecked,
      excludeCouponValidation: isUnchecked,
      ...pricing,
      originatedId,
      trafficParams,
      source,
      deliveryProduct_Id: area?.deliveryProduct_Id,
      deliveryType: area?.deliveryTypeId,
      couponRedemptions: this.shopperCoupons.couponRedemptions,
    };
    return this.api.request(
      {
        method: cartId ? 'PATCH' : 'POST',
        url: cartId ? `${CARTS}/${cartId}` : CARTS,
        params: { loyalty },
        data,
      },
      apiOptions,
    );
  }

  /** What the server says holds for every line that hasn't changed since. */
  accept({ cart, inactiveLines = [] }: ServerCartAnswer, sent: Sent, options: SendOptions, locals: CartLocals): void {
    if (cart) {
      this.trafficParams = undefined;
      this.merge(cart, sent, options, locals);
    } else if (!this.cartId) {
      this.held.drop(this.changes.unchanged);
    }
    this.changes.noteRead(!!this.cartId);
    if (inactiveLines.length) {
      this.takeOut(inactiveLines.map(line => this.held.byKey[serverKey(line)]).filter(Boolean));
      const lines = inactiveLines
        .filter(line => !line.isTipLine)
        .map(({ retailerProductId: productId, text: name, product, isCase, isPseudo }) => {
          return { productId, name, product, isCase, isPseudo };
        });
      if (lines.length) this.events.emit('cart.lines.inactive', { lines });
    }
    this.held.addUp(locals);
  }

  /** Takes lines out for good: here at once, at the server with the next request. */
  takeOut(lines: CartLine[]): void {
    this.changes.noteDeleted(lines);
    this.held.delete(lines);
  }

  /** Leaves the server's cart as it is; the next request begins another. */
  forget(): void {
    this.cartId = this.timeTravel = undefined;
    forgetCartId();
    this.acceptData({});
    this.changes.forget();
    this.setEditOrder(null);
  }

  private merge(cart: ServerCart, sent: Sent, options: SendOptions, locals: CartLocals): void {
    // At once: the next request may fail, and then the app start anew. Another tab may have gone over to another cart.
    if (cart.id !== this.cartId) storeCartId((this.cartId = cart.id));
    this.acceptData(cart);
    if (cart.editOrderId) this.changes.isForOrder = true;
    else if (this.changes.isForOrder && !this.isOrderKnown) {
      this.changes.withdraw(sent);
      this.held.drop(this.held.all);
    }
    this.setEditOrder(cart.editOrderId);
    for (const key of sent.changes.keys()) if (this.held.byKey[key]) this.showChanged(this.held.byKey[key]);

    const isCouponPriceZero = this.config.retailer?.isCouponPriceZero;
    const { held, changes } = this;
    const added = mergeLines(cart.lines, { held, changes, locals, isCouponPriceZero });
    const isSecondTime = !!options.cartLinesAddAlreadyFired;
    if (added.length) this.events.emit('cart.lines.add', { lines: added, isSecondTime });
  }

  private acceptData(cart: Partial<ServerCart>): void {
    const { multiPassDiscount = 0, multiPassObligo = 0, multiPassNoDiscountDepartments = [] } = cart;
    this.held.multiPass = { multiPassDiscount, multiPassObligo, multiPassNoDiscountDepartments };
    this.specialReminders = cart.specialReminders ?? {};
    this.cartMetaData = cart.cartMetaData;
    this.tipsWasRemoved = cart.tipsWasRemoved;
  }

  /** To be called once the order has been read. */
  beginEdit(orderId: number): void {
    this.isOrderKnown = this.changes.isForOrder = true;
    this.setEditOrder(orderId);
  }

  /** The edit is over, even if the server doesn't say so yet: what follows is for the next order. */
  endEdit(): void {
    this.timeTravel = undefined;
    this.isOrderKnown = this.changes.isForOrder = false;
    this.setEditOrder(null);
  }

  private setEditOrder(id?: number | null): void {
    const isChange = !id !== !this.editOrderId;
    this.editOrderId = id || null;
    if (isChange) this.events.emit('cart.editOrderId.change', this.editOrderId);
  }

  private showChanged({ product: { id } }: CartLine): void {
    clearTimeout(this.changedProducts[id]);
    this.changedProducts[id] = setTimeout(() => delete this.changedProducts[id], SHOW_CHANGED_FOR);
  }

  private chosenArea(): Area | undefined {
    try {
      return this.chosen.getBranchArea();
    } catch {
      return undefined;
    }
  }
}
