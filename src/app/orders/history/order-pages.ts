import { ListPages } from '../../catalog/lists/list-pages';
import { PAGE_SIZE } from '../../catalog/lists/search-params';
import type { Order } from '../types';

interface OrderPage {
  orders: Order[];
  total: number;
}

/** The shopper's orders, loaded page by page, beginning with the newest. */
export class OrderPages extends ListPages<Order, OrderPage> {
  constructor(private readonly getOrders: (start: number, max: number) => Promise<Order[]>) {
    super(async start => {
      // If the response isn't a list, this fails here, and the screen offers to try again.
      const orders = [...(await getOrders(start, PAGE_SIZE))];
      return { orders, total: start + orders.length };
    });
  }

  /** Requests the newest orders again, and updates the list with them. */
  async refresh(): Promise<void> {
    this.mergeOrders(await this.getOrders(0, PAGE_SIZE));
  }

  protected add({ orders }: OrderPage): number {
    this.mergeOrders(orders);
    return orders.length;
  }

  /**
   * Adds orders to the list, and updates those that it already has. A page may repeat orders of the page before,
   * because a new order moves all others down.
   */
  private mergeOrders(orders: Order[]): void {
    const known = new Map(this.items.map(order => [order.id, order]));
    for (const order of orders) {
      const listed = known.get(order.id);
      if (listed) Object.assign(listed, order);
      else this.items.push(order);
    }
  }
}
