import type { Cart } from '../../demo/cart.ts';
import type { PlacedOrder } from '../../demo/data/orders.ts';
import type { Demo } from '../../demo/server.ts';
import type { Amounts, Device } from './device.ts';
import { AT_ONCE, type Change, amountAfter } from './wants.ts';

/** The sample shopper. */
export const UID = 501;
export const NEW = 1;
const CANCELLED = 4;
const BROUGHT = 3;
const PRODUCT = 1;
/** A request takes that long at most. */
const ON_ITS_WAY = 5000;

type Kind = 'placed' | 'changed' | 'cancelled';

/** A press of what places, changes or cancels an order, and what stood beside it. */
export interface Press {
  device: Device;
  kind: Kind;
  at: number;
  lines?: string;
  total?: number;
  /** That came of it. */
  order?: number;
}

/** What the back end has for the shopper, and what the household wants of it. */
export class Household {
  readonly presses: Press[] = [];
  readonly devices: Device[] = [];
  /** By the token of each approved payment, the carts that it was sent with. */
  readonly payments = new Map<string, Set<number>>();
  /** A product goes into a cart once and never again, so that those of an order are its own. */
  private readonly fresh: string[];
  /** By product, all that was put in and taken out. */
  private readonly changes = new Map<string, Change[]>();
  private readonly known: Map<number, string>;
  private readonly orderOfCart = new Map<number, number>();
  private readonly madeAt = new Map<number, number>();
  private readonly weighed: Set<string>;
  /** So much more time has passed than the walk took. */
  ahead = 0;

  constructor(
    private readonly demo: Demo,
    private readonly note: (step: string, device: Device) => void,
    private readonly fault: (text: string) => void,
  ) {
    const { state } = demo;
    state.now = () => new Date(this.now);
    const others = state.orders.filter(({ userId, statusId }) => userId !== UID || statusId === NEW);
    // One order to begin with: those before it share products with it.
    state.orders.splice(0, Infinity, ...others);
    const ordered = new Set(this.orders.flatMap(order => goods(order).map(({ name }) => name)));
    this.weighed = new Set(state.products.filter(({ isWeighable }) => isWeighable).map(english));
    this.fresh = state.products
      .filter(({ branch, isWeighable, productProperties }) => {
        const { isActive, isVisible, isOutOfStock, ageRestriction, specials } = branch as Record<string, unknown>;
        const isPlain = !isOutOfStock && !ageRestriction && !(specials as [])?.length;
        return isActive && isVisible && isPlain && !isWeighable && !productProperties;
      })
      .map(english)
      .filter(name => /^[\w ]+$/.test(name) && !ordered.has(name));
    this.known = new Map(this.orders.map(order => [order.id, JSON.stringify(order)]));
    for (const [name, by] of this.orders.flatMap(order => this.amountsIn(goods(order)))) {
      this.changes.set(name, [{ by, at: 0, sentAt: 0 }]);
    }
  }

  get now(): number {
    return Date.now() + this.ahead;
  }

  /** Nobody shops for so long, and orders are brought. */
  sleep(ms: number): void {
    this.ahead += ms;
    for (const order of this.orders) {
      if (order.statusId !== NEW || !(Date.parse(order.shippingTimeTo ?? '') < this.now)) continue;
      order.statusId = BROUGHT;
      this.known.set(order.id, JSON.stringify(order));
    }
  }

  get orders(): PlacedOrder[] {
    return this.demo.state.orders.filter(({ userId }) => userId === UID);
  }

  get carts(): { id: number; editOrderId?: number; amounts: Amounts }[] {
    const nameOf = (id?: number) => english(this.demo.state.products.find(product => product.id === id)!);
    return [...this.demo.state.carts.values()]
      .filter(({ owner }) => owner === UID)
      .map(cart => {
        const lines = inCart(cart).map(({ quantity, ...line }) => ({ quantity, name: nameOf(line.retailerProductId) }));
        return { id: cart.id, editOrderId: cart.editOrderId, amounts: this.amountsIn(lines) };
      });
  }

  /** What is weighed counts once, as it is in pieces here and in kilograms there. */
  private amountsIn(lines: { name?: string; quantity?: number }[]): Amounts {
    return lines.map(({ name = '', quantity = 0 }) => [name, this.weighed.has(name) ? 1 : quantity]);
  }

  /** Without the amount of what is weighed, which is in pieces here and in kilograms there. */
  list(amounts: Amounts): string {
    const texts = amounts.map(([name, amount]) => (this.weighed.has(name) ? name : `${amount} ${name}`));
    return texts.sort().join(', ');
  }

  /** An order is in edit, on whichever device: what is put in may be meant for it. */
  get isEditing(): boolean {
    return this.carts.some(({ editOrderId }) => editOrderId);
  }

  /** Takes a product that nobody has had yet. */
  choose(random: () => number): string {
    return this.fresh.splice(Math.floor(random() * this.fresh.length), 1)[0];
  }

  /** What is in the cart before any device is taken up, as the back end is asked to keep it. */
  fill(amounts: Amounts): object[] {
    return amounts.map(([name, quantity]) => {
      this.changes.set(name, [{ by: quantity, at: 0, sentAt: 0 }]);
      const { id } = this.demo.state.products.find(product => english(product) === name)!;
      return { retailerProductId: id, quantity, type: PRODUCT };
    });
  }

  /** On that device so many were put in, or taken out. */
  change(name: string, by: number, device: Device, mayFail = this.isEditing || this.weighed.has(name)): void {
    const changes = this.changes.get(name) ?? [];
    const { now: at } = this;
    this.changes.set(name, [...changes, { by, device, at, sentAt: device.isOffline ? Infinity : at, mayFail }]);
  }

  /** Whatever there is of these may go. */
  giveUp(device: Device, names: Iterable<string> = this.changes.keys()): void {
    for (const name of names) this.change(name, -Infinity, device, true);
  }

  /** The app is killed: what was done last may not have left it. */
  kill(device: Device): void {
    for (const change of this.changesOn(device)) if (change.at > this.now - ON_ITS_WAY) change.sentAt = Infinity;
  }

  /** What couldn't be told is told now. */
  tell(device: Device): void {
    for (const change of this.changesOn(device)) change.sentAt = Math.min(change.sentAt, this.now);
  }

  private changesOn(device: Device): Change[] {
    return [...this.changes.values()].flat().filter(change => change.device === device);
  }

  /** Each change of an order is due to a button, and is what stood beside it. */
  look(): void {
    for (const order of this.orders) {
      const { id, statusId, cartId } = order;
      const [before, now] = [this.known.get(id), JSON.stringify(order)];
      if (before === now) continue;
      this.known.set(id, now);
      this.madeAt.set(id, this.now);
      if (cartId) this.orderOfCart.set(cartId, id);
      this.compare(order, !before ? 'placed' : statusId === CANCELLED ? 'cancelled' : 'changed');
    }
  }

  private compare(order: PlacedOrder, kind: Kind): void {
    const { id, totalAmount = 0 } = order;
    const lines = this.list(goods(order).map(({ name = '', quantity = 0 }) => [name, quantity]));
    const what = `order ${id} (${lines}; ${totalAmount}) was ${kind}`;
    const press = this.presses.findLast(each => each.kind === kind && !each.order && Date.now() - each.at < 90_000);
    if (!press) return this.fault(`${what}, and nobody pressed for it`);
    press.order = id;
    this.note(`-> ${what}`, press.device);
    if (kind === 'cancelled') return;
    const { device, total } = press;
    const isShared = this.devices.some(other => other !== device && Date.now() - other.changed < AT_ONCE);
    if (!isShared && (press.lines ?? lines) !== lines) {
      this.fault(`${what}, where the ${device.name} showed ${press.lines || 'nothing'}`);
    } else if (!isShared && total !== undefined && Math.abs(total - totalAmount) > 0.011) {
      this.fault(`${what}, where the ${device.name} showed ${total}`);
    }
    this.checkAmounts(this.amountsIn(goods(order)).map(([name]) => name));
  }

  /** Nothing is lost, ordered twice or paid without an order, once all are at rest. */
  check(): void {
    this.checkAmounts([...this.changes.keys()], true);
    this.checkPayments();
  }

  /** There is as much of each in orders and carts as was put in and not taken out. On its way it may be in neither. */
  private checkAmounts(names: string[], isAtRest = false): void {
    for (const name of names) {
      const { least, most } = amountAfter(this.changesOf(name));
      const [ordered, inCart] = [this.amountOrdered(name), this.amountInCarts(name)];
      const amount = ordered + inCart;
      if (amount <= most && (amount >= least || !isAtRest)) continue;
      const wanted = least === most ? most : `${least} to ${most}`;
      this.fault(`of ${name} there are ${ordered} in orders and ${inCart} in the cart, where ${wanted} were put in`);
    }
  }

  /** Who takes out what has been ordered, or is just being, comes too late. */
  private changesOf(name: string): Change[] {
    const has = (order: PlacedOrder) => goods(order).some(line => line.name === name);
    const orderedAt = Math.min(...this.orders.filter(has).map(({ id }) => this.madeAt.get(id) ?? 0));
    const isLate = ({ by, sentAt }: Change) => by < 0 && sentAt > orderedAt - AT_ONCE;
    return this.changes.get(name)!.map(change => (isLate(change) ? { ...change, mayFail: true } : change));
  }

  private amountOrdered(name: string): number {
    return amountOf(
      name,
      this.orders.flatMap(order => this.amountsIn(goods(order))),
    );
  }

  /** Two carts of the same shopper become one with what is in either; that of an order in edit has its products, too. */
  private amountInCarts(name: string): number {
    const amounts = this.carts.map(cart => {
      const edited = this.orders.find(({ id }) => id === cart.editOrderId);
      return amountOf(name, cart.amounts) - amountOf(name, this.amountsIn(edited ? goods(edited) : []));
    });
    return Math.max(0, ...amounts);
  }

  private checkPayments(): void {
    const open = new Map<number, number>();
    for (const [token, sent] of this.payments) {
      const isReleased = this.demo.state.releasedTokens.has(token);
      const cart = [...sent].find(id => this.orderOfCart.has(id));
      if (!cart && !isReleased) this.fault('an approved payment belongs to no order, and is not released');
      if (cart) open.set(cart, (open.get(cart) ?? 0) + Number(!isReleased));
    }
    for (const [cart, count] of open) {
      if (count !== 1) this.fault(`order ${this.orderOfCart.get(cart)} stands on ${count} payments`);
    }
  }
}

export const goods = ({ lines = [] }: Pick<PlacedOrder, 'lines'>) => lines.filter(({ type }) => type === PRODUCT);

const amountOf = (name: string, amounts: Amounts) =>
  amounts.reduce((sum, [each, amount]) => (each === name ? sum + amount : sum), 0);

const inCart = ({ lines }: Cart) => [...lines.values()].filter(({ type }) => type === PRODUCT);

const english = ({ names }: { names?: Record<number, { short?: string }> }): string => names?.[2].short ?? '';
