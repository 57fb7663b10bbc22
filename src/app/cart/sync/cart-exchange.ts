import { Injectable, inject } from '@angular/core';
import { User } from '../../account/user';
import { ChosenArea } from '../../areas/chosen-area';
import { Api } from '../../frame/api/api';
import { atLast } from '../../frame/api/at-last';
import type { HttpOptions } from '../../frame/api/http';
import { Config } from '../../frame/config/config';
import type { Area, Branch } from '../../frame/config/types';
import { Events } from '../../frame/events';
import { quietly } from '../../frame/quietly';
import { Destination } from '../../frame/routing/destination';
import { ShopperCoupons } from '../../loyalty/shopper-coupons';
import { CartLines } from '../cart-lines';
import { isPaying } from '../paying';
import type {
  CartLine,
  CartLocals,
  CartMetaData,
  RequestLine,
  SendOptions,
  ServerCart,
  ServerCartAnswer,
  ServerCartRequest,
  SpecialReminders,
  TimeTravel,
} from '../types';
import { Changes, Sent } from './changes';
import { serverKey } from './server-line';
import { forgetCartId, storeCartId } from './stored-cart';
import { takeIn } from './take-in';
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
  private readonly user = inject(User);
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

  /** Tells the server what has changed, and hears what the cart holds. One is begun only for a reason. */
  async request(sent: Sent, options: SendOptions, locals: CartLocals): Promise<ServerCartAnswer> {
    if (this.cartId || this.needsCart(sent, options, locals)) return this.tell(sent, options, locals);
    return locals.userId ? this.find(sent, locals) : {};
  }

  private needsCart({ changes, isToRead }: Sent, options: SendOptions, locals: CartLocals): boolean {
    const { forceCreation, cartToDelete, paymentMethodId } = options;
    const reasons = [changes.size, this.changes.hasSuspects, forceCreation, cartToDelete, paymentMethodId];
    // A price setting alone is none before it is known whether the shopper has a cart.
    const mayHaveCart = !!locals.userId && isToRead;
    return reasons.some(Boolean) || this.isAsItIs(options) || (this.isPriced(locals) && !mayHaveCart);
  }

  /** Asks whether the shopper has a cart. */
  private async find(sent: Sent, locals: CartLocals): Promise<ServerCartAnswer> {
    await this.chosen.waitForBranchId();
    // On a bad line their record may have to be read again.
    for (let tries = 2; tries && this.user.unread; tries--) await quietly(this.user.getKnownUserSettings());
    const { isElsewhere, recordedBranch } = this;
    // Another branch would take out what it doesn't sell, and this request can't ask it not to.
    const url = isElsewhere ? CARTS.replace(':bid', String(recordedBranch!.id)) : CARTS;
    const answer = await this.ask({ url, params: { trafficParams: this.trafficParams } }, locals);
    sent.hasNext ||= this.isPriced(locals) || (isElsewhere && !!answer?.cart);
    return answer;
  }

  /** Where the shopper orders, as their record says. */
  private get recordedBranch(): Branch | undefined {
    const { areaId } = this.user.settings;
    // It may be closed for the day.
    const isRecorded = (each: Branch) => !each.isDisabled && !!each.areas?.some(({ id }) => id === areaId);
    return areaId ? this.config.retailer?.branches.find(isRecorded) : undefined;
  }

  private async tell({ changes }: Sent, options: SendOptions, locals: CartLocals): Promise<ServerCartAnswer> {
    const { cartId, editOrderId, timeTravel, trafficParams } = this;
    const { cartToDelete, mergeDeletedCart, paymentMethodId, originatedId, source } = options;
    await this.chosen.waitForBranchId();
    const area = this.chosenArea();
    const isUnchecked = !options.isPress || this.isAsItIs(options) || this.isOnlyLooking || undefined;
    const data: ServerCartRequest = {
      lines: [...changes.values()].map(({ line }) => line),
      ...(cartToDelete && cartToDelete !== cartId && { deleteCart: cartToDelete, merge: !!mergeDeletedCart }),
      paymentMethodId,
      skipActiveProductsValidation: isUnchecked,
      excludeCouponValidation: isUnchecked,
      timeTravel,
      deliveryProduct: locals.withDeliveryProduct || editOrderId ? true : undefined,
      originatedId,
      trafficParams,
      source,
      deliveryProduct_Id: area?.deliveryProduct_Id,
      deliveryType: area?.deliveryTypeId,
      couponRedemptions: this.shopperCoupons.couponRedemptions,
    };
    const http = cartId ? { method: 'PATCH', url: `${CARTS}/${cartId}` } : { method: 'POST', url: CARTS };
    return this.ask({ ...http, data }, locals);
  }

  /**
   * Another of the shopper's carts as it is, or with those changes. Answers once the back end does, by a refusal if that cart
   * isn't there any more.
   */
  askOther(cartId: number, lines: RequestLine[] = []): Promise<ServerCartAnswer> {
    const http = { method: 'PATCH', url: `${CARTS}/${cartId}`, data: { lines, skipActiveProductsValidation: true } };
    return atLast(() => this.api.request<ServerCartAnswer>(http, { fireAndForgot: true }));
  }

  private ask(http: HttpOptions, { apiOptions, loyaltyClubIds }: CartLocals): Promise<ServerCartAnswer> {
    const loyalty = this.isLoyaltyDisabled ? undefined : loyaltyClubIds;
    const params = { loyalty, ...http.params };
    return this.api.request({ ...http, params }, { ...apiOptions, id: 'qvServicesServerCart' });
  }

  /** The server is to price the cart otherwise than for today and without its delivery. */
  private isPriced({ withDeliveryProduct }: CartLocals): boolean {
    return !!this.timeTravel || !!withDeliveryProduct;
  }

  /** Nothing leaves the cart, whatever the shop sells by now. */
  private isAsItIs({ skipActiveProductsValidation }: SendOptions): boolean {
    return !!this.editOrderId || !!skipActiveProductsValidation;
  }

  private get isElsewhere(): boolean {
    const { chosen, recordedBranch } = this;
    return !!recordedBranch && recordedBranch.id !== chosen.branch?.id;
  }

  /**
   * The shopper looks at another branch, or has yet to say where they are: nothing leaves the cart that isn't sold there.
   * Who orders there is told.
   */
  private get isOnlyLooking(): boolean {
    const { isVisiting, branchAreaId } = this.chosen;
    return (isVisiting || this.isElsewhere || branchAreaId === 0) && !isPaying(this.destination);
  }

  /** What the server says holds for every line that hasn't changed since. */
  accept({ cart, inactiveLines = [] }: ServerCartAnswer, sent: Sent, options: SendOptions, locals: CartLocals): void {
    if (cart) {
      this.trafficParams = undefined;
      this.take(cart, sent, options, locals);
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

  private take(cart: ServerCart, sent: Sent, options: SendOptions, locals: CartLocals): void {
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
    const added = takeIn(cart.lines, { held, changes, locals, isCouponPriceZero });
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
