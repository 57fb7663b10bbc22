import { Injectable, inject } from '@angular/core';
import { ChosenArea } from '../../areas/chosen-area';
import { ShopperCoupons } from '../../loyalty/shopper-coupons';
import { Api } from '../../frame/api/api';
import { isOutage } from '../../frame/api/outage';
import type { Aborted, RequestError } from '../../frame/api/types';
import { Config } from '../../frame/config/config';
import type { Area } from '../../frame/config/types';
import { type Deferred, deferred } from '../../frame/deferred';
import { Events } from '../../frame/events';
import { inOneTab } from '../../frame/one-tab';
import { CartLines } from '../cart-lines';
import { Changes, RefusedLine, Sent, ofLines, refusedLines } from './changes';
import { mergeLines } from './merge';
import { FIND_ORDER } from '../ordered-cart';
import { serverKey } from './server-line';
import { CART_ID_KEY, forgetCartId, storeCartId, storedCartId } from './stored-cart';
import { trafficParams } from './traffic-params';
import type {
  CartLine,
  CartLocals,
  CartMetaData,
  SaveOptions,
  SendOptions,
  ServerCart,
  ServerCartAnswer,
  ServerCartRequest,
  SpecialReminders,
  TimeTravel,
} from '../types';
import { wait } from '../../frame/wait';

type Timer = ReturnType<typeof setTimeout>;

const SEND_AFTER = 500;
const LOST_CART_AFTER = 500;
const OUTAGE_AFTER = 2500;
/** After so many failures in a row the shopper is told. */
const MANY = 3;
const SHOW_CHANGED_FOR = 3000;

/**
 * Keeps the lines in step with the server's cart. One request at a time; changes made meanwhile wait. Whoever changes
 * lines says so by `save`, and by `changes` what has left.
 */
@Injectable({ providedIn: 'root' })
export class CartSync {
  private readonly api = inject(Api);
  private readonly chosen = inject(ChosenArea);
  private readonly config = inject(Config);
  private readonly events = inject(Events);
  private readonly findOrder = inject(FIND_ORDER);
  private readonly held = inject(CartLines);
  private readonly shopperCoupons = inject(ShopperCoupons);
  readonly changes = new Changes(this.held.byKey);

  serverCartId?: number;
  /** The order that the cart edits. */
  editOrderId: number | null = null;
  /** False from the start of a send until all is answered. */
  sendingSucceeded = false;
  /** When the server prices the cart for. */
  timeTravel?: TimeTravel;
  specialReminders: SpecialReminders = {};
  /** Products whose line was just confirmed. */
  readonly changedProducts: Record<number | string, Timer> = {};
  cartMetaData?: CartMetaData;
  tipsWasRemoved?: boolean;

  /** How often the cart was emptied: what was asked for before isn't meant for what follows. */
  timesEmptied = 0;

  private isLoyaltyDisabled = false;
  private trafficParams = trafficParams(document.referrer, location);
  /** What is sent when `sendTimer` ends. */
  private saved?: Asked;
  private sendTimer?: Timer;
  /** What is sent after the request under way. */
  private queued?: Asked;
  /** Since the last success. Without `again` nothing more is tried by itself. */
  private failures?: { count: number; timer?: Timer; again?: () => void };
  /** Of a shopper whose login ended without a logout: another was begun with its lines, and takes it over after the next login. */
  private lostCartId?: number;
  /** It takes this cart's place as soon as the request under way is answered. */
  private nextCartId?: number;

  constructor() {
    this.takeUp();
    addEventListener('pagehide', () => this.keep());
    addEventListener('pageshow', ({ persisted }) => persisted && this.takeUp());
    document.addEventListener('visibilitychange', () => document.hidden && this.keep());
    addEventListener('storage', event => this.joinTab(event));
    addEventListener('online', () => this.failures?.again && this.tryAgain());
  }

  /**
   * Takes up the cart as the last page left it. That is done anew when "back" shows this one as it was: a later page has
   * sent what this one hadn't, and may have changed the cart.
   */
  private takeUp(): void {
    this.serverCartId = storedCartId();
    this.changes.restore(this.serverCartId);
    void this.send();
  }

  /** The server's cart can't be had for a while; `tryAgain` doesn't wait for the next try. */
  get isStuck(): boolean {
    const { count = 0, again } = this.failures ?? {};
    return count >= MANY || (!!count && !again);
  }

  tryAgain(): void {
    if (this.changes.underway) return;
    clearTimeout(this.failures?.timer);
    (this.failures?.again ?? (() => void this.send()))();
  }

  /** Prices the affected lines, adds up and sends the changes half a second after the last call. */
  save(options: SaveOptions = {}): Promise<ServerCartAnswer> {
    const { affectedLines = [], locals, ...sending } = options;
    this.changes.note(affectedLines);
    if (locals) this.held.price(affectedLines, locals);
    else this.held.priceSoon(affectedLines);

    const saved = (this.saved ??= { result: deferred(), options: {} });
    Object.assign(saved.options, sending);
    clearTimeout(this.sendTimer);
    this.sendTimer = setTimeout(() => {
      this.saved = undefined;
      saved.result.resolve(this.send(saved.options));
    }, SEND_AFTER);
    return saved.result.promise;
  }

  /** Sends at once, or as soon as the request under way is answered. */
  init(options?: SendOptions): Promise<ServerCartAnswer> {
    return this.send(options);
  }

  /** Makes sure that there is a server cart. */
  async createCart(): Promise<ServerCartAnswer> {
    return this.serverCartId ? {} : this.send({ forceCreation: true });
  }

  /** Goes over to another server cart, which deletes this one after taking over its lines if `merge` says so. */
  async replaceCart(cartId: number, merge?: boolean): Promise<ServerCartAnswer> {
    this.nextCartId = cartId;
    while (this.changes.underway && cartId !== this.serverCartId) await wait(100);
    this.nextCartId = undefined;
    if (cartId === this.serverCartId) return {};
    const cartToDelete = this.serverCartId;
    void this.clear(true);
    storeCartId((this.serverCartId = cartId));
    return this.send({ cartToDelete, mergeDeletedCart: merge });
  }

  /** Empties the cart. `forgetCart` also leaves the server's cart as it is and starts anew. */
  clear(forgetCart?: boolean): Promise<ServerCartAnswer> {
    this.timesEmptied++;
    this.delete(this.held.all);
    this.changes.noteEmptied();
    this.events.emit('cartCleared', this.serverCartId);
    if (forgetCart) this.forget();
    return this.save();
  }

  /** Takes lines out for good, here and with the next request at the server. */
  delete(lines: CartLine[]): void {
    this.changes.noteDeleted(lines);
    this.held.delete(lines);
  }

  private forget(): void {
    this.serverCartId = this.timeTravel = undefined;
    forgetCartId();
    clearTimeout(this.failures?.timer);
    this.failures = undefined;
    for (const asked of [this.saved, this.queued]) if (asked) asked.options = {};
    this.acceptData({});
    this.changes.forget();
    this.keep();
    this.setEditOrder(null);
  }

  private keep(): void {
    this.changes.keep(this.serverCartId);
  }

  /** Another tab has begun a cart: a second one would take its place at the next start. */
  private joinTab({ key, newValue }: StorageEvent): void {
    if (key !== CART_ID_KEY || this.serverCartId || !Number(newValue)) return;
    this.join(Number(newValue));
    void this.send();
  }

  private join(cartId: number): void {
    this.serverCartId = cartId;
    this.changes.join();
  }

  /** The date at which the server prices the cart; nothing ends it. */
  setTimeTravel(value?: Partial<TimeTravel> | null): void {
    this.timeTravel = value ? ({ ...this.timeTravel, ...value } as TimeTravel) : undefined;
  }

  /** Prices without the shopper's loyalty clubs, or with them again; answers what holds. */
  disableLoyalty(flag?: boolean): boolean {
    if (flag !== undefined && flag !== this.isLoyaltyDisabled) {
      this.isLoyaltyDisabled = flag;
      this.events.emit('cart.disableLoyalty.change', { value: flag });
      void this.save();
    }
    return this.isLoyaltyDisabled;
  }

  private send(options: SendOptions = {}): Promise<ServerCartAnswer> {
    const { result, options: waiting } = this.queued ?? { result: deferred<ServerCartAnswer>() };
    if (this.changes.underway) {
      this.queued = { result, options: { ...waiting, ...options } };
      return result.promise;
    }
    this.queued = undefined;
    this.sendingSucceeded = false;
    void this.held.calculate();
    // What waited was asked for after what is only tried again.
    result.resolve(this.exchange({ ...options, ...waiting }));
    return result.promise;
  }

  private async exchange(options: SendOptions): Promise<ServerCartAnswer> {
    const sent = this.changes.next(!!this.failures);
    const isBegun = !!this.serverCartId;
    let answer: ServerCartAnswer;
    try {
      const locals = await this.held.locals();
      // Nothing of a cart that was given up meanwhile goes into the next one.
      const ask = async () => (sent.isForgotten ? {} : this.request(sent, options, locals));
      answer = await (isBegun && !this.changes.areShared ? ask() : this.inTurn(sent, isBegun, ask));
      // An empty body says nothing of what was taken.
      if (!answer || typeof answer !== 'object') throw { statusCode: 0 };
      if (!sent.isForgotten) this.accept(answer, sent, options, locals);
    } catch (error) {
      if (error instanceof Error) console.error(error);
      this.changes.underway = undefined;
      if (!sent.isForgotten) this.recover(error as RequestError, sent, options);
      else if (this.queued) void this.send();
      throw error;
    }
    return this.finish(answer, sent, options);
  }

  /** Two tabs would add the same to a cart, or begin one each: there the second one joins the first one's. */
  private inTurn(sent: Sent, isBegun: boolean, ask: () => Promise<ServerCartAnswer>): Promise<ServerCartAnswer> {
    return inOneTab('cart', () => {
      const id = !isBegun && (this.serverCartId ?? storedCartId());
      if (id && !sent.isForgotten) {
        this.changes.putOff(sent);
        this.join(id);
      }
      return ask();
    });
  }

  private request(sent: Sent, options: SendOptions, locals: CartLocals): Promise<ServerCartAnswer> {
    const { changes } = sent;
    const { cartToDelete, mergeDeletedCart, paymentMethodId, originatedId, source, forceCreation } = options;
    const { timeTravel, trafficParams, serverCartId } = this;
    const isAsItIs = this.editOrderId || options.skipActiveProductsValidation ? true : undefined;
    const asked = {
      ...(cartToDelete && { deleteCart: cartToDelete, merge: !!mergeDeletedCart }),
      paymentMethodId,
      skipActiveProductsValidation: isAsItIs,
      excludeCouponValidation: isAsItIs,
    } satisfies Partial<ServerCartRequest>;
    const pricing = {
      timeTravel,
      deliveryProduct: locals.withDeliveryProduct || this.editOrderId ? true : undefined,
    } satisfies Partial<ServerCartRequest>;

    const apiOptions = { ...locals.apiOptions, id: 'qvServicesServerCart' };
    const loyalty = this.isLoyaltyDisabled ? undefined : locals.loyaltyClubIds;
    const url = '/v2/retailers/:rid/branches/:bid/carts';

    const reasons = [forceCreation, changes.length, this.changes.hasSuspects, ...Object.values(asked)];
    // How a cart is priced begins none before the shopper's own was asked for.
    const isPriced = Object.values(pricing).some(Boolean);
    const isToRead = !!locals.userId && !this.changes.isRead;
    if (!serverCartId && !reasons.some(Boolean) && (!isPriced || isToRead)) {
      if (!locals.userId) return Promise.resolve({});
      sent.hasMore ||= isPriced;
      return this.api.request({ url, params: { loyalty, trafficParams } }, apiOptions);
    }
    const area = this.chosenArea();
    const data: ServerCartRequest = {
      lines: changes.map(([, line]) => line),
      ...asked,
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
        method: serverCartId ? 'PATCH' : 'POST',
        url: serverCartId ? `${url}/${serverCartId}` : url,
        params: { loyalty },
        data,
      },
      apiOptions,
    );
  }

  private accept(answer: ServerCartAnswer, sent: Sent, options: SendOptions, locals: CartLocals): void {
    const { cart, otherCart, inactiveLines = [] } = answer;
    if (cart) {
      this.trafficParams = undefined;
      this.merge(cart, sent, options, locals);
    } else if (!this.serverCartId) {
      const gone = this.changes.unconfirmed(sent);
      this.held.drop([...gone].map(key => this.held.byKey[key]));
    }
    this.changes.noteRead(!!this.serverCartId);
    // The one that is about to take this one's place needn't be asked about.
    if (otherCart && otherCart.id !== this.nextCartId) {
      const next = (cartToDelete: number, merge?: boolean) =>
        this.send({ cartToDelete, mergeDeletedCart: merge, isChosen: true });
      if (otherCart.id === this.lostCartId) {
        // Once: should the server keep it all the same, the shopper decides.
        this.lostCartId = undefined;
        void next(otherCart.id, true);
      } else this.events.emit('cart.otherCart', { otherCart, next });
    }
    if (inactiveLines.length) {
      this.delete(inactiveLines.map(line => this.held.byKey[serverKey(line)]).filter(Boolean));
      const lines = inactiveLines
        .filter(line => !line.isTipLine)
        .map(({ retailerProductId: productId, text: name, product, isCase, isPseudo }) => {
          return { productId, name, product, isCase, isPseudo };
        });
      if (lines.length) this.events.emit('cart.lines.inactive', { lines });
    }
    this.held.addUp(locals);
  }

  private merge(cart: ServerCart, sent: Sent, options: SendOptions, locals: CartLocals): void {
    // At once: the next request may fail, and then the app start anew.
    storeCartId((this.serverCartId = cart.id));
    this.acceptData(cart);
    this.setEditOrder(cart.editOrderId);
    for (const key of sent.keys) if (this.held.byKey[key]) this.showChanged(this.held.byKey[key]);

    const isCouponPriceZero = this.config.retailer?.isCouponPriceZero;
    const { held, changes } = this;
    const { added, hasMore } = mergeLines(cart.lines, { held, changes, sent, locals, isCouponPriceZero });
    if (hasMore) sent.hasMore = true;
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

  private setEditOrder(id?: number | null): void {
    const isChange = !id !== !this.editOrderId;
    this.editOrderId = id || null;
    if (isChange) this.events.emit('cart.editOrderId.change', this.editOrderId);
  }

  private showChanged({ product: { id } }: CartLine): void {
    clearTimeout(this.changedProducts[id]);
    this.changedProducts[id] = setTimeout(() => delete this.changedProducts[id], SHOW_CHANGED_FOR);
  }

  private finish(
    answer: ServerCartAnswer,
    sent: Sent,
    options: SendOptions,
  ): ServerCartAnswer | Promise<ServerCartAnswer> {
    clearTimeout(this.failures?.timer);
    // That there is no cart yet says nothing of the request that failed to begin one.
    if (this.serverCartId || !sent.hasMore) this.failures = undefined;
    this.changes.underway = undefined;
    this.changes.noteTaken(sent);
    this.keep();
    if (this.queued || sent.hasMore) {
      const next = this.send(sent.hasMore ? ofLines(options) : {});
      return sent.hasMore ? next : answer;
    }
    this.sendingSucceeded = true;
    this.events.emit('cart.update.complete', Object.fromEntries([...sent.keys].map(key => [key, true])));
    if (answer.loyaltyPointsInfo) this.events.emit('cart.update.loyaltyPoints', answer.loyaltyPointsInfo);
    return answer;
  }

  /**
   * An outage passes: all is tried again, later and later. A refusal doesn't: the server says which lines it means, or
   * they are found by sending them singly, and the others go on without them.
   */
  private recover(error: RequestError | Aborted, sent: Sent, options: SendOptions): void {
    clearTimeout(this.failures?.timer);
    if (isOutage(error)) this.changes.mayCome(sent);
    if ('aborted' in error) return this.changes.giveBack(sent);
    const { statusCode = 0, response } = error;
    // Without an answer, a shopper's cart may have been begun all the same: it is asked for before another one is.
    if (statusCode <= 0 && !this.serverCartId && this.held.latest?.userId) this.changes.isRead = false;
    const named = refusedLines(error, sent);
    this.changes.giveBack(sent, new Set(named.map(({ key }) => key)));
    if (named.length) {
      this.tellRefused(named);
      if (!this.changes.isEmpty) void this.send(options);
      return;
    }
    const isUnknown = statusCode === 404 && response?.error === 'Cart not found';
    if (isUnknown || (statusCode === 403 && !sent.changes.length)) {
      const { serverCartId: id } = this;
      const again = () => this.tryLater(LOST_CART_AFTER, () => void this.loseCart(id, options).catch(again));
      return again();
    }
    const isPassing = isOutage({ statusCode });
    // A single failure of the server may be nobody's fault.
    const isDubious = !isPassing || (statusCode >= 500 && (!!this.failures || this.changes.hasSuspects));
    const [key, requestLine] = (isDubious && this.changes.suspect(sent, !isPassing)) || [];
    if (key) {
      this.tellRefused([{ key, requestLine, param: '', msg: (!isPassing && response?.error) || '' }]);
      void this.send();
    } else if (isPassing) this.tryLater(OUTAGE_AFTER, () => void this.send(options));
    else this.sendLess(sent, options);
  }

  /** The request was refused as a whole: without its changes, then without all else, it may be taken. */
  private sendLess({ changes }: Sent, options: SendOptions): void {
    const isLeast = !changes.length && !this.trafficParams && !Object.values(options).some(Boolean);
    this.failures = { count: isLeast ? 1 : 0 };
    if (isLeast) return;
    if (!changes.length) this.trafficParams = undefined;
    void this.send(changes.length ? ofLines(options) : {});
  }

  /** Refused lines are sent again once they change. */
  private tellRefused(lines: RefusedLine[]): void {
    this.failures = undefined;
    this.sendingSucceeded = true;
    const errors = lines.map(({ key, ...error }) => ({ ...error, line: this.held.byKey[key!] }));
    this.events.emit('cart.lines.error', { errors });
  }

  private tryLater(first: number, again: () => void): void {
    const count = (this.failures?.count ?? 0) + 1;
    const delay = count > 5 ? 120_000 : count > 4 ? 60_000 : count > 3 ? 30_000 : first;
    this.failures = { count, again, timer: setTimeout(again, delay) };
  }

  /**
   * Another cart takes what this one hadn't sent, but for what has been ordered: perhaps on another device. There it may
   * also have been merged into the one that the shopper now has, so that one is asked for before one is begun.
   */
  private async loseCart(cartId?: number, asked: SendOptions = {}): Promise<void> {
    // On another device the shopper has chosen at the same time: the other cart is all that is left.
    const options = asked.isChosen ? ofLines(asked) : asked;
    // Whose login has ended hears of it now, and not once a guest's cart has taken more.
    const order = cartId === this.serverCartId ? await this.findOrder(cartId!) : undefined;
    if (cartId !== this.serverCartId) return void this.send(options);
    if (order) {
      this.held.drop([...this.changes.unconfirmed({ keys: new Set() })].map(key => this.held.byKey[key]));
      return this.events.emit('cart.ordered', { cartId: cartId!, ...order });
    }
    if (storedCartId() === this.serverCartId) forgetCartId();
    this.lostCartId = this.serverCartId;
    this.serverCartId = undefined;
    if (!this.editOrderId && this.held.latest?.userId) this.changes.join();
    void this.send(options);
  }

  private chosenArea(): Area | undefined {
    try {
      return this.chosen.getBranchArea();
    } catch {
      return undefined;
    }
  }
}

/** What the next request is to carry besides the changes, and what all who asked for it wait for. */
interface Asked {
  result: Deferred<ServerCartAnswer>;
  options: SendOptions;
}
