import { Injectable, inject } from '@angular/core';
import { User } from '../../account/user';
import { ChosenArea } from '../../areas/chosen-area';
import { Api } from '../../frame/api/api';
import { retryOutages } from '../../frame/api/at-last';
import type { HttpOptions } from '../../frame/api/http';
import type { RequestError } from '../../frame/api/types';
import { Config } from '../../frame/config/config';
import type { Area, Branch } from '../../frame/config/types';
import { Events } from '../../frame/events';
import { quietly } from '../../frame/quietly';
import { Destination } from '../../frame/routing/destination';
import { succeeds } from '../../frame/succeeds';
import { wait } from '../../frame/wait';
import { ShopperCoupons } from '../../loyalty/shopper-coupons';
import { CartLines } from '../cart-lines';
import { isActiveProductLine } from '../line';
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
import { applyServerLines } from './take-in';
import { trafficParams } from './traffic-params';

type Timer = ReturnType<typeof setTimeout>;

const CARTS = '/v2/retailers/:rid/branches/:bid/carts';
const SHOW_CHANGED_FOR = 3000;
/** How long a change of the cart waits at most for the area in the shopper's account, in milliseconds. */
const AREA_WITHIN = 5000;

/** Whether the current branch doesn't sell the line's product, as far as this device knows. */
const isUnsold = (line: CartLine): boolean =>
  isActiveProductLine(line) && !line.isPseudo && line.product.branch?.isActive === false;

/** Sends the requests for the back end's cart, and applies the responses. */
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
  /** The id of the placed order that is being edited in this cart. */
  editOrderId: number | null = null;
  /**
   * Whether the order being edited has been loaded. Until then, this device doesn't know which lines of the cart belong
   * to the order. If the back end says meanwhile that the edit has ended, the lines of the back end's cart replace all
   * lines on this device.
   */
  private isOrderKnown = false;
  /** The date for which the back end prices the cart, if not for today. */
  timeTravel?: TimeTravel;
  /** The payment method for which the back end prices the cart, while the shopper sees the summary of their order. */
  paymentMethodId?: number;
  /** Whether prices ignore the shopper's loyalty clubs. */
  isLoyaltyDisabled = false;
  /** The value of `User.timesRead` at the last response. */
  private accountAtResponse?: number;
  specialReminders: SpecialReminders = {};
  cartMetaData?: CartMetaData;
  tipsWasRemoved?: boolean;
  /**
   * Lines that the current branch doesn't sell, and for which the area in the shopper's account was reloaded. Some
   * retailers keep such lines in the cart, so without this, each change of the cart would reload the area.
   */
  private readonly areaCheckedFor = new WeakSet<CartLine>();
  /** The products whose line the back end has confirmed in the last few seconds, by product id. */
  readonly changedProducts: Record<number | string, Timer> = {};
  /**
   * The page and the marketing parameters with which the shopper came. Cleared once the back end has returned a cart,
   * or has refused a request without changes, because these parameters may be the reason.
   */
  trafficParams = trafficParams(document.referrer, location);

  /**
   * Sends the changes. If this device doesn't use a cart in the back end yet, and has no reason to create one, only
   * looks for a cart that the shopper already has.
   */
  async sendOrFindCart(sent: Sent, options: SendOptions, locals: CartLocals): Promise<ServerCartAnswer> {
    if (this.cartId || this.needsCart(sent, options, locals)) return this.sendChanges(sent, options, locals);
    return locals.userId ? this.findShoppersCart(sent, locals) : {};
  }

  private needsCart({ changes, isToRead }: Sent, options: SendOptions, locals: CartLocals): boolean {
    const { forceCreation, cartToDelete, paymentMethodId } = options;
    const reasons = [changes.size, this.changes.hasSuspects, forceCreation, cartToDelete, paymentMethodId];
    // As long as the shopper may already have a cart, `needsPricing` alone is no reason to create one.
    const mayHaveCart = !!locals.userId && isToRead;
    return reasons.some(Boolean) || this.keepsInactiveLines(options) || (this.needsPricing(locals) && !mayHaveCart);
  }

  private async findShoppersCart(sent: Sent, locals: CartLocals): Promise<ServerCartAnswer> {
    await this.chosen.waitForBranchId();
    // `branchInAccount` needs the shopper's account, which may have failed to load.
    for (let tries = 2; tries && this.user.unread; tries--) await quietly(this.user.getKnownUserSettings());
    // The shopper may have moved to another branch on another device since the account was loaded.
    if (this.user.timesRead === this.accountAtResponse) await quietly(this.user.reloadArea());
    const { isInOtherBranch, branchInAccount } = this;
    // Requests the cart from the branch in the shopper's account. For the current branch, the back end would remove
    // products that this branch doesn't sell, and this request has no option to prevent that.
    const url = isInOtherBranch ? CARTS.replace(':bid', String(branchInAccount!.id)) : CARTS;
    const http = { url, params: { trafficParams: this.trafficParams } };
    const answer = await this.requestCart(http, locals).catch((error: RequestError): ServerCartAnswer => {
      // The shopper has no cart yet.
      if ([403, 404].includes(error.statusCode)) return {};
      throw error;
    });
    sent.hasNext ||= this.needsPricing(locals) || (isInOtherBranch && !!answer?.cart);
    return answer;
  }

  /** The branch in which the shopper orders, according to their account. */
  private get branchInAccount(): Branch | undefined {
    const { areaId } = this.user.settings;
    // `isOnline` isn't checked, because a branch that is closed today is still the shopper's own.
    const isRecorded = (each: Branch) => !each.isDisabled && !!each.areas?.some(({ id }) => id === areaId);
    return areaId ? this.config.retailer?.branches.find(isRecorded) : undefined;
  }

  private async sendChanges(sent: Sent, options: SendOptions, locals: CartLocals): Promise<ServerCartAnswer> {
    const { cartId, editOrderId, timeTravel, trafficParams } = this;
    const { cartToDelete, mergeDeletedCart, paymentMethodId = this.paymentMethodId, originatedId, source } = options;
    await this.chosen.waitForBranchId();
    const area = this.chosenArea();
    const isUnchecked = () => !options.isPress || this.keepsInactiveLines(options) || this.isOnlyLooking;
    const unsold = this.held.all.filter(line => isUnsold(line) && !this.areaCheckedFor.has(line));
    let isUnsure = false;
    if (locals.userId && !isUnchecked() && !isPaying(this.destination) && unsold.length) {
      // On another device, the shopper may have moved to the branch that sells these products.
      isUnsure = !(await Promise.race([succeeds(this.user.reloadArea()), wait(AREA_WITHIN)]));
      if (!isUnsure) unsold.forEach(line => this.areaCheckedFor.add(line));
      // If that was slow, another device may have changed the cart, so it has to be read before the changes are sent.
      if (!this.changes.known.isCurrent) this.changes.postpone(sent);
    }
    const keepsUnsold = isUnsure || isUnchecked() || undefined;
    const data: ServerCartRequest = {
      lines: [...sent.changes.values()].map(({ line }) => line),
      ...(cartToDelete && cartToDelete !== cartId && { deleteCart: cartToDelete, merge: !!mergeDeletedCart }),
      paymentMethodId,
      skipActiveProductsValidation: keepsUnsold,
      excludeCouponValidation: keepsUnsold,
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
    return this.requestCart({ ...http, data }, locals);
  }

  /**
   * Reads another cart of the shopper, or changes `lines` in it. Retries after outages. Rejects if the back end refuses
   * the request, for example because that cart is gone.
   */
  patchOtherCart(cartId: number, lines: RequestLine[] = []): Promise<ServerCartAnswer> {
    const http = { method: 'PATCH', url: `${CARTS}/${cartId}`, data: { lines, skipActiveProductsValidation: true } };
    return retryOutages(() => this.api.request<ServerCartAnswer>(http, { fireAndForgot: true }));
  }

  private requestCart(http: HttpOptions, { apiOptions, loyaltyClubIds }: CartLocals): Promise<ServerCartAnswer> {
    const loyalty = this.isLoyaltyDisabled ? undefined : loyaltyClubIds;
    const params = { loyalty, ...http.params };
    return this.api.request({ ...http, params }, { ...apiOptions, id: 'qvServicesServerCart' });
  }

  /**
   * Whether the back end has to calculate the cart's prices for the date in `timeTravel` instead of today, or with the
   * delivery fee.
   */
  private needsPricing({ withDeliveryProduct }: CartLocals): boolean {
    return !!this.timeTravel || !!withDeliveryProduct;
  }

  /** Whether the back end has to keep products that are no longer sold, even if the shopper changes the cart. */
  private keepsInactiveLines({ skipActiveProductsValidation }: SendOptions): boolean {
    return !!this.editOrderId || !!skipActiveProductsValidation;
  }

  private get isInOtherBranch(): boolean {
    const { chosen, branchInAccount } = this;
    return !!branchInAccount && branchInAccount.id !== chosen.branch?.id;
  }

  /**
   * Whether the shopper only looks at this branch: they order in another one, or have yet to choose an area. Products
   * that this branch doesn't sell then stay in the cart, except in the checkout.
   */
  private get isOnlyLooking(): boolean {
    const { isVisiting, branchAreaId } = this.chosen;
    return (isVisiting || this.isInOtherBranch || !branchAreaId) && !isPaying(this.destination);
  }

  /**
   * Applies a response. The cart's lines get the back end's quantities, except those that were just sent. Changes that
   * are still waiting to be sent are merged with the back end's quantities.
   */
  applyResponse(
    { cart, inactiveLines = [] }: ServerCartAnswer,
    sent: Sent,
    options: SendOptions,
    locals: CartLocals,
  ): void {
    this.accountAtResponse = this.user.timesRead;
    if (cart) {
      this.trafficParams = undefined;
      this.applyCart(cart, sent, options, locals);
    } else if (!this.cartId) {
      this.held.deleteKeepingQuantity(this.changes.unchanged);
    }
    this.changes.noteRead(!!this.cartId);
    if (inactiveLines.length) {
      this.deleteLines(inactiveLines.map(line => this.held.byKey[serverKey(line)]).filter(Boolean));
      const lines = inactiveLines
        .filter(line => !line.isTipLine)
        .map(({ retailerProductId: productId, text: name, product, isCase, isPseudo }) => {
          return { productId, name, product, isCase, isPseudo };
        });
      if (lines.length) this.events.emit('cart.lines.inactive', { lines });
    }
    this.held.updateTotals(locals);
  }

  /** Deletes lines: on this device at once, in the back end when the waiting changes are sent. */
  deleteLines(lines: CartLine[]): void {
    this.changes.markDeleted(lines);
    this.held.emptyAndDelete(lines);
  }

  /**
   * Stops using the back end's cart, without changing it there, and drops the unsent changes. Later requests find or
   * create another cart, if one is needed.
   */
  stopUsingCart(): void {
    this.cartId = this.timeTravel = undefined;
    forgetCartId();
    this.applyCartDetails({});
    this.changes.reset();
    this.setEditOrder(null);
  }

  private applyCart(cart: ServerCart, sent: Sent, options: SendOptions, locals: CartLocals): void {
    // Stores a new id at once, because the app may reload before another request succeeds. Doesn't store a known id
    // again, because another tab may have switched to another cart.
    if (cart.id !== this.cartId) storeCartId((this.cartId = cart.id));
    this.applyCartDetails(cart);
    if (cart.editOrderId) this.changes.isForOrder = true;
    else if (this.changes.isForOrder && !this.isOrderKnown) {
      this.changes.dropOrderChanges(sent);
      this.held.deleteKeepingQuantity(this.held.all);
    }
    this.setEditOrder(cart.editOrderId);
    for (const key of sent.changes.keys()) if (this.held.byKey[key]) this.markBrieflyAsChanged(this.held.byKey[key]);

    const isCouponPriceZero = this.config.retailer?.isCouponPriceZero;
    const { held, changes } = this;
    const added = applyServerLines(cart.lines, { held, changes, locals, isCouponPriceZero });
    const isSecondTime = !!options.cartLinesAddAlreadyFired;
    if (added.length) this.events.emit('cart.lines.add', { lines: added, isSecondTime });
  }

  private applyCartDetails(cart: Partial<ServerCart>): void {
    const { multiPassDiscount = 0, multiPassObligo = 0, multiPassNoDiscountDepartments = [] } = cart;
    this.held.multiPass = { multiPassDiscount, multiPassObligo, multiPassNoDiscountDepartments };
    this.specialReminders = cart.specialReminders ?? {};
    this.cartMetaData = cart.cartMetaData;
    this.tipsWasRemoved = cart.tipsWasRemoved;
  }

  /** Notes that this order is being edited in the cart. Call this once the order has been loaded. */
  beginEdit(orderId: number): void {
    this.isOrderKnown = this.changes.isForOrder = true;
    this.setEditOrder(orderId);
  }

  /**
   * Notes on this device that no order is being edited any more, even if the back end doesn't know that yet. What the
   * shopper changes from now on is for the next order.
   */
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

  private markBrieflyAsChanged({ product: { id } }: CartLine): void {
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
