import { DestroyRef, Injectable, inject } from '@angular/core';
import { isOutage } from '../../frame/api/outage';
import type { RequestError } from '../../frame/api/types';
import { type Deferred, deferred } from '../../frame/deferred';
import { Session } from '../../account/session';
import { Events } from '../../frame/events';
import { nameOf } from '../../frame/kept';
import { inOneTab, isUnderway } from '../../frame/one-tab';
import { quietly } from '../../frame/quietly';
import { wait } from '../../frame/wait';
import { whenBack } from '../../frame/when-back';
import { CartLines } from '../cart-lines';
import { PLACING } from '../paying';
import { FIND_ORDER, MAY_JOIN_EDIT, type OrderedCart } from '../ordered-cart';
import type { OtherCart, SaveOptions, SendOptions, ServerCartAnswer } from '../types';
import { CartExchange } from './cart-exchange';
import type { Sent } from './changes';
import { leftUnordered, orderedOf } from './joining';
import { type RefusedLine, ofLines, refusedLines } from './refusal';
import { serverKey } from './server-line';
import { CART_ID_KEY, forgetCartId, storeCartId, storedCartId } from './stored-cart';
import { keepUnsent, restoreUnsent, takeBack } from './unsent';

type Timer = ReturnType<typeof setTimeout>;

const SEND_AFTER = 500;
const LOST_CART_AFTER = 500;
const OUTAGE_AFTER = 2500;
/** After so many failures in a row the shopper is told. */
const MANY = 3;

/**
 * Keeps the lines in step with the server's cart: says when it is asked, and what comes of failures. One request at a
 * time; changes made meanwhile wait. Whoever changes lines says so by `save`, and takes them out by `takeOut` of
 * `CartExchange`.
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

  /** How often the cart was emptied. Who adds lines compares it: what was asked for before that doesn't go in after it. */
  timesEmptied = 0;

  /** What is sent when `sendTimer` ends. */
  private saved?: Asked;
  private sendTimer?: Timer;
  /** What is sent after the request under way. */
  private queued?: Asked;
  /** The failures since the last success. Without `again` nothing more is tried by itself. */
  private failures?: Failures;
  /** The cart that was lost when the login ended. The one begun in its place takes it over after the next login. */
  private lostCartId?: number;
  /** It takes this cart's place as soon as the request under way is answered. */
  private nextCartId?: number;
  /** The keys of the lines that have arrived since "cart.update.complete" was last told. */
  private arrived: Record<string, true> = {};
  /** So has something that the shopper did. */
  private isPressTaken = false;

  constructor() {
    this.takeUp();
    const keep = () => this.keep();
    addEventListener('pagehide', keep);
    inject(DestroyRef).onDestroy(() => removeEventListener('pagehide', keep));
    addEventListener('pageshow', ({ persisted }) => persisted && this.takeUp());
    document.addEventListener('visibilitychange', () => document.hidden && keep());
    addEventListener('storage', event => this.joinTab(event));
    whenBack(() => this.comeBack());
    // Before anybody saves the cart for that.
    this.events.on('login', () => this.takeBack());
    this.events.on('logout', () => (this.changes.owner = undefined));
  }

  /**
   * Takes up the cart as the last page left it. That is done anew when "back" shows this one as it was: a later page has
   * sent what this one hadn't, and may have changed the cart.
   */
  private takeUp(): void {
    this.changes.owner = this.shopperId;
    this.server.cartId = storedCartId();
    restoreUnsent(this.changes, this.server.cartId);
    this.takeBack();
    void this.send();
  }

  /** What has waited for the shopper's login is theirs again. */
  private takeBack(): void {
    this.changes.owner = this.shopperId;
    const cartId = takeBack(this.changes, this.server.cartId);
    if (cartId && cartId !== this.server.cartId) storeCartId((this.server.cartId = cartId));
  }

  private get shopperId(): number | undefined {
    return this.session.getUserLoginData()?.uid;
  }

  /** No request is under way, and the last one was taken. */
  get sendingSucceeded(): boolean {
    return !this.changes.underway && !this.failures;
  }

  /** No request is under way, nor follows by itself as after an outage. */
  get isAtRest(): boolean {
    return !this.changes.underway && !this.failures?.again;
  }

  /** The server knows the cart as it is here: nothing has changed since, waits or is under way. */
  get isInStep(): boolean {
    return this.sendingSucceeded && !this.saved && !this.queued && this.changes.isEmpty;
  }

  /** The server's cart can't be had for a while; `tryAgain` doesn't wait for the next try. */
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

  /** The shop is looked at again, or back online: other devices may have changed the cart meanwhile. */
  private async comeBack(): Promise<void> {
    this.changes.known.doubt();
    if (this.failures?.again) {
      // What is under way left before that, and may still fail.
      this.failures.count = 0;
      this.tryAgain();
      // While an order is being placed nobody else asks what has become of its cart.
    } else if (!(await isUnderway(PLACING))) quietly(this.init());
  }

  /**
   * For what the shopper does: prices the affected lines, adds up and sends the changes half a second after the last call. Only
   * then the back end takes out what it doesn't sell, and the fees are put right.
   */
  save(options: SaveOptions = {}): Promise<ServerCartAnswer> {
    const { affectedLines = [], locals, ...sending } = options;
    this.changes.note(affectedLines);
    if (locals) this.held.price(affectedLines, locals);
    else this.held.priceSoon(affectedLines);

    const saved = (this.saved ??= { result: deferred(), options: {} });
    Object.assign(saved.options, { isPress: true }, sending);
    clearTimeout(this.sendTimer);
    this.sendTimer = setTimeout(() => void this.init(), SEND_AFTER);
    // By then it is known what others have made of the cart, if all goes well.
    if (this.changes.mustRead && this.sendingSucceeded) quietly(this.send());
    return saved.result.promise;
  }

  /** Sends now, or once the request under way is answered, what `save` would send in a moment. Else asks for the cart. */
  init(options?: SendOptions): Promise<ServerCartAnswer> {
    const { saved } = this;
    clearTimeout(this.sendTimer);
    this.saved = undefined;
    const answer = this.send({ ...saved?.options, ...options });
    saved?.result.resolve(answer);
    return answer;
  }

  /** Makes sure that there is a server cart. */
  async createCart(): Promise<ServerCartAnswer> {
    return this.server.cartId ? {} : this.send({ forceCreation: true });
  }

  /** Goes over to another server cart, which deletes this one after taking over its lines if `merge` says so. */
  async replaceCart(cartId: number, merge?: boolean): Promise<ServerCartAnswer> {
    this.nextCartId = cartId;
    // This cart has to be up to date before: the other one takes over its lines, or is gone, and this one is used again.
    if (!this.changes.isEmpty) await quietly(this.init());
    while (this.changes.underway && cartId !== this.server.cartId) await wait(100);
    this.nextCartId = undefined;
    if (cartId === this.server.cartId) return {};
    return this.moveTo(cartId, { cartToDelete: this.server.cartId, mergeDeletedCart: merge });
  }

  /** The same at once: what is put in from now on comes on top of what the other cart has. */
  moveTo(cartId: number, options?: SendOptions): Promise<ServerCartAnswer> {
    void this.clear(true);
    storeCartId((this.server.cartId = cartId));
    return this.send(options);
  }

  /** Empties the cart. `forgetCart` also leaves the server's cart as it is and starts anew. */
  clear(forgetCart?: boolean): Promise<ServerCartAnswer> {
    this.timesEmptied++;
    this.server.takeOut(this.held.all);
    this.changes.noteEmptied();
    this.events.emit('cartCleared', this.server.cartId);
    if (forgetCart) this.forget();
    // What follows may be the shopper's other cart, which this device only reads.
    return this.save({ isPress: !forgetCart });
  }

  /**
   * Another device edits an order in the server's cart, but here that stays the shopper's own, also after a reload. Once
   * it is known what was `ordered`, only that leaves it, and what other tabs have put in stays.
   */
  stayApart(ordered?: OrderedCart['quantities']): void {
    this.changes.prevail(ordered);
    this.keep();
  }

  private forget(): void {
    clearTimeout(this.failures?.timer);
    this.failures = undefined;
    for (const asked of [this.saved, this.queued]) if (asked) asked.options = {};
    this.server.forget();
    this.keep();
  }

  private keep(): void {
    // They may have logged in in another tab.
    this.changes.owner ??= this.shopperId;
    keepUnsent(this.changes, this.server.cartId);
  }

  /** Another tab has begun a cart: this one joins it, as the next start would know only one of two. */
  private joinTab({ key, newValue }: StorageEvent): void {
    if (key !== nameOf(CART_ID_KEY) || this.server.cartId || !Number(newValue)) return;
    this.join(Number(newValue));
    void this.send();
  }

  private join(cartId: number): void {
    this.server.cartId = cartId;
    this.changes.known.begin();
  }

  /** Prices without the shopper's loyalty clubs, or with them again; answers what holds. */
  disableLoyalty(flag?: boolean): boolean {
    if (flag !== undefined && flag !== this.server.isLoyaltyDisabled) {
      this.server.isLoyaltyDisabled = flag;
      this.events.emit('cart.disableLoyalty.change', { value: flag });
      void this.save();
    }
    return this.server.isLoyaltyDisabled;
  }

  private send(options: SendOptions = {}): Promise<ServerCartAnswer> {
    const { result, options: waiting } = this.queued ?? { result: deferred<ServerCartAnswer>() };
    if (this.changes.underway) {
      this.queued = { result, options: { ...waiting, ...options } };
      return result.promise;
    }
    this.queued = undefined;
    void this.held.calculate();
    // The options that waited are newer than those of a request that is tried again.
    result.resolve(this.exchange({ ...options, ...waiting }));
    return result.promise;
  }

  private async exchange(options: SendOptions): Promise<ServerCartAnswer> {
    const sent = this.changes.next(!!this.failures);
    const isBegun = !!this.server.cartId;
    const wasForOrder = this.changes.isForOrder;
    let answer: ServerCartAnswer;
    try {
      const locals = await this.held.locals();
      const ask = async (): Promise<ServerCartAnswer> => {
        // Nothing of a cart that was given up meanwhile goes into the next one.
        if (sent.isForgotten) return {};
        const answered = await this.server.request(sent, options, locals);
        // An empty body says nothing of what was taken.
        if (!answered || typeof answered !== 'object') throw { statusCode: 0 };
        return answered;
      };
      answer = await (isBegun && !this.changes.additions.areShared ? ask() : this.inTurn(sent, isBegun, ask));
      if (!sent.isForgotten) answer = await this.withoutEdit(answer, sent, wasForOrder, ask);
      if (!sent.isForgotten) {
        this.server.accept(answer, sent, options, locals);
        this.offer(answer.otherCart);
      }
    } catch (error) {
      if (error instanceof Error) console.error(error);
      this.changes.underway = undefined;
      if (!sent.isForgotten) this.recover(error as RequestError, sent, options);
      else if (this.queued) void this.send();
      throw error;
    }
    return this.finish(answer, sent, options);
  }

  /** Tabs take turns where two would add the same to a cart, or begin one each: the second joins the first one's cart. */
  private inTurn(sent: Sent, isBegun: boolean, ask: () => Promise<ServerCartAnswer>): Promise<ServerCartAnswer> {
    return inOneTab('cart', () => {
      const id = !isBegun && (this.server.cartId ?? storedCartId());
      if (id && !sent.isForgotten) {
        this.changes.putOff(sent);
        this.join(id);
      }
      return ask();
    });
  }

  /** Another device may edit an order in the cart. If the shopper doesn't join, the answer is taken as if it didn't. */
  private async withoutEdit(
    answer: ServerCartAnswer,
    sent: Sent,
    wasForOrder: boolean,
    ask: () => Promise<ServerCartAnswer>,
  ): Promise<ServerCartAnswer> {
    const { cart } = answer;
    const { cartId, editOrderId } = this.server;
    // An edit has begun or ended here since the request left, so the answer is out of date about that.
    if (cart && wasForOrder !== this.changes.isForOrder) return { ...answer, cart: { ...cart, editOrderId } };
    const isNew = !!cart?.editOrderId && cart.editOrderId !== editOrderId;
    // As long as the shopper hasn't said so, the answer counts as lost: the next try asks again.
    const unsaid = () => Promise.reject({ statusCode: 0 });
    if (!isNew) return answer;
    const taken = answer.inactiveLines?.map(serverKey) ?? [];
    const isJoined = await this.mayJoinEdit(cart.editOrderId!, cart.id, taken).catch(unsaid);
    // What was taken out is back since.
    if (isJoined) sent.hasNext ||= !!taken.length;
    if (isJoined) return { ...answer, inactiveLines: undefined };
    if (!cartId) return {};
    // That device may have put the order's lines in while the shopper was asked.
    const latest = await ask();
    if (latest.cart) latest.cart.editOrderId = null;
    return latest;
  }

  /** The shopper has another cart, too. It isn't merged into this one if this one is about to be replaced. */
  private offer(otherCart?: OtherCart): void {
    if (!otherCart || this.nextCartId) return;
    const next = (cartToDelete: number, merge?: boolean) => this.send({ cartToDelete, mergeDeletedCart: merge });
    if (otherCart.id !== this.lostCartId) return this.events.emit('cart.otherCart', { otherCart, next });
    // Only once: if the server still has that cart after this, the shopper decides.
    this.lostCartId = undefined;
    void next(otherCart.id, true);
  }

  private finish(
    answer: ServerCartAnswer,
    sent: Sent,
    options: SendOptions,
  ): ServerCartAnswer | Promise<ServerCartAnswer> {
    clearTimeout(this.failures?.timer);
    // An answer that there is no cart yet doesn't mean that the request works which failed to begin one.
    if (this.server.cartId || !sent.hasNext) this.failures = undefined;
    this.changes.underway = undefined;
    this.keep();
    for (const key of sent.changes.keys()) this.arrived[key] = true;
    this.isPressTaken ||= !!options.isPress;
    // What `save` is about to send needn't go before that.
    const hasNext = sent.hasNext && !(sent.isToRead && this.saved);
    if (this.queued || hasNext) {
      const { paymentMethodId } = options;
      // A request that only reads is over before anything is priced with that.
      const next = this.send(hasNext ? { ...ofLines(options), ...(sent.isToRead && { paymentMethodId }) } : {});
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
   * An outage passes: all is tried again, later and later. A refusal doesn't: the server says which lines it means, or
   * they are found by sending them singly, and the others go on without them.
   */
  private recover(error: RequestError, sent: Sent, options: SendOptions): void {
    clearTimeout(this.failures?.timer);
    if (isOutage(error)) this.changes.mayCome(sent);
    const { statusCode = 0, response } = error;
    if (statusCode <= 0 && !this.server.cartId && this.held.latest?.userId) this.changes.mayHaveBegun(sent);
    const named = refusedLines(error, sent);
    this.changes.giveBack(sent, named);
    if (named.length) {
      this.tellRefused(named);
      return void this.send(options);
    }
    const isUnknown = statusCode === 404 && response?.error === 'Cart not found';
    if (isUnknown || (statusCode === 403 && !sent.changes.size)) {
      const { cartId: id } = this.server;
      const again = () => this.tryLater(LOST_CART_AFTER, () => void this.loseCart(id, options).catch(again));
      return again();
    }
    const isPassing = isOutage({ statusCode });
    // A single failure of the server may be nobody's fault.
    const isDubious = !isPassing || (statusCode >= 500 && (!!this.failures || this.changes.hasSuspects));
    const refused = isDubious && this.changes.suspect(sent, !isPassing);
    if (refused) {
      this.tellRefused([{ ...refused, msg: (!isPassing && response?.error) || '' }]);
      void this.send();
    } else if (isPassing) this.tryLater(OUTAGE_AFTER, () => void this.send(options));
    else this.sendLess(sent, options);
  }

  /** The request was refused as a whole: without its changes, then without all else, it may be taken. */
  private sendLess({ changes }: Sent, options: SendOptions): void {
    const isLeast = !changes.size && !this.server.trafficParams && !Object.values(options).some(Boolean);
    this.failures = { count: isLeast ? 1 : 0 };
    if (isLeast) return;
    if (!changes.size) this.server.trafficParams = undefined;
    void this.send(changes.size ? ofLines(options) : {});
  }

  /** Refused lines are sent again once they change. What the server has of them comes with the next answer. */
  private tellRefused(lines: RefusedLine[]): void {
    this.failures = undefined;
    const errors = lines.map(({ key, ...error }) => ({ ...error, line: this.held.byKey[key] }));
    for (const { line, msg } of errors) {
      if (line && !this.changes.waiting.has(line.id)) line.refused = { quantity: line.quantity, reason: msg };
    }
    this.events.emit('cart.lines.error', { errors });
  }

  /** Waits longer after each failure of one kind in a row. */
  private tryLater(first: number, again: () => void): void {
    const count = this.failures?.first === first ? this.failures.count + 1 : 1;
    const delay = count > 5 ? 120_000 : count > 4 ? 60_000 : count > 3 ? 30_000 : first;
    this.failures = { first, count, again, timer: setTimeout(again, delay) };
  }

  /**
   * Another cart takes what this one hadn't sent, but for what has been ordered: perhaps on another device. There it may
   * also have been merged into the one that the shopper now has, so that one is asked for before one is begun.
   */
  private async loseCart(cartId?: number, asked: SendOptions = {}): Promise<void> {
    // Another device may have merged this cart into the one that was to be deleted, which is the only one left then.
    const options = { ...asked, cartToDelete: undefined };
    const order = cartId === this.server.cartId ? await this.findOrder(cartId!) : undefined;
    // That may have said that the login has expired: what waits is for who logs in again, not for a guest's cart.
    if (this.session.isReloading) return;
    if (cartId !== this.server.cartId) return void this.send(options);
    if (order) {
      const quantities = orderedOf(this.changes, order.quantities);
      const left = leftUnordered(this.changes, quantities);
      this.held.drop(this.changes.unchanged);
      this.events.emit('cart.ordered', { ...order, cartId: cartId!, quantities });
      return this.changes.add(left);
    }
    if (storedCartId() === this.server.cartId) forgetCartId();
    this.lostCartId = this.server.cartId;
    this.server.cartId = undefined;
    if (!this.server.editOrderId && this.held.latest?.userId) this.changes.known.begin();
    void this.send(options);
  }
}

interface Failures {
  count: number;
  /** After which time it was tried again at first. */
  first?: number;
  timer?: Timer;
  again?: () => void;
}

/** What the next request is to carry besides the changes, and what all who asked for it wait for. */
interface Asked {
  result: Deferred<ServerCartAnswer>;
  options: SendOptions;
}
