import { Component, DestroyRef, inject } from '@angular/core';
import { AnchorUISref, StateService, UISref } from '@uirouter/angular';
import { DeliveryMode } from '../../../areas/delivery-mode';
import { DELIVERY_TYPES } from '../../../areas/enums';
import { ActiveLines } from '../../../cart/active-lines';
import { Cart } from '../../../cart/cart';
import type { NewLine } from '../../../cart/types';
import { ShoppingList } from '../../../catalog/shopping-lists/shopping-list';
import type { ApiOptions } from '../../../frame/api/types';
import { Config } from '../../../frame/config/config';
import { MDesign } from '../../../frame/dialogs/m-design';
import { Events } from '../../../frame/events';
import { FILTERS } from '../../../frame/filters/filters';
import { translate } from '../../../frame/filters/translate';
import { quietly } from '../../../frame/quietly';
import { createScreenReplacer } from '../../../frame/routing/giving-way';
import { staying } from '../../../frame/staying';
import { task } from '../../../frame/task';
import { onReturnOrReconnect, refreshWhenOld } from '../../../frame/when-back';
import { LoadFailed } from '../../../frame/widgets/load-failed';
import { NearRows } from '../../../frame/widgets/near-rows';
import { productName } from '../../../product/filters';
import { hasPickedProducts } from '../../amounts';
import { EditCheck } from '../../edit/edit-check';
import { isOrderEditable } from '../../edit/edit-policy';
import { ORDER_STATUSES } from '../../enums';
import { HistoryLine } from '../history-line/history-line';
import {
  type LineGroup,
  countItems,
  groupLines,
  hasOriginalPrices,
  lacksChosenProperty,
  soldByOf,
} from '../order-lines';
import { OrderPayment } from '../order-payment/order-payment';
import { OrderStatusButton } from '../order-status';
import { Orders } from '../../orders';
import { isDelivery, shortSlotText } from '../../slot-text';
import type { Order, OrderLine } from '../../types';

/** The screen of a placed order. It shows the slot, the costs, what was ordered, and what the shopper got. */
@Component({
  selector: 'qv-single-order-history',
  imports: [AnchorUISref, FILTERS, HistoryLine, LoadFailed, NearRows, OrderPayment, OrderStatusButton, UISref],
  templateUrl: './single-order-history.html',
  styleUrl: './single-order-history.scss',
})
export class SingleOrderHistoryCtrl {
  private readonly activeLines = inject(ActiveLines);
  private readonly cart = inject(Cart);
  private readonly check = inject(EditCheck);
  private readonly config = inject(Config);
  private readonly delivery = inject(DeliveryMode);
  private readonly design = inject(MDesign);
  private readonly giveWay = createScreenReplacer('app.ordersHistory');
  private readonly orders = inject(Orders);
  private readonly shoppingList = inject(ShoppingList);
  private readonly state = inject(StateService);
  private readonly staying = staying();

  protected readonly orderId: number = this.state.params['oid'];
  protected order?: Order;
  protected linesByCategories: LineGroup[] = [];
  protected itemsCount = 0;
  protected isChanged = false;
  protected readonly CANCELLED = ORDER_STATUSES.CANCELLED;
  protected readonly slotText = shortSlotText;
  protected readonly isDelivery = isDelivery;
  protected readonly showReceivedOrderData = hasPickedProducts;

  constructor() {
    const [destroyRef, events] = [inject(DestroyRef), inject(Events)];
    const refresh = () => void this.load();
    events.on('orders.cancelOrder', refresh, destroyRef);
    events.on('order.update.timeslot.refresh', refresh, destroyRef);
    onReturnOrReconnect(() => this.reloadIfChanged());
    refreshWhenOld(() => this.loadOrder({ fireAndForgot: true }));
    refresh();
  }

  /** Reloads the order if its status or slot has changed, because of another device or the store. */
  private async reloadIfChanged(): Promise<void> {
    const now = await quietly(this.staying(this.orders.getOrderStatus(this.orderId)));
    const { statusId, shippingTimeFrom = now?.shippingTimeFrom } = this.order ?? {};
    if (now && this.order && (now.statusId !== statusId || now.shippingTimeFrom !== shippingTimeFrom))
      await this.load();
  }

  protected readonly load = task(() =>
    // If an order is already visible, it stays after a failure.
    this.loadOrder({ ownLoading: true }).catch(failure => (this.order ? undefined : this.giveWay(failure))),
  );

  private async loadOrder(options: ApiOptions): Promise<void> {
    const order = await this.orders.getOrderDetails(this.orderId, options);
    // Without the configuration, the “Edit order” button would be missing. It would appear later, just where the
    // shopper may be about to tap.
    await this.config.waitForInit();
    this.linesByCategories = groupLines(order.lines ?? []);
    order.lines = this.linesByCategories.flatMap(({ lines }) => lines);
    this.itemsCount = countItems(order.lines);
    this.isChanged = hasOriginalPrices(order.lines);
    this.order = order;
    void this.cart.setCartLineReplacements(order.lines);
  }

  /**
   * Whether the shopper can edit the order, or cancel it if `isForCancelling`. If the retailer offers express delivery,
   * express orders can only be cancelled.
   */
  protected isOrderEditable(isForCancelling = false): boolean {
    const isExpress = this.delivery.isOffered && this.order?.branchDeliveryTypeId === DELIVERY_TYPES.EXPRESS_DELIVERY;
    return isOrderEditable(this.order) && (isForCancelling || !isExpress);
  }

  protected cancelOrder(): void {
    quietly(this.orders.cancelOrder(this.order!));
  }

  protected readonly editOrder = task(async () => {
    const order = this.order!;
    const mayEdit = await this.check.checkOrExplain(order, this.staying);
    if (mayEdit) await this.orders.editOrderDialog(order).catch(() => void this.reloadIfChanged());
  });

  /**
   * Adds the order's products to a shopping list. If a property of a product (such as its cut) still has to be chosen,
   * only offers to open the screen where the shopper can do that.
   */
  protected readonly importOrderToShoppingList = task(async () => {
    const lines = (this.order!.lines ?? []).filter(canGoToList);
    const unclear = lines.filter(lacksChosenProperty).map(({ product }) => translate(productName(product)));
    if (unclear.length) {
      const content = `${translate('Product properties need to be selected for', ':')} ${unclear.join(', ')}`;
      const wantsToChoose = await this.design.confirm({ title: 'Dear customer', content, ok: 'More details' });
      if (wantsToChoose) this.state.go('app.singleOrder', { oid: this.orderId });
      return;
    }
    const { shopLists: shoppingLists } = await this.staying(this.shoppingList.getLists());
    let active: NewLine[] | undefined;
    const inputs = {
      shoppingLists,
      create: (name: string) => this.shoppingList.create(name),
      // Computed only once, because `getActiveLines` shows an alert with the products that are no longer sold.
      add: (listId: number) =>
        this.shoppingList.patchShopListItems(
          listId,
          (active ??= this.activeLines.getActiveLines(lines.map(toListLine))),
        ),
    };
    const load = () =>
      import('../../../catalog/shopping-lists/import-to-shopping-list-dialog/import-to-shopping-list-dialog').then(
        m => m.ImportToShoppingListDialog,
      );
    // `multiple` lets the alert about products that are no longer sold open above this dialog.
    const isDone = await this.design.dialog({ load, inputs, multiple: true, focusOnOpen: false }).catch(() => false);
    if (isDone) await this.design.alert('Your shopping list was updated');
  });
}

/** Whether a line can be added to a shopping list. Free texts and replacements can't. */
const canGoToList = ({ substituteId, quantity, isPseudo }: OrderLine): boolean =>
  !substituteId && !!quantity && !isPseudo;

const toListLine = ({
  productPropertyValueId: id,
  productPropertyValue = id ? { id } : undefined,
  ...line
}: OrderLine) => ({
  ...line,
  soldBy: soldByOf(line),
  quantity: (!line.isCase && line.weighableProductUnits) || line.quantity,
  productPropertyValue,
});
