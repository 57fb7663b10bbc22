import { randomUUID } from 'node:crypto';
import type { PlacedOrder } from '../../demo/data/orders.ts';
import type { Demo } from '../../demo/server.ts';
import type { Amounts, Device } from './device.ts';
import { Held, NEIGHBOUR, UID, englishName } from './held.ts';
import { AT_ONCE, Wants } from './wants.ts';

export const NEW = 1;
const BROUGHT = 3;
const CANCELLED = 4;
/** The `branchDeliveryTypeId` of an order whose cart the shopper has filled in the branch. */
const FROM_STORE = 3;

type Kind = 'placed' | 'changed' | 'cancelled';

/** A tap on a button that places, changes or cancels an order, and what the screen showed at that moment. */
export interface Press {
  device: Device;
  kind: Kind;
  at: number;
  lines?: string;
  total?: number;
  /** Id of the order that was placed, changed or cancelled by this tap. Undefined until that has happened. */
  order?: number;
}

/** Records what the shopper does on all devices, and compares it with the carts and orders at the back end. */
export class Household {
  readonly presses: Press[] = [];
  readonly devices: Device[] = [];
  /** For each approved payment, by its token: the ids of the carts that were sent to the checkout with it. */
  readonly payments = new Map<string, Set<number>>();
  readonly held: Held;
  readonly wants = new Wants(() => this.now);
  /** The products that the neighbour's cart should contain, as `listAsText` returns them. */
  neighbours = '';
  /** How far the simulated time is ahead of the real time, in milliseconds. */
  ahead = 0;
  /**
   * Names of products that no cart has contained yet. Each is used only once, so that no two orders share a product.
   */
  private readonly fresh: string[];
  private readonly known: Map<number, string>;
  private readonly orderOfCart = new Map<number, number>();
  /** Names of products that were removed from the cart, because a pickup point accepts only a few. */
  private readonly removedByLimit = new Set<string>();
  /** When each product was ordered for the first time, by its name. */
  private readonly orderedAt = new Map<string, number>();

  constructor(
    private readonly demo: Demo,
    private readonly note: (step: string, device: Device) => void,
    private readonly fault: (text: string) => void,
  ) {
    const { state } = demo;
    state.now = () => new Date(this.now);
    const others = state.orders.filter(({ userId, statusId }) => userId !== UID || statusId === NEW);
    // Removes the shopper's past orders, because they share products with the order that is still open.
    state.orders.splice(0, Infinity, ...others);
    this.held = new Held(state);
    for (const [name, amount] of this.orders.flatMap(order => this.held.amountsIn(order))) {
      this.wants.setInitialAmount(name, amount);
      this.orderedAt.set(name, 0);
    }
    const ordered = this.wants.names;
    const names = state.products.map(englishName);
    const isUnique = (name: string) => names.indexOf(name) === names.lastIndexOf(name);
    this.fresh = state.products
      .filter(({ branch, isWeighable, productProperties }) => {
        const { isActive, isVisible, isOutOfStock, ageRestriction, specials } = branch as Record<string, unknown>;
        const isPlain = !isOutOfStock && !ageRestriction && !(specials as [])?.length;
        return isActive && isVisible && isPlain && !isWeighable && !productProperties;
      })
      .map(englishName)
      .filter(name => /^[\w ]+$/.test(name) && isUnique(name) && !ordered.includes(name));
    this.known = new Map(this.orders.map(order => [order.id, JSON.stringify(order)]));
  }

  get now(): number {
    return Date.now() + this.ahead;
  }

  get orders(): PlacedOrder[] {
    return this.held.orders;
  }

  /** Logs a shopper in at the back end, and returns the token of the new session. */
  openSession(uid = UID): string {
    const token = randomUUID();
    this.sessions.set(token, uid);
    return token;
  }

  get sessions(): Map<string, number> {
    return this.demo.state.sessions;
  }

  /** Returns all tabs in the browser of a device, including the device itself. They share a login and a cart. */
  tabsOf({ context }: Device): Device[] {
    return this.devices.filter(device => device.context === context);
  }

  /** Advances the simulated time. Orders whose delivery time is over by then become delivered orders. */
  advanceTime(ms: number): void {
    this.ahead += ms;
    for (const order of this.orders) {
      if (order.statusId !== NEW || !(Date.parse(order.shippingTimeTo ?? '') < this.now)) continue;
      order.statusId = BROUGHT;
      this.known.set(order.id, JSON.stringify(order));
    }
  }

  /** Removes a random product from the unused ones, and returns its name. */
  takeUnusedProduct(random: () => number): string {
    return this.fresh.splice(Math.floor(random() * this.fresh.length), 1)[0];
  }

  /**
   * Records that a device has changed the quantity of a product by `by`. While an order is being edited, the change may
   * have no effect, because the edit can be cancelled.
   */
  recordChange(name: string, by: number, device: Device, mayFail = false): void {
    const isEdited = ({ id, statusId }: PlacedOrder) =>
      statusId === NEW && this.held.carts.some(({ editOrderId }) => editOrderId === id);
    const isOpen = mayFail || this.held.isWeighed(name) || this.orders.some(isEdited);
    this.wants.recordChange(name, { by, device, mayFail: isOpen });
  }

  /** Whether a cart or an order contains the product. */
  isInCartOrOrder(name: string): boolean {
    return this.held.amountInCarts(name) + this.held.amountOrdered(name) > 0;
  }

  /** Records that an action on the device may have removed some or all of these products. */
  recordPossibleLoss(device: Device, names = this.wants.names): void {
    for (const name of names) this.wants.recordChange(name, { by: -Infinity, device, mayFail: true });
  }

  /** Records which products are in no cart after a pickup point has accepted only some of them. */
  recordRemovedByLimit(): void {
    for (const name of this.wants.names) if (!this.isInCartOrOrder(name)) this.removedByLimit.add(name);
  }

  /** Records that the products that a pickup point didn't accept may not come back into the cart. */
  recordLossOfRemoved(device: Device): void {
    this.recordPossibleLoss(
      device,
      [...this.removedByLimit].filter(name => !this.isInCartOrOrder(name)),
    );
  }

  /** Returns the products and their quantities as one sorted text. Weighed products have no quantity in it. */
  listAsText(amounts: Amounts): string {
    const texts = amounts.map(([name, amount]) => (this.held.isWeighed(name) ? name : `${amount} ${name}`));
    return texts.sort().join(', ');
  }

  /**
   * Looks for orders that were placed, changed or cancelled since the last call. Reports a fault if no tap has caused
   * that, or if the order differs from what was shown beside the tapped button.
   */
  checkChangedOrders(): void {
    for (const order of this.orders) {
      const { id, statusId, cartId } = order;
      const [before, now] = [this.known.get(id), JSON.stringify(order)];
      if (before === now) continue;
      this.known.set(id, now);
      for (const [name] of this.held.amountsIn(order)) this.orderedAt.set(name, this.orderedAt.get(name) ?? this.now);
      if (cartId) this.orderOfCart.set(cartId, id);
      this.compareWithTap(order, !before ? 'placed' : statusId === CANCELLED ? 'cancelled' : 'changed');
    }
  }

  private compareWithTap(order: PlacedOrder, kind: Kind): void {
    const { id, totalAmount = 0 } = order;
    const amounts = this.held.amountsIn(order);
    const lines = this.listAsText(amounts);
    const what = `order ${id} (${lines}; ${totalAmount}) was ${kind}`;
    const press = this.presses.findLast(each => each.kind === kind && !each.order && Date.now() - each.at < 90_000);
    if (!press) return this.fault(`${what}, but no tap has caused that`);
    press.order = id;
    this.note(`-> ${what}`, press.device);
    if (kind === 'cancelled') return;
    const { device, total } = press;
    // Once the shopper has ordered without these products, the shop doesn't restore them any more.
    if (kind === 'placed') this.recordLossOfRemoved(device);
    const isShared = this.devices.some(other => other !== device && Date.now() - other.changed < AT_ONCE);
    if (!isShared && (press.lines ?? lines) !== lines) {
      this.fault(`${what}, but the ${device.name} showed ${press.lines || 'nothing'}`);
    } else if (!isShared && total !== undefined && Math.abs(total - totalAmount) > 0.011) {
      this.fault(`${what}, but the ${device.name} showed ${total}`);
    }
    // The checks below apply even if another device has just changed something.
    const { paid, right } = this.held.feesOf(order);
    if (paid !== right) this.fault(`${what}, with the delivery fee ${paid} instead of ${right}`);
    const names = amounts.map(([name]) => name);
    const taken = order.branchDeliveryTypeId === FROM_STORE ? names.filter(name => device.own.includes(name)) : [];
    if (taken.length) this.fault(`${what} for a cart from the store, but contains ${taken.join(', ')}, too`);
    this.checkAmounts(names);
  }

  /**
   * Reports products that were lost or ordered twice, and payments without an order. Call this when all devices are
   * idle and up to date.
   */
  checkAll(): void {
    this.checkNeighbour();
    this.checkAmounts(this.wants.names, true);
    this.checkPayments();
  }

  /** Reports a fault unless the neighbour's cart contains exactly the neighbour's own products. */
  private checkNeighbour(): void {
    const lists = this.held.cartsOf(NEIGHBOUR).map(({ amounts }) => this.listAsText(amounts));
    if (lists.join(' and ') !== this.neighbours) {
      this.fault(
        `the neighbour's cart should contain ${this.neighbours}, but contains ${lists.join(' and ') || 'nothing'}`,
      );
    }
  }

  /**
   * Reports products whose quantity in carts and orders is wrong. If the devices aren't at rest, a quantity may be too
   * low, because products may be in neither while a request is in progress.
   */
  private checkAmounts(names: string[], isAtRest = false): void {
    const { held, orders, wants } = this;
    const wrong = names.flatMap(name => {
      const has = (order: PlacedOrder) => held.amountsIn(order).some(([each]) => each === name);
      const orderedAt = orders.some(has) ? (this.orderedAt.get(name) ?? 0) : Infinity;
      const { least, most } = wants.expectedAmount(name, orderedAt);
      const [ordered, inCart] = [held.amountOrdered(name), held.amountInCarts(name)];
      const amount = ordered + inCart;
      if (amount <= most && (amount >= least || !isAtRest)) return [];
      const wanted = least === most ? most : `${least} to ${most}`;
      return `there should be ${wanted} ${name}, but there are ${ordered} in orders and ${inCart} in the cart`;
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
      if (count !== 1) this.fault(`order ${this.orderOfCart.get(cart)} has ${count} payments`);
    }
  }
}
