import { Component, DestroyRef, inject } from '@angular/core';
import { AnchorUISref, UISref } from '@uirouter/angular';
import { Session } from '../../../account/session';
import { DELIVERY_TYPES } from '../../../areas/enums';
import type { Sorter } from '../../../catalog/filters/filters-manager';
import type { SideFilter } from '../../../catalog/filters/side-filter';
import { ToolBar } from '../../../catalog/filters/tool-bar/tool-bar';
import { PagesEnd } from '../../../catalog/lists/pages-end/pages-end';
import { Config } from '../../../frame/config/config';
import { Events } from '../../../frame/events';
import { FILTERS } from '../../../frame/filters/filters';
import { QvIcon } from '../../../frame/icons/icon';
import { IMAGES_PATHS } from '../../../frame/images';
import { quietly } from '../../../frame/quietly';
import { Places } from '../../../frame/routing/places';
import { staying } from '../../../frame/staying';
import { refreshWhenOld } from '../../../frame/when-back';
import { shownAmount } from '../../amounts';
import { EditCheck } from '../../edit/edit-check';
import { isOrderEditable } from '../../edit/edit-policy';
import { ORDER_STATUSES } from '../../enums';
import { OrderPages } from '../order-pages';
import { OrderStatusButton } from '../order-status';
import { Orders } from '../../orders';
import { isDelivery, shortSlotText } from '../../slot-text';
import type { Order } from '../../types';

/** The screen with the shopper's placed orders. The shopper can view, edit and reorder them from here. */
@Component({
  selector: 'qv-orders-history',
  imports: [AnchorUISref, FILTERS, OrderStatusButton, PagesEnd, QvIcon, ToolBar, UISref],
  templateUrl: './orders-history.html',
  styleUrl: './orders-history.scss',
})
export class OrdersHistoryCtrl {
  private readonly check = inject(EditCheck);
  private readonly config = inject(Config);
  private readonly orders = inject(Orders);
  private readonly session = inject(Session);
  private readonly staying = staying();

  protected readonly pages = new OrderPages(async (start, max) => {
    const orders = await this.orders.getOrders(start, max, { fireAndForgot: true });
    // Without the configuration, the “Edit order” buttons would be missing. They would appear later, just where the
    // shopper may be about to tap.
    await this.config.waitForInit();
    return orders;
  });
  protected readonly poster = IMAGES_PATHS.SHOPPING_LIST_POSTER;
  /** Empty, because the tool bar is only used for sorting here. */
  protected readonly filters: SideFilter[] = [];
  protected readonly sorters = [
    { name: 'itemsCount', title: 'Items count' },
    { name: 'timePlaced', title: 'Time placed' },
  ];
  private readonly places = inject(Places);
  protected sortBy: Sorter = (this.places.getKept(OrdersHistoryCtrl) as Sorter) ?? { name: 'timePlaced', isDesc: true };
  protected readonly placeholders = [1, 2, 3];
  protected readonly NEW = ORDER_STATUSES.NEW;
  protected readonly shownAmount = shownAmount;
  protected readonly slotText = shortSlotText;
  protected readonly isDelivery = isDelivery;
  /** The order for which `editOrder` is in progress. Until that is done, all “Edit order” buttons do nothing. */
  protected asked?: Order;

  constructor() {
    const [destroyRef, events] = [inject(DestroyRef), inject(Events)];
    this.places.keepOnLeave(OrdersHistoryCtrl, () => this.sortBy, destroyRef);
    const refresh = () => void quietly(this.pages.refresh());
    events.on('orders.cancelOrder', refresh, destroyRef);
    events.on('order.update.timeslot.refresh', refresh, destroyRef);
    refreshWhenOld(() => this.pages.refresh());
    const { uid } = this.session.getUserLoginData() ?? {};
    const isOwn = this.pages.items.every(({ userId }) => !userId || userId === uid);
    // If the list is still cached from the last visit, refreshes it, because the orders may have changed since, for
    // example by an edit.
    void (isOwn ? (this.pages.start() ?? quietly(this.pages.refresh())) : this.pages.reset());
  }

  protected get sorted(): Order[] {
    const { name, isDesc } = this.sortBy;
    const value = (order: Order) => order[name as 'itemsCount' | 'timePlaced'] ?? 0;
    const compare = (a: Order, b: Order) => (value(a) < value(b) ? -1 : value(a) > value(b) ? 1 : 0);
    return name ? this.pages.items.toSorted((a, b) => (isDesc ? compare(b, a) : compare(a, b))) : this.pages.items;
  }

  protected address({ addressText, city, zipCode }: Order): string {
    return [addressText, city, zipCode].filter(Boolean).join(', ');
  }

  protected isOrderEditable(order: Order): boolean {
    return order.branchDeliveryTypeId !== DELIVERY_TYPES.EXPRESS_DELIVERY && isOrderEditable(order);
  }

  protected async editOrder(order: Order): Promise<void> {
    if (this.asked) return;
    this.asked = order;
    const mayEdit = await this.check.checkOrExplain(order, this.staying);
    if (mayEdit) await quietly(this.orders.editOrderDialog(order));
    this.asked = undefined;
  }
}
