import { ListPages } from '../../catalog/lists/list-pages';
import { PAGE_SIZE } from '../../catalog/lists/search-params';
import type { Order } from '../types';

interface OrderPage {
  orders: Order[];
  total: number;
}

/** The shopper's orders, the newest first. */
export class OrderPages extends ListPages<Order, OrderPage> {
  constructor(private readonly getOrders: (start: number, max: number) => Promise<Order[]>) {
    super(async start => {
      // What is no list fails here, where the screen can offer another try.
      const orders = [...(await getOrders(start, PAGE_SIZE))];
      return { orders, total: start + orders.length };
    });
  }

  /** Takes in what has changed while the shopper was elsewhere. */
  async refresh(): Promise<void> {
    this.take(await this.getOrders(0, PAGE_SIZE));
  }

  protected add({ orders }: OrderPage): number {
    this.take(orders);
    return orders.length;
  }

  /** An order that came in between moves the others on, so that a page may repeat some. */
  private take(orders: Order[]): void {
    const known = new Map(this.items.map(order => [order.id, order]));
    for (const order of orders) {
      const listed = known.get(order.id);
      if (listed) Object.assign(listed, order);
      else this.items.push(order);
    }
  }
}
