import type { Cart } from '../../demo/cart.ts';
import type { PlacedOrder } from '../../demo/data/orders.ts';
import type { Demo } from '../../demo/server.ts';
import type { Amounts, Device } from './device.ts';

/** The sample shopper. */
export const UID = 501;
export const NEW = 1;
const CANCELLED = 4;
const PRODUCT = 1;
/** What two devices change within that time goes together: the last one wins. */
export const AT_ONCE = 10_000;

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
  readonly fresh: string[];
  /** By product, whether it has to stay: not what was removed, given up, or meant for a placed order. */
  private readonly wanted = new Map<string, boolean>();
  /** When more of a product was wanted last: after its order, or just before, that is for the next one. */
  readonly moreAt = new Map<string, number>();
  private readonly known: Map<number, string>;
  private readonly orderOfCart = new Map<number, number>();
  private readonly madeAt = new Map<number, number>();
  private readonly weighed: Set<string>;

  constructor(
    private readonly demo: Demo,
    private readonly tell: (step: string, device: Device) => void,
    private readonly fault: (text: string) => void,
  ) {
    const { state } = demo;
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
  }

  get orders(): PlacedOrder[] {
    return this.demo.state.orders.filter(({ userId }) => userId === UID);
  }

  get carts(): { id: number; editOrderId?: number; names: string[] }[] {
    const nameOf = (id?: number) => english(this.demo.state.products.find(product => product.id === id)!);
    return [...this.demo.state.carts.values()]
      .filter(({ owner }) => owner === UID)
      .map(cart => ({
        id: cart.id,
        editOrderId: cart.editOrderId,
        names: inCart(cart).map(({ retailerProductId }) => nameOf(retailerProductId)),
      }));
  }

  /** Without the amount of what is weighed, which is in pieces here and in kilograms there. */
  list(amounts: Amounts): string {
    const texts = amounts.map(([name, amount]) => (this.weighed.has(name) ? name : `${amount} ${name}`));
    return texts.sort().join(', ');
  }

  isWanted(name: string): boolean {
    return this.wanted.has(name);
  }

  /** An order is in edit, on whichever device: what is put in may be meant for it. */
  get isEditing(): boolean {
    return this.carts.some(({ editOrderId }) => editOrderId);
  }

  want(name: string, hasToStay: boolean): void {
    this.wanted.set(name, hasToStay);
  }

  giveUp(names: Iterable<string> = [...this.wanted.keys()]): void {
    for (const name of names) if (this.wanted.has(name)) this.wanted.set(name, false);
  }

  /** Each change of an order is due to a button, and is what stood beside it. */
  look(): void {
    for (const order of this.orders) {
      const { id, statusId, cartId } = order;
      const [before, now] = [this.known.get(id), JSON.stringify(order)];
      if (before === now) continue;
      this.known.set(id, now);
      this.madeAt.set(id, Date.now());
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
    this.tell(`-> ${what}`, press.device);
    if (kind === 'cancelled') return;
    const { device, total } = press;
    const isShared = this.devices.some(other => other !== device && Date.now() - other.changed < AT_ONCE);
    if (!isShared && (press.lines ?? lines) !== lines) {
      this.fault(`${what}, where the ${device.name} showed ${press.lines || 'nothing'}`);
    } else if (!isShared && total !== undefined && Math.abs(total - totalAmount) > 0.011) {
      this.fault(`${what}, where the ${device.name} showed ${total}`);
    }
    const names = new Set(goods(order).map(({ name }) => name));
    const isTwice = (other: PlacedOrder) =>
      other.id !== id && goods(other).some(({ name = '' }) => names.has(name) && !this.isMore(name, other.id));
    const twice = this.orders.find(isTwice);
    if (twice) this.fault(`${what}, with products that order ${twice.id} has already`);
  }

  /** More of the product is wanted than that order has. */
  private isMore(name: string, orderId: number): boolean {
    return (this.moreAt.get(name) ?? 0) > (this.madeAt.get(orderId) ?? 0) - AT_ONCE;
  }

  /** Nothing is lost, ordered twice or paid without an order, once all are at rest. */
  check(): void {
    const { carts } = this;
    const placed = new Map(this.orders.flatMap(order => goods(order).map(({ name = '' }) => [name, order.id])));
    const twice = carts
      .flatMap(({ editOrderId, names }) => (editOrderId ? [] : names))
      .filter(name => placed.has(name) && !this.isMore(name, placed.get(name)!));
    if (twice.length) this.fault(`a cart holds what order ${placed.get(twice[0])} has: ${twice.join(', ')}`);
    const isThere = (name: string) => placed.has(name) || carts.some(({ names }) => names.includes(name));
    const gone = [...this.wanted].flatMap(([name, isWanted]) => (isWanted && !isThere(name) ? name : []));
    if (gone.length) this.fault(`nobody removed or ordered ${gone.join(', ')}, and no cart has it any more`);
    this.checkPayments();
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

const inCart = ({ lines }: Cart) => [...lines.values()].filter(({ type }) => type === PRODUCT);

const english = ({ names }: { names?: Record<number, { short?: string }> }): string => names?.[2].short ?? '';
