import { inject } from '@angular/core';
import { Api } from '../frame/api/api';
import type { Aborted, RequestError } from '../frame/api/types';
import type { Area } from '../frame/config/types';
import { Root } from '../frame/root';
import { clearGifts } from './cart-lines';
import { MergedLines } from './merged-lines';
import { priceLine } from './price';
import { serverKey, serverLine } from './server-line';
import { initCart, keepUnsent, readUnsent } from './stored-cart';
import { trafficParams } from './traffic-params';
import type {
  CartLine,
  CartLocals,
  LineError,
  RequestLines,
  SaveOptions,
  SendOptions,
  ServerCartAnswer,
  ServerCartRequest,
  TimeTravel,
} from './types';

/** What one request carried. */
interface Sent {
  lines: [key: string, line: RequestLines[string]][];
  /** Of changed lines that are in the cart. */
  keys: Set<string>;
  absent: RequestLines;
  /** The cart was given up meanwhile: a late answer doesn't bring it back. */
  isForgotten?: boolean;
}

type Timer = ReturnType<typeof setTimeout>;

const SEND_AFTER = 500;
const LOST_CART_AFTER = 500;
const NO_ANSWER_AFTER = 2500;
/** None at all, or a gateway that says that it got none. */
const NO_ANSWER = [-1, 0, 502, 503, 504];

/** The cart engine: the lines, kept in step with the server's cart. One request at a time; changes made meanwhile wait. */
export abstract class QvCartService extends MergedLines {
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
  /** The request on its way. */
  private underway?: Sent;
  private queued?: { result: Later<ServerCartAnswer>; options: SendOptions };
  private retry?: { count: number; timer?: Timer };

  constructor() {
    super();
    initCart(this);
    const { lines, isEdit } = readUnsent(this.serverCartId);
    // The shopper may have a cart that this device doesn't know yet.
    if (!this.serverCartId && Object.keys(lines).length) void this.send();
    this.absent = lines;
    void this.send({ skipActiveProductsValidation: isEdit });
    this.listen();
    addEventListener('pagehide', () => this.keepUnsent());
    document.addEventListener('visibilitychange', () => document.hidden && this.keepUnsent());
    addEventListener('storage', event => this.joinTab(event));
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
    if (this.underway) this.underway.isForgotten = true;
    this.serverCartId = this.timeTravel = undefined;
    this.absent = {};
    this.changed.clear();
    clearTimeout(this.retry?.timer);
    this.takeServerData({});
    this.keepUnsent();
    this.setEditOrder(null);
  }

  /** Another tab has begun a cart: a second one would take its place at the next start. */
  private joinTab({ key, newValue }: StorageEvent): void {
    if (key !== 'serverCartId' || this.serverCartId || !Number(newValue)) return;
    this.serverCartId = Number(newValue);
    void this.send();
  }

  /** Notes what the server hasn't confirmed, for a start after which nothing else knows of it. */
  private keepUnsent(): void {
    const { underway, absent, serverCartId: cartId, editOrderId } = this;
    const sent = underway && !underway.isForgotten ? underway.lines : [];
    const lines = { ...Object.fromEntries(sent), ...absent, ...Object.fromEntries(this.changedLines()) };
    keepUnsent({ cartId, lines, isEdit: !!editOrderId });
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
    const sent = (this.underway = this.takeChanges());
    try {
      const locals = await this.locals();
      const answer = await this.request(sent, options, locals);
      if (!sent.isForgotten) this.accept(answer, sent, options, locals);
      this.finish(answer, sent);
      return answer;
    } catch (error) {
      if (error instanceof Error) console.error(error);
      this.underway = undefined;
      if (!sent.isForgotten) this.recover(error as RequestError, sent, options);
      else if (this.queued) void this.send(this.queued.options);
      throw error;
    }
  }

  private takeChanges(): Sent {
    const changed = this.changedLines();
    const { absent } = this;
    this.changed.clear();
    this.absent = {};
    return { lines: [...changed, ...Object.entries(absent)], keys: new Set(changed.map(([key]) => key)), absent };
  }

  /** In the order of the lines, which decides what a limit of the server hits. */
  private changedLines(): Sent['lines'] {
    const changed = Object.entries(this.lines).filter(([key]) => this.changed.has(key));
    return changed.map(([key, line]) => [key, serverLine(line)]);
  }

  private request({ lines }: Sent, options: SendOptions, locals: CartLocals): Promise<ServerCartAnswer> {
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

    if (!forceCreation && !serverCartId && !lines.length && !Object.values(decisive).some(Boolean)) {
      if (!locals.userId) return Promise.resolve({});
      return this.api.request({ url, params: { loyalty, trafficParams } }, apiOptions);
    }
    const area = this.chosenArea();
    const data: ServerCartRequest = {
      lines: lines.map(([, line]) => line),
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
      this.merge(cart, sent.keys, locals, options.cartLinesAddAlreadyFired);
    } else if (!this.serverCartId) {
      this.drop(this.unconfirmed(sent.keys));
    }
    if (otherCart) {
      const next = (cartToDelete: number, merge?: boolean) => this.send({ cartToDelete, mergeDeletedCart: merge });
      this.events.emit('cart.otherCart', { otherCart, next });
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

  private finish(answer: ServerCartAnswer, sent: Sent): void {
    clearTimeout(this.retry?.timer);
    this.retry = undefined;
    this.underway = undefined;
    this.keepUnsent();
    if (this.queued) {
      void this.send(this.queued.options);
      return;
    }
    this.sendingSucceeded = true;
    this.events.emit('cart.update.complete', Object.fromEntries([...sent.keys].map(key => [key, true])));
    if (answer.loyaltyPointsInfo) this.events.emit('cart.update.loyaltyPoints', answer.loyaltyPointsInfo);
  }

  /** Puts back what wasn't taken, but for lines that the server refuses, and tries again where that may help. */
  private recover(error: RequestError | Aborted, sent: Sent, options: SendOptions): void {
    const refused = 'aborted' in error ? new Set<string>() : this.tellErrors(error, sent);
    for (const [key, line] of Object.entries(sent.absent)) {
      if (!refused.has(key) && !this.lines[key]) this.absent[key] = line;
    }
    for (const key of sent.keys) {
      if (!refused.has(key) && this.lines[key]) this.changed.add(key);
    }
    clearTimeout(this.retry?.timer);
    this.retry ??= { count: 0 };
    if ('aborted' in error) return;

    const { statusCode = 0, response } = error;
    const lostCart = statusCode === 403 || (statusCode === 404 && response?.error === 'Cart not found');
    if (lostCart || NO_ANSWER.includes(statusCode)) {
      this.retry.count++;
      const cartId = this.serverCartId;
      const again = () => {
        if (lostCart && this.serverCartId === cartId) this.serverCartId = undefined;
        void this.send(options);
      };
      this.retry.timer = setTimeout(again, this.retryDelay(lostCart ? LOST_CART_AFTER : NO_ANSWER_AFTER));
    } else if (refused.size && (this.changed.size || Object.keys(this.absent).length)) {
      // The rest of a request that was refused for some of its lines.
      void this.send(options);
    }
  }

  /** Tells of lines that the server refused; answers their keys. They are sent again once they change. */
  private tellErrors({ response }: RequestError, { lines }: Sent): Set<string> {
    const refused = new Set<string>();
    const errors: LineError[] = [];
    for (const error of Object.values(response?.errors ?? {}) as LineError[]) {
      const [, index] = /^lines\[(\d+)\]/.exec(error?.param) ?? [];
      if (!index) continue;
      const [key, requestLine] = lines[Number(index)] ?? [];
      if (key) refused.add(key);
      errors.push({ ...error, line: this.lines[key!], requestLine });
    }
    if (errors.length) {
      this.sendingSucceeded = true;
      this.events.emit('cart.lines.error', { errors });
    }
    return refused;
  }

  private retryDelay(first: number): number {
    const { count } = this.retry!;
    return count > 5 ? 120_000 : count > 4 ? 60_000 : count > 3 ? 30_000 : first;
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
