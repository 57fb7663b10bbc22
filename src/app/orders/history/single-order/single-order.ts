import { Component, DestroyRef, inject, viewChildren } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { Cart } from '../../../cart/cart';
import { SOURCES } from '../../../cart/enums';
import { LinesImport } from '../../../cart/lines-import';
import {
  type Direction,
  type ListItem,
  ensurePropertiesChosen,
  lineInCart,
  quantityAfterTap,
  toCartLine,
} from '../../../catalog/shopping-lists/items';
import { restoreAndKeepChoice } from '../../../catalog/shopping-lists/kept-choice';
import { ListItemRow } from '../../../catalog/shopping-lists/list-item/list-item';
import { MDesign } from '../../../frame/dialogs/m-design';
import { formatMoment } from '../../../frame/filters/dates';
import { FILTERS } from '../../../frame/filters/filters';
import { createScreenReplacer } from '../../../frame/routing/giving-way';
import { Places } from '../../../frame/routing/places';
import { task } from '../../../frame/task';
import { LoadFailed } from '../../../frame/widgets/load-failed';
import { NearRows } from '../../../frame/widgets/near-rows';
import { productName } from '../../../product/filters';
import { type LineGroup, type ListedLine, groupLines } from '../order-lines';
import { OrderStatusButton } from '../order-status';
import { Orders } from '../../orders';
import { isDelivery, shortSlotText } from '../../slot-text';
import type { Order } from '../../types';
import { canPick, toPickableItem } from './picked-line';

/** What the shopper has chosen for each line, by the ids of the lines. */
type Choice = Record<string, Partial<ListItem>>;

/** The screen of a past order, from which the shopper can put products into the cart again. */
@Component({
  selector: 'qv-single-order',
  imports: [FILTERS, ListItemRow, LoadFailed, NearRows, OrderStatusButton],
  templateUrl: './single-order.html',
  styleUrl: './single-order.scss',
})
export class SingleOrderItemCtrl {
  private readonly cart = inject(Cart);
  private readonly linesImport = inject(LinesImport);
  private readonly design = inject(MDesign);
  private readonly destroyRef = inject(DestroyRef);
  private readonly giveWay = createScreenReplacer('app.ordersHistory');
  private readonly orders = inject(Orders);
  private readonly state = inject(StateService);

  private readonly orderId: number = this.state.params['oid'];
  protected order?: Order;
  protected linesByCategories: LineGroup[] = [];
  protected readonly items = new Map<ListedLine, ListItem | undefined>();
  private readonly places = inject(Places);
  private readonly beforeReload = restoreAndKeepChoice(`order ${this.orderId}`, () => this.choice);
  /** What the shopper had chosen when they left this screen or reloaded the page, if they have come back to it. */
  private readonly chosen = (this.places.getKept(SingleOrderItemCtrl) as Choice | undefined) ?? this.beforeReload;
  private readonly rows = viewChildren<NearRows<ListedLine>>(NearRows);
  protected readonly slotText = shortSlotText;
  protected readonly isDelivery = isDelivery;

  constructor() {
    this.places.keepOnLeave(SingleOrderItemCtrl, () => this.choice, this.destroyRef);
    void this.load();
  }

  protected readonly load = task(async () => {
    const order = await this.orders.getOrderDetails(this.orderId, { ownLoading: true }).catch(this.giveWay);
    if (!order) return;
    this.linesByCategories = groupLines(order.lines ?? []);
    order.lines = this.linesByCategories.flatMap(({ lines }) => lines);
    for (const line of order.lines) {
      const item = toPickableItem(line);
      const chosen = this.chosen[line.id];
      if (item && chosen) Object.assign(item, chosen).product.soldBy = chosen.soldBy ?? undefined;
      this.items.set(line, item);
    }
    this.order = order;
    void this.cart.setCartLineReplacements([...this.items.values()].filter(item => !!item));
  });

  private get choice(): Choice {
    if (!this.order) return this.chosen;
    const { selected } = this;
    const items = [...this.items].filter(([, item]) => item);
    return Object.fromEntries(
      items.map(([{ id }, item]) => {
        const { quantity, soldBy, productPropertyValueId } = item!;
        // Uses `selected`, which leaves out products that are in the cart. If the shopper removes such a product from
        // the cart later, it shouldn't be ticked when they return to this screen.
        return [id, { isChoosing: selected.includes(item!), quantity, soldBy, productPropertyValueId }];
      }),
    );
  }

  protected get timePlaced(): string {
    return formatMoment(this.order!.timePlaced, 'dateTime', false);
  }

  /** The products that the shopper can tick. */
  protected get pickable(): ListItem[] {
    return [...this.items].filter(([, item]) => item?.quantity && canPick(this.cart, item)).map(([, item]) => item!);
  }

  protected get selected(): ListItem[] {
    return this.pickable.filter(({ isChoosing }) => isChoosing);
  }

  /**
   * The products that “All” ticks. If the store had replaced a product, only the original one is ticked, unless that
   * isn't available now.
   */
  protected get itemsTickedByAll(): ListItem[] {
    const { pickable } = this;
    const lines = new Map([...this.items].map(([{ id }, item]) => [id, item]));
    const replaced = [...this.items].filter(([{ substituteId }]) => {
      const ordered = substituteId && lines.get(substituteId);
      return ordered && (pickable.includes(ordered) || lineInCart(this.cart, ordered, true));
    });
    const left = new Set(replaced.map(([, item]) => item));
    return pickable.filter(item => !left.has(item));
  }

  protected get isAllSelected(): boolean {
    const { itemsTickedByAll } = this;
    return !!itemsTickedByAll.length && itemsTickedByAll.every(({ isChoosing }) => isChoosing);
  }

  protected toggleAll(): void {
    const isChoosing = !this.isAllSelected;
    for (const item of isChoosing ? this.itemsTickedByAll : this.pickable) item.isChoosing = isChoosing;
  }

  protected changeQuantity(item: ListItem, direction: Direction): void {
    item.quantity = quantityAfterTap(item, direction);
  }

  protected readonly importOrderToCart = task(async () => {
    const { selected: lines } = this;
    if (!lines.length) return this.design.alert('No products were selected');
    const scrollToItem = (item: ListItem) => {
      const [line] = [...this.items].find(([, each]) => each === item)!;
      for (const rows of this.rows()) void rows.scrollToItem(line);
    };
    if (!(await ensurePropertiesChosen(lines, productName, this.design, [{ scrollToItem }]))) return;
    await this.linesImport.addAndOpenCart(lines.map(toCartLine), SOURCES.ORDER, this.destroyRef);
  });
}
