import { inject } from '@angular/core';
import { Api } from '../frame/api/api';
import { isOutage } from '../frame/api/outage';
import type { Aborted, RequestError } from '../frame/api/types';
import type { Area } from '../frame/config/types';
import { inOneTab } from '../frame/one-tab';
import { Root } from '../frame/root';
import { clearGifts } from './cart-lines';
import { Changes, RefusedLine, Sent, ofLines, refusedLines } from './changes';
import { priceLine } from './price';
import { serverKey } from './server-line';
import { initCart, storedCartId } from './stored-cart';
import { trafficParams } from './traffic-params';
import type {
  CartLine,
  CartLocals,
  SaveOptions,
  SendOptions,
  ServerCartAnswer,
  ServerCartRequest,
  TimeTravel,
} from './types';

type Timer = ReturnType<typeof setTimeout>;

const SEND_AFTER = 500;
const LOST_CART_AFTER = 500;
const OUTAGE_AFTER = 2500;
/** After so many failures in a row the shopper is told. */
const MANY = 3;

/** The cart engine: the lines, kept in step with the server's cart. One request at a time; changes made meanwhile wait. */
export abstract class QvCartService extends Changes {
  private readonly api = inject(Api);
  protected readonly root = inject(Root);

  /** False from the start of a send until all is answered. */
  sendingSucceeded = false;
  /** When the server prices the cart for. */
  timeTravel?: TimeTravel;

  private isLoyaltyDisabled = false;
  private trafficParams = trafficParams(document.referrer, location);
  private toPrice?: CartLine[];
  private saved?: Later<ServerCartAnswer>;
  private sendTimer?: Timer;
  private queued?: { result: Later<ServerCartAnswer>; options: SendOptions };
  /** Since the last success. Without `again` nothing more is tried by itself. */
  private failures?: { count: number; timer?: Timer; again?: () => void };
  /** Of a shopper whose login ended without a logout: another was begun with its lines, and takes it over after the next login. */
  private lostCartId?: number;

  constructor() {
    super();
    initCart(this);
    this.readUnsent();
    void this.send();
    this.listen();
    addEventListener('pagehide', () => this.keepUnsent());
    document.addEventListener('visibilitychange', () => document.hidden && this.keepUnsent());
    addEventListener('storage', event => this.joinTab(event));
    addEventListener('online', () => this.failures?.again && this.tryAgain());
  }

  /** The server's cart can't be had for a while; `tryAgain` doesn't wait for the next try. */
  get isStuck(): boolean {
    const { count = 0, again } = this.failures ?? {};
    return count >= MANY || (!!count && !again);
  }

  tryAgain(): void {
    if (this.underway) return;
    clearTimeout(this.failures?.timer);
    (this.failures?.again ?? (() => void this.send()))();
  }

  override save(options: SaveOptions = {}): Promise<ServerCartAnswer> {
    const { withoutServer, affectedLines = [], locals, ...sending } = options;
    const lines = withoutServer ? [] : affectedLines;
    if (locals) this.price(lines, locals);
    else this.priceSoon(lines);
    if (withoutServer) return Promise.resolve({});

    const saved = (this.saved ??= later());
    clearTimeout(this.sendTimer);
    this.sendTimer = setTimeout(() => {
      this.saved = undefined;
      saved.resolve(this.send(sending));
    }, SEND_AFTER);
    return saved.promise;
  }

  /** Once for all saves that wait for the settings together. */
  private priceSoon(lines: CartLine[]): void {
    if (this.toPrice) return void this.toPrice.push(...lines);
    const toPrice = (this.toPrice = [...lines]);
    const price = (locals?: CartLocals) => {
      this.toPrice = undefined;
      if (locals) this.price(toPrice, locals);
    };
    this.locals().then(price, () => price());
  }

  /** The server's promotions come back with its answer. */
  private price(lines: CartLine[], locals: CartLocals): void {
    for (const line of lines) {
      clearGifts(line);
      priceLine(line, locals);
    }
    void this.calculate(locals);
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
    while (this.underway && cartId !== this.serverCartId) await new Promise(resolve => setTimeout(resolve, 100));
    if (cartId === this.serverCartId) return {};
    const cartToDelete = this.serverCartId;
    void this.clear(true);
    this.serverCartId = cartId;
    return this.send({ cartToDelete, mergeDeletedCart: merge });
  }

  /** Empties the cart. `forgetCart` also leaves the server's cart as it is and starts anew. */
  clear(forgetCart?: boolean): Promise<ServerCartAnswer> {
    this.take(Object.values(this.lines), true);
    this.events.emit('cartCleared', this.serverCartId);
    if (forgetCart) this.forget();
    return this.save();
  }

  private forget(): void {
    this.serverCartId = this.timeTravel = undefined;
    localStorage.removeItem('serverCartId');
    clearTimeout(this.failures?.timer);
    this.failures = undefined;
    this.takeServerData({});
    this.forgetChanges();
    this.setEditOrder(null);
  }

  /** Another tab has begun a cart: a second one would take its place at the next start. */
  private joinTab({ key, newValue }: StorageEvent): void {
    if (key !== 'serverCartId' || this.serverCartId || !Number(newValue)) return;
    this.join(Number(newValue));
    void this.send();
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
    const result = this.queued?.result ?? later<ServerCartAnswer>();
    if (this.underway) {
      this.queued = { result, options };
      return result.promise;
    }
    this.queued = undefined;
    this.sendingSucceeded = false;
    void this.calculate();
    result.resolve(this.exchange(options));
    return result.promise;
  }

  private async exchange(options: SendOptions): Promise<ServerCartAnswer> {
    const sent = (this.underway = this.takeChanges(!!this.failures));
    let answer: ServerCartAnswer;
    try {
      const locals = await this.locals();
      const ask = () => this.request(sent, options, locals);
      answer = await (this.serverCartId ? ask() : this.begin(sent, ask));
      // An empty body says nothing of what was taken.
      if (!answer || typeof answer !== 'object') throw { statusCode: 0 };
      if (!sent.isForgotten) this.accept(answer, sent, options, locals);
    } catch (error) {
      if (error instanceof Error) console.error(error);
      this.underway = undefined;
      if (!sent.isForgotten) this.recover(error as RequestError, sent, options);
      else if (this.queued) void this.send(this.queued.options);
      throw error;
    }
    return this.finish(answer, sent, options);
  }

  /** Two tabs of a visitor would begin a cart each. The second one joins the first one's. */
  private begin(sent: Sent, ask: () => Promise<ServerCartAnswer>): Promise<ServerCartAnswer> {
    return inOneTab('cart', () => {
      const id = this.serverCartId ?? storedCartId();
      if (id && !sent.isForgotten) {
        this.giveBack(sent);
        this.join(id);
        Object.assign(sent, {
          changes: [],
          keys: new Set(),
          absent: {},
          hasMore: !!sent.changes.length || sent.hasMore,
        });
      }
      return ask();
    });
  }

  private request({ changes }: Sent, options: SendOptions, locals: CartLocals): Promise<ServerCartAnswer> {
    const { cartToDelete, mergeDeletedCart, paymentMethodId, originatedId, source, forceCreation } = options;
    const { timeTravel, trafficParams, serverCartId } = this;
    const isAsItIs = this.editOrderId || options.skipActiveProductsValidation ? true : undefined;
    const decisive = {
      ...(cartToDelete && { deleteCart: cartToDelete, merge: !!mergeDeletedCart }),
      paymentMethodId,
      skipActiveProductsValidation: isAsItIs,
      excludeCouponValidation: isAsItIs,
      timeTravel,
      deliveryProduct: locals.withDeliveryProduct || this.editOrderId ? true : undefined,
    } satisfies Partial<ServerCartRequest>;

    const loadingElement = locals.apiOptions?.loadingElement;
    const apiOptions = { ...locals.apiOptions, id: 'qvServicesServerCart', loadingElement };
    const loyalty = this.isLoyaltyDisabled ? undefined : locals.loyaltyClubIds;
    const url = '/v2/retailers/:rid/branches/:bid/carts';

    const hasReason = forceCreation || changes.length || this.hasSuspects || Object.values(decisive).some(Boolean);
    if (!serverCartId && !hasReason) {
      if (!locals.userId) return Promise.resolve({});
      return this.api.request({ url, params: { loyalty, trafficParams } }, apiOptions);
    }
    const area = this.chosenArea();
    const data: ServerCartRequest = {
      lines: changes.map(([, line]) => line),
      ...decisive,
      originatedId,
      trafficParams,
      source,
      deliveryProduct_Id: area?.deliveryProduct_Id,
      deliveryType: area?.deliveryTypeId,
      couponRedemptions: this.root.couponRedemptions,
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
      this.loyaltyPointsInfo = answer.loyaltyPointsInfo;
      this.trafficParams = undefined;
      if (this.merge(cart, sent.keys, locals, options.cartLinesAddAlreadyFired)) sent.hasMore = true;
    } else if (!this.serverCartId) {
      this.drop(this.unconfirmed(sent.keys));
      this.onTop.clear();
    }
    this.isRead = true;
    if (otherCart) {
      const next = (cartToDelete: number, merge?: boolean) => this.send({ cartToDelete, mergeDeletedCart: merge });
      if (otherCart.id === this.lostCartId) {
        // Once: should the server keep it all the same, the shopper decides.
        this.lostCartId = undefined;
        void next(otherCart.id, true);
      } else this.events.emit('cart.otherCart', { otherCart, next });
    }
    if (inactiveLines.length) {
      const stored = inactiveLines.map(line => this.lines[serverKey(line)]).filter(Boolean);
      this.take(stored, true);
      const lines = inactiveLines
        .filter(line => !line.isTipLine)
        .map(({ retailerProductId: productId, text: name, product, isCase, isPseudo }) => {
          return { productId, name, product, isCase, isPseudo };
        });
      if (lines.length) this.events.emit('cart.lines.inactive', { lines });
    }
    void this.calculate(locals);
  }

  private finish(
    answer: ServerCartAnswer,
    sent: Sent,
    options: SendOptions,
  ): ServerCartAnswer | Promise<ServerCartAnswer> {
    clearTimeout(this.failures?.timer);
    // That there is no cart yet says nothing of the request that failed to begin one.
    if (this.serverCartId || !sent.hasMore) this.failures = undefined;
    this.underway = undefined;
    this.clearSuspicion(sent);
    this.keepUnsent();
    if (this.queued || sent.hasMore) {
      const next = this.send(this.queued?.options ?? ofLines(options));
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
    if (isOutage(error)) this.unanswered.add(Object.fromEntries(sent.changes));
    if ('aborted' in error) return this.giveBack(sent);
    const { statusCode = 0, response } = error;
    // Without an answer, a shopper's cart may have been begun all the same: it is asked for before another one is.
    if (statusCode <= 0 && !this.serverCartId && this.latest?.userId) this.isRead = false;
    const named = refusedLines(error, sent);
    this.giveBack(sent, new Set(named.map(({ key }) => key)));
    if (named.length) {
      this.tellRefused(named);
      if (this.hasChanges) void this.send(options);
      return;
    }
    const isUnknown = statusCode === 404 && response?.error === 'Cart not found';
    if (isUnknown || (statusCode === 403 && !sent.changes.length)) {
      const cartId = this.serverCartId;
      return this.tryLater(LOST_CART_AFTER, () => {
        if (this.serverCartId === cartId) this.loseCart();
        void this.send(options);
      });
    }
    const isPassing = isOutage({ statusCode });
    // A single failure of the server may be nobody's fault.
    const isDubious = !isPassing || (statusCode >= 500 && (!!this.failures || this.hasSuspects));
    const [key, requestLine] = (isDubious && this.suspect(sent, !isPassing)) || [];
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
    const errors = lines.map(({ key, ...error }) => ({ ...error, line: this.lines[key!] }));
    this.events.emit('cart.lines.error', { errors });
  }

  private tryLater(first: number, again: () => void): void {
    const count = (this.failures?.count ?? 0) + 1;
    const delay = count > 5 ? 120_000 : count > 4 ? 60_000 : count > 3 ? 30_000 : first;
    this.failures = { count, again, timer: setTimeout(again, delay) };
  }

  private loseCart(): void {
    if (storedCartId() === this.serverCartId) localStorage.removeItem('serverCartId');
    this.lostCartId = this.serverCartId;
    this.serverCartId = undefined;
  }

  private chosenArea(): Area | undefined {
    try {
      return this.config.getBranchArea();
    } catch {
      return undefined;
    }
  }
}

/** A promise that is settled from outside. What it fails with concerns only who waits for it. */
interface Later<T> {
  promise: Promise<T>;
  resolve: (value: T | Promise<T>) => void;
}

function later<T>(): Later<T> {
  let resolve!: Later<T>['resolve'];
  const promise = new Promise<T>(settle => (resolve = settle));
  promise.catch(() => undefined);
  return { promise, resolve };
}
