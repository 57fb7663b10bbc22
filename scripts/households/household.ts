import { randomUUID } from 'node:crypto';
import type { PlacedOrder } from '../../demo/data/orders.ts';
import type { Demo } from '../../demo/server.ts';
import type { Amounts, Device } from './device.ts';
import { Held, NEIGHBOUR, UID, english } from './held.ts';
import { AT_ONCE, Wants } from './wants.ts';

export const NEW = 1;
const BROUGHT = 3;
const CANCELLED = 4;
/** How a cart that was filled in the store is brought. */
const FROM_STORE = 3;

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

/** What the household wants and does, compared with what the back end has. */
export class Household {
  readonly presses: Press[] = [];
  readonly devices: Device[] = [];
  /** By the token of each approved payment, the carts that it was sent with. */
  readonly payments = new Map<string, Set<number>>();
  readonly held: Held;
  readonly wants = new Wants(() => this.now);
  /** What the neighbour has put into their cart. */
  neighbours = '';
  /** So much more time has passed than the walk took. */
  ahead = 0;
  /** A product goes into a cart once and never again, so that those of an order are its own. */
  private readonly fresh: string[];
  private readonly known: Map<number, string>;
  private readonly orderOfCart = new Map<number, number>();
  /** When each product was first in an order. */
  private readonly orderedAt = new Map<string, number>();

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
    this.held = new Held(state);
    for (const [name, amount] of this.orders.flatMap(order => this.held.amountsIn(order))) {
      this.wants.begin(name, amount);
      this.orderedAt.set(name, 0);
    }
    const ordered = this.wants.names;
    const names = state.products.map(english);
    const isUnique = (name: string) => names.indexOf(name) === names.lastIndexOf(name);
    this.fresh = state.products
      .filter(({ branch, isWeighable, productProperties }) => {
        const { isActive, isVisible, isOutOfStock, ageRestriction, specials } = branch as Record<string, unknown>;
        const isPlain = !isOutOfStock && !ageRestriction && !(specials as [])?.length;
        return isActive && isVisible && isPlain && !isWeighable && !productProperties;
      })
      .map(english)
      .filter(name => /^[\w ]+$/.test(name) && isUnique(name) && !ordered.includes(name));
    this.known = new Map(this.orders.map(order => [order.id, JSON.stringify(order)]));
  }

  get now(): number {
    return Date.now() + this.ahead;
  }

  get orders(): PlacedOrder[] {
    return this.held.orders;
  }

  /** A new login of that shopper, by its token. */
  openSession(uid = UID): string {
    const token = randomUUID();
    this.sessions.set(token, uid);
    return token;
  }

  get sessions(): Map<string, number> {
    return this.demo.state.sessions;
  }

  /** All that share a login and a cart with that one, itself included. */
  tabsOf({ context }: Device): Device[] {
    return this.devices.filter(device => device.context === context);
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

  /** Takes a product that nobody has had yet. */
  choose(random: () => number): string {
    return this.fresh.splice(Math.floor(random() * this.fresh.length), 1)[0];
  }

  /** On that device so many were put in, or taken out. For an order in edit that may come to nothing. */
  change(name: string, by: number, device: Device, mayFail = false): void {
    const isEdited = ({ id, statusId }: PlacedOrder) =>
      statusId === NEW && this.held.carts.some(({ editOrderId }) => editOrderId === id);
    const isOpen = mayFail || this.held.isWeighed(name) || this.orders.some(isEdited);
    this.wants.change(name, { by, device, mayFail: isOpen });
  }

  /** There is some of it in a cart or an order. */
  has(name: string): boolean {
    return this.held.inCarts(name) + this.held.ordered(name) > 0;
  }

  /** Whatever there is of these may go. */
  giveUp(device: Device, names = this.wants.names): void {
    for (const name of names) this.wants.change(name, { by: -Infinity, device, mayFail: true });
  }

  /** Without the amount of what is weighed. */
  list(amounts: Amounts): string {
    const texts = amounts.map(([name, amount]) => (this.held.isWeighed(name) ? name : `${amount} ${name}`));
    return texts.sort().join(', ');
  }

  /** Each change of an order is due to a button, and is what stood beside it. */
  look(): void {
    for (const order of this.orders) {
      const { id, statusId, cartId } = order;
      const [before, now] = [this.known.get(id), JSON.stringify(order)];
      if (before === now) continue;
      this.known.set(id, now);
      for (const [name] of this.held.amountsIn(order)) this.orderedAt.set(name, this.orderedAt.get(name) ?? this.now);
      if (cartId) this.orderOfCart.set(cartId, id);
      this.compare(order, !before ? 'placed' : statusId === CANCELLED ? 'cancelled' : 'changed');
    }
  }

  private compare(order: PlacedOrder, kind: Kind): void {
    const { id, totalAmount = 0 } = order;
    const amounts = this.held.amountsIn(order);
    const lines = this.list(amounts);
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
    // Whatever other devices, or the rest of the shop, are at.
    const { paid, right } = this.held.feesOf(order);
    if (paid !== right) this.fault(`${what}, with the fee ${paid} in place of ${right}`);
    const names = amounts.map(([name]) => name);
    const taken = order.branchDeliveryTypeId === FROM_STORE ? names.filter(name => device.own.includes(name)) : [];
    if (taken.length) this.fault(`${what} with a cart from the store, and took ${taken.join(', ')} along`);
    this.checkAmounts(names);
  }

  /** Nothing is lost, ordered twice or paid without an order, once all are at rest. */
  check(): void {
    this.checkNeighbour();
    this.checkAmounts(this.wants.names, true);
    this.checkPayments();
  }

  /** Their cart has what they put in, and nothing else. */
  private checkNeighbour(): void {
    const lists = this.held.cartsOf(NEIGHBOUR).map(({ amounts }) => this.list(amounts));
    if (lists.join(' and ') !== this.neighbours) {
      this.fault(`the neighbour put in ${this.neighbours}, and has ${lists.join(' and ') || 'nothing'}`);
    }
  }

  /** There is as much in orders and carts as was put in and not taken out. On its way it may be in neither. */
  private checkAmounts(names: string[], isAtRest = false): void {
    const { held, orders, wants } = this;
    const wrong = names.flatMap(name => {
      const has = (order: PlacedOrder) => held.amountsIn(order).some(([each]) => each === name);
      const orderedAt = orders.some(has) ? (this.orderedAt.get(name) ?? 0) : Infinity;
      const { least, most } = wants.amount(name, orderedAt);
      const [ordered, inCart] = [held.ordered(name), held.inCarts(name)];
      const amount = ordered + inCart;
      if (amount <= most && (amount >= least || !isAtRest)) return [];
      const wanted = least === most ? most : `${least} to ${most}`;
      return `${wanted} ${name} were put in, and there are ${ordered} in orders and ${inCart} in the cart`;
    });
    if (wrong.length) this.fault(wrong.join('; '));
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
