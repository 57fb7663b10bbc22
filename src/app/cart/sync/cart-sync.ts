import { DestroyRef, Injectable, inject } from '@angular/core';
import { isOutage } from '../../frame/api/outage';
import type { RequestError } from '../../frame/api/types';
import { type Deferred, deferred } from '../../frame/deferred';
import { Session } from '../../account/session';
import { Events } from '../../frame/events';
import { storedNameOf } from '../../frame/kept';
import { runExclusively, isUnderway } from '../../frame/one-tab';
import { quietly } from '../../frame/quietly';
import { wait } from '../../frame/wait';
import { onReturnOrReconnect } from '../../frame/when-back';
import { CartLines } from '../cart-lines';
import { PLACING } from '../paying';
import { FIND_ORDER, MAY_JOIN_EDIT, type OrderedCart } from '../ordered-cart';
import type { OtherCart, SaveOptions, SendOptions, ServerCartAnswer } from '../types';
import { CartExchange } from './cart-exchange';
import type { Sent } from './changes';
import { unsentBeyondOrder, orderedQuantities } from './joining';
import { type RefusedLine, lineOptions, refusedLines } from './refusal';
import { serverKey } from './server-line';
import { CART_ID_KEY, forgetCartId, storeCartId, storedCartId } from './stored-cart';
import { adoptAndStoreUnsent, restoreUnsent, restoreSetAside } from './unsent';

type Timer = ReturnType<typeof setTimeout>;

const SEND_AFTER = 500;
const LOST_CART_AFTER = 500;
const OUTAGE_AFTER = 2500;
/** After this many failures in a row, the app tells the shopper that the cart can't be reached. */
const MANY = 3;

/**
 * Keeps the lines in sync with the back end's cart: decides when to send a request, and handles failures. Requests are
 * sent one at a time; changes made meanwhile go into the next one. Code that changes lines has to call `save`
 * afterwards. Code that deletes lines calls `CartExchange.deleteLines` first.
 */
@Injectable({ providedIn: 'root' })
export class CartSync {
  private readonly events = inject(Events);
  private readonly findOrder = inject(FIND_ORDER);
  private readonly held = inject(CartLines);
  private readonly mayJoinEdit = inject(MAY_JOIN_EDIT);
  private readonly server = inject(CartExchange);
  private readonly session = inject(Session);
  readonly changes = this.server.changes;

  /** How often the cart was emptied. Code that adds lines after an `await` drops them if this number has changed. */
  timesEmptied = 0;

  /** The request that `save` has scheduled. It is sent when `sendTimer` fires, or by an earlier call of `init`. */
  private saved?: Asked;
  private sendTimer?: Timer;
  /** The request to send after the current one. */
  private queued?: Asked;
  /** The failures since the last success. Without `again`, no retry is scheduled. */
  private failures?: Failures;
  /**
   * The id of a cart that this device can't use any more, usually because the login has ended. If a later response says
   * that the shopper still has that cart, it is merged into the current one.
   */
  private lostCartId?: number;
  /** The id of the cart that is about to replace the current one. */
  private nextCartId?: number;
  /** Keys of the lines that the back end has accepted since "cart.update.complete" was last emitted. */
  private arrived: Record<string, true> = {};
  /**
   * Whether "cart.checked" has to follow the next "cart.update.complete", because a request with `isPress` has
   * succeeded: the shopper has changed the cart, or is placing an order.
   */
  private isPressTaken = false;

  constructor() {
    this.restoreAndSend();
    const keep = () => this.storeUnsent();
    addEventListener('pagehide', keep);
    inject(DestroyRef).onDestroy(() => removeEventListener('pagehide', keep));
    addEventListener('pageshow', ({ persisted }) => persisted && this.restoreAndSend());
    document.addEventListener('visibilitychange', () => document.hidden && keep());
    addEventListener('storage', event => this.useCartOfTab(event));
    onReturnOrReconnect(() => this.syncOnReturn());
    // Has to be registered before the listeners that send the cart after a login.
    this.events.on('login', () => this.restoreSetAside());
    this.events.on('logout', () => (this.changes.owner = undefined));
  }

  /**
   * Restores the cart id and the unsent changes that are stored on the device. This is repeated when the browser's
   * "back" shows this page again, because later pages may have sent those changes, and stored new ones.
   */
  private restoreAndSend(): void {
    this.changes.owner = this.shopperId;
    this.server.cartId = storedCartId();
    restoreUnsent(this.changes, this.server.cartId);
    this.restoreSetAside();
    void this.sendOrQueue();
  }

  /** Restores the changes that were set aside until this shopper's next login. */
  private restoreSetAside(): void {
    this.changes.owner = this.shopperId;
    const cartId = restoreSetAside(this.changes, this.server.cartId);
    if (cartId && cartId !== this.server.cartId) storeCartId((this.server.cartId = cartId));
  }

  private get shopperId(): number | undefined {
    return this.session.getUserLoginData()?.uid;
  }

  /**
   * Whether no request is in progress, and none for this cart has failed since the last success. Unlike with
   * `isSynced`, changes may still be waiting to be sent.
   */
  get sendingSucceeded(): boolean {
    return !this.changes.underway && !this.failures;
  }

  /** Whether no request is in progress, and no retry is scheduled. The last request may have been refused. */
  get isIdle(): boolean {
    return !this.changes.underway && !this.failures?.again;
  }

  /** Whether the back end has the cart as it is here, and no request is scheduled, in progress or failed. */
  get isSynced(): boolean {
    return this.sendingSucceeded && !this.saved && !this.queued && this.changes.isEmpty;
  }

  /**
   * Whether requests have failed `MANY` times in a row, or the last one has failed and won't be retried automatically.
   * The shopper can then retry with `tryAgain`.
   */
  get isStuck(): boolean {
    const { count = 0, again } = this.failures ?? {};
    return count >= MANY || (!!count && !again);
  }

  tryAgain(): void {
    if (this.changes.underway) return;
    clearTimeout(this.failures?.timer);
    if (this.failures?.again) this.failures.again();
    else quietly(this.init());
  }

  /**
   * Reads the cart and sends waiting changes when the shopper returns to the app or is online again, because other
   * devices may have changed the cart.
   */
  private async syncOnReturn(): Promise<void> {
    this.changes.known.markOutdated();
    if (this.failures?.again) {
      // Resets the count, so that the next retry comes soon if this one fails, too.
      this.failures.count = 0;
      this.tryAgain();
      // While an order is being placed, its cart may already be gone. The code that places the order handles that.
    } else if (!(await isUnderway(PLACING))) quietly(this.init());
  }

  /**
   * Call this when the shopper has changed something. Updates prices and totals, and sends the changes half a second
   * after the last call. The back end may then also remove products that are no longer sold. To prevent that, set
   * `isPress` to false.
   */
  save(options: SaveOptions = {}): Promise<ServerCartAnswer> {
    const { affectedLines = [], locals, ...sending } = options;
    this.changes.markChanged(affectedLines);
    if (locals) this.held.price(affectedLines, locals);
    else this.held.priceOnceLoaded(affectedLines);

    const saved = (this.saved ??= { result: deferred(), options: {} });
    Object.assign(saved.options, { isPress: true }, sending);
    clearTimeout(this.sendTimer);
    this.sendTimer = setTimeout(() => void this.init(), SEND_AFTER);
    // Reads the cart before `sendTimer` fires, so that the changes can be merged with those of other devices.
    if (this.changes.mustRead && this.sendingSucceeded) quietly(this.sendOrQueue());
    return saved.result.promise;
  }

  /** Sends the changes now, or right after the current request. Without changes, only reads the cart. */
  init(options?: SendOptions): Promise<ServerCartAnswer> {
    const { saved } = this;
    clearTimeout(this.sendTimer);
    this.saved = undefined;
    const answer = this.sendOrQueue({ ...saved?.options, ...options });
    saved?.result.resolve(answer);
    return answer;
  }

  async createCart(): Promise<ServerCartAnswer> {
    return this.server.cartId ? {} : this.sendOrQueue({ forceCreation: true });
  }

  /**
   * Switches to another cart in the back end and deletes the current one. With `merge`, moves the current lines there
   * first.
   */
  async replaceCart(cartId: number, merge?: boolean): Promise<ServerCartAnswer> {
    this.nextCartId = cartId;
    // Sends all changes first, because `switchToCart` drops them, and the back end can only merge what it has.
    const isSent = this.changes.isEmpty || (await quietly(this.init()));
    while (this.changes.underway && cartId !== this.server.cartId) await wait(100);
    this.nextCartId = undefined;
    // If the request has failed, stays with the current cart. A later response then offers the other one.
    if (cartId === this.server.cartId || !isSent) return {};
    return this.switchToCart(cartId, { cartToDelete: this.server.cartId, mergeDeletedCart: merge });
  }

  /**
   * Switches to another cart in the back end at once, and drops unsent changes. Lines added later go into the other
   * cart.
   */
  switchToCart(cartId: number, options?: SendOptions): Promise<ServerCartAnswer> {
    void this.clear(true);
    storeCartId((this.server.cartId = cartId));
    return this.sendOrQueue(options);
  }

  /** Empties the cart. With `forgetCart`, the back end's cart keeps its lines, and this device stops using it. */
  clear(forgetCart?: boolean): Promise<ServerCartAnswer> {
    this.timesEmptied++;
    this.server.deleteLines(this.held.all);
    this.changes.markAllDeleted();
    this.events.emit('cartCleared', this.server.cartId);
    if (forgetCart) this.stopUsingCart();
    // After `forgetCart`, this request may find another cart of the shopper, in which nothing must change. With
    // `isPress`, the back end would remove products from it that are no longer sold.
    return this.save({ isPress: !forgetCart });
  }

  /**
   * Call this if another device is editing an order in the back end's cart, and this device doesn't join the edit. The
   * next requests replace the lines of the back end's cart with those on this device, so that the products of the order
   * aren't ordered again. If the quantities of the order are given as `ordered`, other products stay in the back end's
   * cart.
   */
  replaceServerLines(ordered?: OrderedCart['quantities']): void {
    this.changes.replaceServerLines(ordered);
    this.storeUnsent();
  }

  private stopUsingCart(): void {
    clearTimeout(this.failures?.timer);
    this.failures = undefined;
    for (const asked of [this.saved, this.queued]) if (asked) asked.options = {};
    this.server.stopUsingCart();
    this.storeUnsent();
  }

  private storeUnsent(): void {
    // If a guest has logged in in another tab, the changes belong to that shopper now.
    this.changes.owner ??= this.shopperId;
    adoptAndStoreUnsent(this.changes, this.server.cartId);
  }

  /** Uses the cart that another tab has created, because the device stores only one cart id. */
  private useCartOfTab({ key, newValue }: StorageEvent): void {
    if (key !== storedNameOf(CART_ID_KEY) || this.server.cartId || !Number(newValue)) return;
    this.useCart(Number(newValue));
    void this.sendOrQueue();
  }

  private useCart(cartId: number): void {
    this.server.cartId = cartId;
    this.changes.known.requireReading();
  }

  /** Turns the prices of the shopper's loyalty clubs off, or on again. Returns whether they are off. */
  disableLoyalty(flag?: boolean): boolean {
    if (flag !== undefined && flag !== this.server.isLoyaltyDisabled) {
      this.server.isLoyaltyDisabled = flag;
      this.events.emit('cart.disableLoyalty.change', { value: flag });
      void this.save();
    }
    return this.server.isLoyaltyDisabled;
  }

  private sendOrQueue(options: SendOptions = {}): Promise<ServerCartAnswer> {
    const { result, options: waiting } = this.queued ?? { result: deferred<ServerCartAnswer>() };
    if (this.changes.underway) {
      this.queued = { result, options: { ...waiting, ...options } };
      return result.promise;
    }
    this.queued = undefined;
    void this.held.recalculateTotals();
    // The options of the queued request win, because `options` may come from an older request that has failed.
    result.resolve(this.sendAndApply({ ...this.failures?.options, ...options, ...waiting }));
    return result.promise;
  }

  private async sendAndApply(options: SendOptions): Promise<ServerCartAnswer> {
    const sent = this.changes.takeNextRequest(!!this.failures);
    const isBegun = !!this.server.cartId;
    const wasForOrder = this.changes.isForOrder;
    let answer: ServerCartAnswer;
    try {
      const locals = await this.held.loadLocals();
      const ask = async (): Promise<ServerCartAnswer> => {
        // If this device has stopped using the cart, its changes must not go into the next one.
        if (sent.isForgotten) return {};
        const answered = await this.server.sendOrFindCart(sent, options, locals);
        // A response without a body doesn't confirm that the changes were saved.
        if (!answered || typeof answered !== 'object') throw { statusCode: 0 };
        return answered;
      };
      answer = await (isBegun && !this.changes.additions.hasAny ? ask() : this.requestInOneTab(sent, isBegun, ask));
      if (!sent.isForgotten) answer = await this.resolveForeignEdit(answer, sent, wasForOrder, ask);
      if (!sent.isForgotten) {
        this.server.applyResponse(answer, sent, options, locals);
        this.mergeOrOfferCart(answer.otherCart);
      }
    } catch (error) {
      if (error instanceof Error) console.error(error);
      this.changes.underway = undefined;
      if (!sent.isForgotten) this.handleFailure(error as RequestError, sent, options);
      else if (this.queued) void this.sendOrQueue();
      throw error;
    }
    return this.finishExchange(answer, sent, options);
  }

  /** Keeps two tabs from sending the same changes or creating two carts. The second tab uses the first one's cart. */
  private requestInOneTab(
    sent: Sent,
    isBegun: boolean,
    ask: () => Promise<ServerCartAnswer>,
  ): Promise<ServerCartAnswer> {
    return runExclusively('cart', () => {
      const id = !isBegun && (this.server.cartId ?? storedCartId());
      if (id && !sent.isForgotten) {
        this.changes.postpone(sent);
        this.useCart(id);
      }
      return ask();
    });
  }

  /**
   * Checks whether the response says that an order is being edited in this cart, and this device doesn't know it yet.
   * Another device may have begun the edit, or this one before a reload. If so, `mayJoinEdit` decides whether this
   * device joins the edit. If it doesn't, returns a response that doesn't mention the edit.
   */
  private async resolveForeignEdit(
    answer: ServerCartAnswer,
    sent: Sent,
    wasForOrder: boolean,
    ask: () => Promise<ServerCartAnswer>,
  ): Promise<ServerCartAnswer> {
    const { cart } = answer;
    const { cartId, editOrderId } = this.server;
    // If an edit has begun or ended here since the request was sent, the response's `editOrderId` is out of date.
    if (cart && wasForOrder !== this.changes.isForOrder) return { ...answer, cart: { ...cart, editOrderId } };
    const isNew = !!cart?.editOrderId && cart.editOrderId !== editOrderId;
    // If `mayJoinEdit` fails, the whole request counts as failed. It is then retried, and calls `mayJoinEdit` again.
    const failAsOutage = () => Promise.reject({ statusCode: 0 });
    if (!isNew) return answer;
    const taken = answer.inactiveLines?.map(serverKey) ?? [];
    const isJoined = await this.mayJoinEdit(cart.editOrderId!, cart.id, taken).catch(failAsOutage);
    // The back end has removed the `taken` lines, because they are no longer sold. `mayJoinEdit` has put those of the
    // order back, so the cart has to be read again.
    if (isJoined) sent.hasNext ||= !!taken.length;
    if (isJoined) return { ...answer, inactiveLines: undefined };
    if (!cartId) return {};
    // `mayJoinEdit` may have asked the shopper in a dialog. While that was open, the other device may have added more
    // products of the order to the cart, so repeats the request.
    const latest = await ask();
    if (latest.cart) latest.cart.editOrderId = null;
    return latest;
  }

  /**
   * Call this with the shopper's other cart, if the response names one. If that is the cart that this device has lost
   * (`lostCartId`), merges it into the current one. Otherwise, emits an event, so that the shopper can decide.
   */
  private mergeOrOfferCart(otherCart?: OtherCart): void {
    if (!otherCart || this.nextCartId) return;
    const next = (cartToDelete: number, merge?: boolean) => this.sendOrQueue({ cartToDelete, mergeDeletedCart: merge });
    if (otherCart.id !== this.lostCartId) return this.events.emit('cart.otherCart', { otherCart, next });
    // Tries this only once. If the back end still has the other cart after that, the shopper decides.
    this.lostCartId = undefined;
    void next(otherCart.id, true);
  }

  private finishExchange(
    answer: ServerCartAnswer,
    sent: Sent,
    options: SendOptions,
  ): ServerCartAnswer | Promise<ServerCartAnswer> {
    clearTimeout(this.failures?.timer);
    // The request has succeeded, so earlier failures no longer count. Exception: if the next request has to create the
    // shopper's cart, they still count, because creating the cart may be what has failed.
    if (this.server.cartId || !sent.hasNext) this.failures = undefined;
    this.changes.underway = undefined;
    this.storeUnsent();
    for (const key of sent.changes.keys()) this.arrived[key] = true;
    this.isPressTaken ||= !!options.isPress;
    // After a request that only read the cart, the changes have yet to be sent. If `save` has already scheduled a
    // request for that, none has to follow now.
    const hasNext = sent.hasNext && !(sent.isToRead && this.saved);
    if (this.queued || hasNext) {
      const { paymentMethodId } = options;
      // The next request gets the options that belong to the lines. If this request has only read the cart, the next
      // one sends the changes, so it gets the payment method as well.
      const next = this.sendOrQueue(
        hasNext ? { ...lineOptions(options), ...(sent.isToRead && { paymentMethodId }) } : {},
      );
      return hasNext ? next : answer;
    }
    if (sent.hasNext) return answer;
    const { arrived, isPressTaken } = this;
    this.arrived = {};
    this.isPressTaken = false;
    this.events.emit('cart.update.complete', arrived);
    if (isPressTaken) this.events.emit('cart.checked');
    if (answer.loyaltyPointsInfo) this.events.emit('cart.update.loyaltyPoints', answer.loyaltyPointsInfo);
    return answer;
  }

  /**
   * Decides what follows a failed request:
   * - If the back end says which lines it refuses, the other lines are sent again.
   * - If the back end no longer has the cart, or no longer lets this device use it, another cart replaces it.
   * - After an outage, the request is retried at growing intervals. If another request is sent first, it gets the
   *   options of the failed one.
   * - If the back end refuses the request without naming a line, or keeps returning 5xx errors, each line is sent
   *   alone, to find the one that causes this.
   */
  private handleFailure(error: RequestError, sent: Sent, options: SendOptions): void {
    clearTimeout(this.failures?.timer);
    if (isOutage(error)) this.changes.noteUnanswered(sent);
    const { statusCode = 0, response } = error;
    if (statusCode <= 0 && !this.server.cartId && this.held.latest?.userId) this.changes.noteMaybeCreated(sent);
    const named = refusedLines(error, sent);
    this.changes.returnToWaiting(sent, named);
    if (named.length) {
      this.reportRefused(named);
      return void this.sendOrQueue(options);
    }
    const isUnknown = statusCode === 404 && response?.error === 'Cart not found';
    if (isUnknown || (statusCode === 403 && !sent.changes.size)) {
      const { cartId: id } = this.server;
      const again = () =>
        this.scheduleRetry(LOST_CART_AFTER, () => void this.replaceLostOrOrderedCart(id, options).catch(again));
      return again();
    }
    const isPassing = isOutage({ statusCode });
    // A single 5xx error may have nothing to do with the lines, so they are suspected only if requests keep failing.
    const isDubious = !isPassing || (statusCode >= 500 && (!!this.failures || this.changes.hasSuspects));
    const refused = isDubious && this.changes.suspectOrDropLine(sent, !isPassing);
    if (refused) {
      this.reportRefused([{ ...refused, msg: (!isPassing && response?.error) || '' }]);
      void this.sendOrQueue();
    } else if (isPassing) this.scheduleRetry(OUTAGE_AFTER, () => void this.sendOrQueue(), options);
    else this.retryWithLess(sent, options);
  }

  /**
   * Repeats a request that was refused as a whole: first without its changes and with fewer options (see
   * `lineOptions`), then without any options.
   */
  private retryWithLess({ changes }: Sent, options: SendOptions): void {
    const isLeast = !changes.size && !this.server.trafficParams && !Object.values(options).some(Boolean);
    this.failures = { count: isLeast ? 1 : 0 };
    if (isLeast) return;
    if (!changes.size) this.server.trafficParams = undefined;
    void this.sendOrQueue(changes.size ? lineOptions(options) : {});
  }

  /**
   * Reports refused lines, which aren't sent again until they change. The next response sets them to the quantities
   * that the back end has.
   */
  private reportRefused(lines: RefusedLine[]): void {
    this.failures = undefined;
    const errors = lines.map(({ key, ...error }) => ({ ...error, line: this.held.byKey[key] }));
    for (const { line, msg } of errors) {
      if (line && !this.changes.waiting.has(line.id)) line.refused = { quantity: line.quantity, reason: msg };
    }
    this.events.emit('cart.lines.error', { errors });
  }

  /** Schedules a retry. The delay grows after several failures of the same kind in a row. */
  private scheduleRetry(first: number, again: () => void, options?: SendOptions): void {
    const count = this.failures?.first === first ? this.failures.count + 1 : 1;
    const delay = count > 5 ? 120_000 : count > 4 ? 60_000 : count > 3 ? 30_000 : first;
    this.failures = { first, count, again, options, timer: setTimeout(again, delay) };
  }

  /**
   * Call this if this device can't use the cart `cartId` any more. If that cart was ordered, perhaps on another device,
   * only products beyond the order go into the next cart. Otherwise, the unsent changes go into the cart that the
   * shopper has now, or into a new one.
   */
  private async replaceLostOrOrderedCart(cartId?: number, asked: SendOptions = {}): Promise<void> {
    // Drops the option `cartToDelete`. Another device may have merged the cart `cartId` into that very cart, so it must
    // not be deleted now.
    const options = { ...asked, cartToDelete: undefined };
    const order = cartId === this.server.cartId ? await this.findOrder(cartId!) : undefined;
    // If the login has expired, the app is about to reload, and the changes wait for this shopper's next login.
    if (this.session.isReloading) return;
    if (cartId !== this.server.cartId) return void this.sendOrQueue(options);
    if (order) {
      const quantities = orderedQuantities(this.changes, order.quantities);
      const left = unsentBeyondOrder(this.changes, quantities);
      this.held.deleteKeepingQuantity(this.changes.unchanged);
      this.events.emit('cart.ordered', { ...order, cartId: cartId!, quantities });
      return this.changes.addQuantities(left);
    }
    if (storedCartId() === this.server.cartId) forgetCartId();
    this.lostCartId = this.server.cartId;
    this.server.cartId = undefined;
    if (!this.server.editOrderId && this.held.latest?.userId) this.changes.known.requireReading();
    void this.sendOrQueue(options);
  }
}

interface Failures {
  count: number;
  /**
   * The delay before the first retry: `OUTAGE_AFTER`, or `LOST_CART_AFTER` if this device can't use the cart any more.
   * `scheduleRetry` also uses it to tell these two kinds of failure apart.
   */
  first?: number;
  timer?: Timer;
  again?: () => void;
  /** The options of the request that has failed. The next one gets them, too. */
  options?: SendOptions;
}

/** A request that has yet to be sent: its options, and the promise that its callers wait for. */
interface Asked {
  result: Deferred<ServerCartAnswer>;
  options: SendOptions;
}
