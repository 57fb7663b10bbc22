import type { Cart } from '../../demo/cart.ts';
import { DELIVERY_PRODUCTS, EVENING, FEES, feeProduct } from '../../demo/data/branches.ts';
import type { PlacedOrder } from '../../demo/data/orders.ts';
import type { State } from '../../demo/state.ts';
import type { Amounts } from './device.ts';

/** Id of the sample shopper, who uses all devices of the household. */
export const UID = 501;
/** Id of another shopper, who sometimes uses a device of the household. */
export const NEIGHBOUR = 503;
const PRODUCT = 1;
const FEE = 2;
/** The `deliveryTypeId` of areas with scheduled delivery. */
const DELIVERED = 1;
/** The `deliveryTimeTypeId` of orders with express delivery. */
const EXPRESS = 5;

/** Reads the carts and orders of the sample shopper from the state of the demo back end. */
export class Held {
  private readonly weighed: Set<string>;

  constructor(private readonly state: State) {
    this.weighed = new Set(state.products.filter(({ isWeighable }) => isWeighable).map(englishName));
  }

  get orders(): PlacedOrder[] {
    return this.state.orders.filter(({ userId }) => userId === UID);
  }

  get carts() {
    return this.cartsOf(UID);
  }

  cartsOf(uid: number): { id: number; editOrderId?: number; amounts: Amounts }[] {
    const carts = [...this.state.carts.values()].filter(({ owner }) => owner === uid);
    return carts.map(({ id, editOrderId, lines }) => ({ id, editOrderId, amounts: this.amountsInCart(lines) }));
  }

  isWeighed(name: string): boolean {
    return this.weighed.has(name);
  }

  /**
   * Returns the products of an order with their quantities. A weighed product always counts as 1, because its quantity
   * may be in pieces in the cart and in kilograms in the order.
   */
  amountsIn(order?: PlacedOrder): Amounts {
    const goods = order?.lines?.filter(({ type }) => type === PRODUCT) ?? [];
    return goods.map(({ name = '', quantity = 0 }) => this.amountOf(name, quantity));
  }

  /** Returns the products that a request would delete from a cart if it were handled now. */
  amountsDeleted(url: string, body: string): Amounts {
    const cart = this.state.carts.get(Number(/\/carts\/(\d+)/.exec(url)?.[1]));
    if (!cart || !body) return [];
    const { lines = [] } = JSON.parse(body) as { lines?: { delete?: true; retailerProductId?: number }[] };
    const gone = new Set(lines.flatMap(line => (line.delete ? line.retailerProductId : [])));
    const isGone = ([, line]: [string, { retailerProductId?: number }]) => gone.has(line.retailerProductId);
    return this.amountsInCart(new Map([...cart.lines].filter(isGone)));
  }

  private amountsInCart(lines: Cart['lines']): Amounts {
    const goods = [...lines.values()].filter(({ type }) => type === PRODUCT);
    const nameOf = (id?: number) => englishName(this.state.products.find(product => product.id === id)!);
    return goods.map(({ quantity = 0, retailerProductId }) => this.amountOf(nameOf(retailerProductId), quantity));
  }

  private amountOf(name: string, quantity: number): Amounts[number] {
    return [name, this.isWeighed(name) ? 1 : quantity];
  }

  amountOrdered(name: string): number {
    return this.orders.reduce((sum, order) => sum + findAmount(name, this.amountsIn(order)), 0);
  }

  /**
   * Returns how many of a product are in the shopper's carts. Several carts don't add up, because merging them keeps
   * only one line of a product. The products of an order being edited are subtracted from its cart.
   */
  amountInCarts(name: string): number {
    const amounts = this.carts.map(cart => {
      const edited = this.orders.find(({ id }) => id === cart.editOrderId);
      return findAmount(name, cart.amounts) - findAmount(name, this.amountsIn(edited));
    });
    return Math.max(0, ...amounts);
  }

  /**
   * Returns the ids of the delivery fee products in an order: `paid` are those that it contains, and `right` is the one
   * that its area and time require.
   */
  feesOf({ branchAreaId, deliveryTimeTypeId, lines = [], shippingTimeFrom = '' }: PlacedOrder) {
    const areas = this.state.retailer.branches.flatMap(branch => branch.areas);
    const { deliveryProduct_Id: usual, deliveryTypeId } = areas.find(({ id }) => id === branchAreaId)!;
    const isEvening = deliveryTypeId === DELIVERED && new Date(shippingTimeFrom).getUTCHours() >= 18;
    const planned = isEvening ? feeProduct(FEES[usual!] + EVENING) : usual;
    const right = deliveryTimeTypeId === EXPRESS ? DELIVERY_PRODUCTS.express : planned;
    const paid = lines.filter(({ type }) => type === FEE).map(({ product }) => product?.id);
    return { paid: paid.join(' and ') || 'none', right: String(right ?? 'none') };
  }
}

/** Returns the quantity of a product, or 0 if the list doesn't contain it. */
export const findAmount = (name: string, amounts: Amounts): number => amounts.find(([each]) => each === name)?.[1] ?? 0;

export const englishName = ({ names }: { names?: Record<number, { short?: string }> }): string =>
  names?.[2].short ?? '';
