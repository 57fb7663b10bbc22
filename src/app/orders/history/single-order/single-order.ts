import { formatDate } from '@angular/common';
import { Component, OnInit, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { getDeliveryTypeText } from '../../../areas/delivery-methods';
import { Cart } from '../../../cart/cart';
import { SOURCES } from '../../../cart/enums';
import { Config } from '../../../frame/config/config';
import { MDesign } from '../../../frame/dialogs/m-design';
import { getDateTimeFormat } from '../../../frame/filters/dates';
import { FILTERS } from '../../../frame/filters/filters';
import { translate } from '../../../frame/filters/translate';
import { LoadFailed } from '../../../frame/widgets/load-failed';
import { productName } from '../../../product/filters';
import { type LineGroup, type ListedLine, groupLines, lacksProperty } from '../order-lines';
import { OrderStatusButton } from '../order-status';
import { Orders } from '../../orders';
import { shortSlotText } from '../../slot-text';
import type { Order } from '../../types';
import { PickLine } from './pick-line/pick-line';
import { type PickedLine, canPick, lineInCart, pickedLine } from './picked-line';

/** A past order, from which the shopper puts what they want into the cart again. */
@Component({
  selector: 'qv-single-order',
  imports: [FILTERS, LoadFailed, OrderStatusButton, PickLine],
  templateUrl: './single-order.html',
  styleUrl: './single-order.scss',
})
export class SingleOrderItemCtrl implements OnInit {
  private readonly cart = inject(Cart);
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly orders = inject(Orders);
  private readonly state = inject(StateService);

  private readonly orderId: number = this.state.params['oid'];
  protected order?: Order;
  protected linesByCategories: LineGroup[] = [];
  protected readonly items = new Map<ListedLine, PickedLine | undefined>();
  protected hasFailed = false;
  protected isImporting = false;
  protected readonly slotText = shortSlotText;

  ngOnInit(): void {
    void this.load();
  }

  protected async load(): Promise<void> {
    this.hasFailed = false;
    try {
      const order = await this.orders.getOrderDetails(this.orderId, { ownLoading: true });
      this.linesByCategories = groupLines(order.lines ?? []);
      order.lines = this.linesByCategories.flatMap(({ lines }) => lines);
      for (const line of order.lines) this.items.set(line, pickedLine(line));
      this.order = order;
      void this.cart.setCartLineReplacements(order.lines);
    } catch {
      this.hasFailed = true;
    }
  }

  protected get isDelivery(): boolean {
    return getDeliveryTypeText(this.order?.branchDeliveryTypeId) === 'delivery';
  }

  protected get timePlaced(): string {
    return formatDate(this.order!.timePlaced!, getDateTimeFormat(), 'en');
  }

  /** Those that can be ticked. */
  protected get pickable(): PickedLine[] {
    return [...this.items]
      .filter(([line, item]) => item?.quantity && !line.isProductOutOfStock && canPick(this.cart, item))
      .map(([, item]) => item!);
  }

  protected get selected(): PickedLine[] {
    return this.pickable.filter(({ isTicked }) => isTicked);
  }

  /** The whole order: what the shop took for something else only where that can't be had now. */
  protected get whole(): PickedLine[] {
    const { pickable } = this;
    const lines = new Map([...this.items].map(([{ id }, item]) => [id, item]));
    const replaced = [...this.items].filter(([{ substituteId }]) => {
      const ordered = substituteId && lines.get(substituteId);
      return ordered && (pickable.includes(ordered) || lineInCart(this.cart, ordered));
    });
    const left = new Set(replaced.map(([, item]) => item));
    return pickable.filter(item => !left.has(item));
  }

  protected get isAllSelected(): boolean {
    const { whole } = this;
    return !!whole.length && whole.every(({ isTicked }) => isTicked);
  }

  protected selectAll(): void {
    const isTicked = !this.isAllSelected;
    for (const item of isTicked ? this.whole : this.pickable) item.isTicked = isTicked;
  }

  protected async importOrderToCart(): Promise<void> {
    const { selected: lines, cart } = this;
    if (this.isImporting) return;
    if (!lines.length) return this.design.alert('No products were selected');
    const names = lines.filter(lacksProperty).map(({ product }) => productName(product));
    if (names.length) {
      return this.design.alert(`${translate('Product properties need to be selected for')}: ${names.join(', ')}`);
    }
    if (cart.checkHeavyLimitBeforeAddLines(lines)) return;
    this.isImporting = true;
    const hasFee = this.config.retailer?.settings.includeDeliveryFeeInCart === 'true';
    if (hasFee && !cart.getLines().length) cart.addDeliveryFeeLineIfNeeded();
    const added = lines.map(({ product, quantity, soldBy, isCase, productPropertyValueId, comments }) => ({
      ...{ product, quantity, soldBy, isCase, productPropertyValueId, comments },
    }));
    await cart.addLines(added, SOURCES.ORDER).then(
      () => this.state.go('app.cart'),
      () => undefined,
    );
    this.isImporting = false;
  }
}
