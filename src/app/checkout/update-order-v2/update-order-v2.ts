import { Component, DestroyRef, ElementRef, OnInit, inject, input } from '@angular/core';
import { RawParams, StateService, Transition, TransitionService } from '@uirouter/angular';
import type { AreaTimes, SlotDay, TimeSlot } from '../../areas/types';
import { Cart } from '../../cart/cart';
import type { IrrelevantSalesResult } from '../../cart/irrelevant-sales';
import { QvDialogUrlManager } from '../../frame/dialogs/url-dialogs';
import { Events } from '../../frame/events';
import { TranslatePipe } from '../../frame/filters/translate';
import { quietly } from '../../frame/quietly';
import { Address } from '../../frame/routing/address';
import { Destination } from '../../frame/routing/destination';
import { CartSwap } from '../../orders/edit/cart-swap';
import { OrderEdit } from '../../orders/edit/order-edit';
import { SlotChange } from '../../orders/edit/slot-change';
import { EditStep, Orders } from '../../orders/orders';
import { EditOrderTimeslotCtrl } from './edit-time-slot/edit-time-slot';
import { UpdateOrderFinish } from './finish';
import { IrrelevantSalesCtrl } from './irrelevant-sales/irrelevant-sales';
import { LaunchEditOrderCtrl } from './launch-edit-order/launch-edit-order';
import { UpdateOrderV2Service } from './update-order-v2-service';

const STEPS: string[] = ['LAUNCH_EDIT', 'TIMESLOT', 'IRRE_SALES', 'FINISH'] satisfies EditStep[];

/**
 * The dialog for editing a placed order. Its steps: what to change, the choice of another slot, what isn't available in
 * that slot, and the confirmation.
 */
@Component({
  selector: 'qv-update-order-v2',
  imports: [EditOrderTimeslotCtrl, IrrelevantSalesCtrl, LaunchEditOrderCtrl, TranslatePipe, UpdateOrderFinish],
  templateUrl: './update-order-v2.html',
  styleUrl: './update-order-v2.scss',
  host: { class: 'edit-order-v2', tabindex: '-1', '(keydown.escape)': 'loading || close()' },
})
export class UpdateOrderV2Ctrl implements OnInit {
  private readonly address = inject(Address);
  private readonly cart = inject(Cart);
  private readonly carts = inject(CartSwap);
  private readonly destination = inject(Destination);
  private readonly dialogs = inject(QvDialogUrlManager);
  private readonly edit = inject(OrderEdit);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly events = inject(Events);
  private readonly orders = inject(Orders);
  private readonly slotChange = inject(SlotChange);
  private readonly state = inject(StateService);
  private readonly updates = inject(UpdateOrderV2Service);

  readonly orderId = input.required<number>();
  readonly step = input<string>();
  /** Whether closing the dialog ends the edit, because the edit begins in this dialog. */
  readonly isCancelOnClose = input(false);

  protected currentTab?: EditStep;
  /** Whether the shopper wants to change the slot, not the products. */
  private isForSlot = this.updates.isForSlot;
  private isLoading = false;
  private isClosing = false;
  /** The chosen slot. It is kept from step to step, until the dialog closes. */
  readonly delivery: { day?: SlotDay; slot?: TimeSlot | null; area?: AreaTimes } = {};
  /**
   * The new slot that the shopper chose earlier in this edit, if any. Stays the same while the dialog is open.
   * Otherwise, if an update failed, the slot just chosen would count as the order's current one, and the shopper
   * couldn't confirm it again.
   */
  readonly slotBefore = this.edit.slot;
  irreSalesData: IrrelevantSalesResult | null = this.cart.irreSalesData;

  get loading(): boolean {
    return this.isLoading;
  }

  /**
   * While the dialog is loading, its content is inert and loses the focus. Moves the focus to the dialog itself, so
   * that the keyboard still works there.
   */
  set loading(isLoading: boolean) {
    if (isLoading && !this.isLoading) this.element.focus({ preventScroll: true });
    this.isLoading = isLoading;
  }

  constructor() {
    const { events } = this;
    this.updates.isForSlot = false;
    const destroyed = inject(DestroyRef);
    events.on('order.update.timeslot.close', () => void this.close({ shouldKeepEditMode: true }), destroyed);
    events.on('order.update.timeslot.finish', () => this.showFinish(), destroyed);
    events.on('order.update.timeslot.stop-loading', () => (this.loading = false), destroyed);
    events.on('logout', () => void this.close({ shouldKeepEditMode: true }), destroyed);
    destroyed.onDestroy(inject(TransitionService).onStart({}, transition => this.endOnBack(transition)) as () => void);
  }

  ngOnInit(): void {
    const step = this.step() ?? '';
    this.currentTab = STEPS.includes(step) ? (step as EditStep) : 'LAUNCH_EDIT';
    // After a reload, it is no longer known what isn't available in the slot.
    const isLost = this.currentTab === 'IRRE_SALES' && !this.irreSalesData;
    if (isLost || !this.orderId()) void this.close({ shouldKeepEditMode: true });
  }

  /** Opens the choice of a slot. Puts the order into the cart first, unless it is being edited already. */
  async next(): Promise<void> {
    const orderId = this.orderId();
    const isCancelOnClose = this.isCancelOnClose() && this.edit.order?.id !== orderId;
    if (!(await this.openOrderInCart({ updateOrderV2: '1', step: 'TIMESLOT', isCancelOnClose, orderId }))) return;
    this.isForSlot = true;
    // The cart's screen has opened, which may have closed this dialog. In that case, a new dialog continues.
    this.updates.isForSlot = this.isClosingOrClosed;
    quietly(this.orders.openEditOrderDialog('TIMESLOT', isCancelOnClose, orderId));
    this.currentTab = 'TIMESLOT';
  }

  /** Puts the order into the cart and closes the dialog, so that the shopper can change the products there. */
  async editItemsInCart(): Promise<void> {
    // Opening the cart's screen closes this dialog. But if that screen was already open, the dialog has to be closed
    // here.
    const isOpen = await this.openOrderInCart({
      updateOrderV2: null,
      step: null,
      isCancelOnClose: null,
      orderId: null,
    });
    if (isOpen && !this.isClosingOrClosed) await this.close({ shouldKeepEditMode: true });
  }

  /**
   * Puts the order into the cart and opens the cart's screen. Returns whether that succeeded. If the order belongs to
   * another branch, the app reloads there, and opens the cart with `paramsAnew`.
   */
  private async openOrderInCart(paramsAnew: RawParams): Promise<boolean> {
    if (this.loading) return false;
    this.loading = true;
    try {
      await this.orders.enableEditOrder(this.orderId(), paramsAnew);
      return true;
    } catch {
      // The shopper has usually seen the reason, and may try again.
      return false;
    } finally {
      this.loading = false;
    }
  }

  /** Returns to the first step. Called if the order isn't being edited, because it can't get another slot then. */
  returnToFirstStep(): void {
    if (this.currentTab === 'TIMESLOT' && !this.loading && !this.isClosing) this.currentTab = 'LAUNCH_EDIT';
  }

  back(): void {
    this.currentTab = 'TIMESLOT';
  }

  showSales(sales: IrrelevantSalesResult): void {
    this.irreSalesData = sales;
    this.currentTab = 'IRRE_SALES';
  }

  /** Whether the dialog is closing or closed. If so, the order must not be moved to the chosen slot any more. */
  get isClosingOrClosed(): boolean {
    return this.isClosing || !this.state.params['updateOrderV2'];
  }

  async updateOrder(): Promise<void> {
    const { slot, area } = this.delivery;
    // Puts the fee of this slot into the cart again if it is no longer there, for example because the shopper has
    // opened the cart in another tab.
    if (slot && !this.slotChange.isTryingSlot) await this.slotChange.trySlot(slot, area);
    if (this.isClosingOrClosed) return;
    this.loading = true;
    const isChangeDeliveryTime = !!this.delivery.slot && (this.isForSlot || this.isCancelOnClose());
    await this.updates.editOrder({ isChangeDeliveryTime });
    this.loading = false;
  }

  /**
   * Closes the dialog. By default, also cancels an edit that has begun in this dialog, so that the order stays as it
   * was placed.
   */
  async close({ shouldKeepEditMode = !this.isCancelOnClose() } = {}): Promise<void> {
    // Ending the edit may reload the app for the shopper's own branch. The dialog mustn't open again then.
    await this.destination.openAfter([this.state.current.name!], () => this.end(shouldKeepEditMode));
    await this.dialogs.backClose();
  }

  /**
   * If the shopper closes the dialog with "back", cancels an edit that has begun in this dialog, as `close` does. Does
   * nothing if "back" only leads from a product to this dialog, or if the update is already being sent.
   */
  private async endOnBack(transition: Transition): Promise<void> {
    const isBack = this.address.isStepBack(transition);
    const isLeaving = isBack && this.dialogs.isUrlDialogOnTop && !transition.params()['updateOrderV2'];
    const isDone = this.isClosing || this.currentTab === 'LAUNCH_EDIT' || this.slotChange.isUnderWay;
    if (isLeaving && !isDone) await this.end();
  }

  private async end(shouldKeepEditMode = !this.isCancelOnClose()): Promise<void> {
    this.isClosing = true;
    this.cart.setIrreSalesData(null);
    if (!shouldKeepEditMode && this.currentTab !== 'LAUNCH_EDIT') {
      this.loading = true;
      if (this.edit.orderId) await this.carts.endEditOf(this.orderId(), 'closed');
      // After a reload, the cart may not have been read yet.
      else void this.edit.endOnceCartIsRead(this.orderId());
    }
    this.loading = false;
  }

  goToHomePage(): void {
    void this.updates.goToHomePage();
  }

  /** Shows the confirmation. Replaces the history entry, so that "back" doesn't return to the slots. */
  private showFinish(): void {
    this.loading = false;
    this.currentTab = 'FINISH';
    void this.state.go('.', { step: 'FINISH' }, { location: 'replace' });
  }
}
