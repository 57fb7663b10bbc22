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
 * Leads through the change of a placed order: what to change, another slot, what that slot doesn't allow, and that it
 * is done.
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
  /** Closing the dialog ends the edit, which began here. */
  readonly isCancelOnClose = input(false);

  protected currentTab?: EditStep;
  /** The shopper came for another slot. */
  private isForSlot = this.updates.isForSlot;
  private isLoading = false;
  private isClosing = false;
  /** What the shopper has chosen; it stays while the dialog is open. */
  readonly delivery: { day?: SlotDay; slot?: TimeSlot | null; area?: AreaTimes } = {};
  /** The new time that the order was to have before: one that is chosen here may be chosen again until it is updated. */
  readonly slotBefore = this.edit.slot;
  irreSalesData: IrrelevantSalesResult | null = this.cart.irreSalesData;

  get loading(): boolean {
    return this.isLoading;
  }

  /** What was pressed is out of reach meanwhile: the focus waits here, or the keyboard would have lost the dialog. */
  set loading(isLoading: boolean) {
    if (isLoading && !this.isLoading) this.element.focus({ preventScroll: true });
    this.isLoading = isLoading;
  }

  constructor() {
    const { events } = this;
    this.updates.isForSlot = false;
    const destroyed = inject(DestroyRef);
    events.on('order.update.timeslot.close', () => void this.close({ shouldKeepEditMode: true }), destroyed);
    events.on('order.update.timeslot.finish', () => this.finish(), destroyed);
    events.on('order.update.timeslot.stop-loading', () => (this.loading = false), destroyed);
    events.on('logout', () => void this.close({ shouldKeepEditMode: true }), destroyed);
    destroyed.onDestroy(inject(TransitionService).onStart({}, transition => this.leave(transition)) as () => void);
  }

  ngOnInit(): void {
    const step = this.step() ?? '';
    this.currentTab = STEPS.includes(step) ? (step as EditStep) : 'LAUNCH_EDIT';
    // What the slot doesn't allow isn't known any more after a reload.
    const isLost = this.currentTab === 'IRRE_SALES' && !this.irreSalesData;
    if (isLost || !this.orderId()) void this.close({ shouldKeepEditMode: true });
  }

  /** From choosing what to change to the slots: the order goes into the cart first, unless it is there with its changes. */
  async next(): Promise<void> {
    const orderId = this.orderId();
    const isCancelOnClose = this.isCancelOnClose() && this.edit.order?.id !== orderId;
    if (!(await this.reopen({ updateOrderV2: '1', step: 'TIMESLOT', isCancelOnClose, orderId }))) return;
    this.isForSlot = true;
    // The cart has opened by now, and this dialog with it closed: another goes on.
    this.updates.isForSlot = this.isLeft;
    quietly(this.orders.openEditOrderDialog('TIMESLOT', isCancelOnClose, orderId));
    this.currentTab = 'TIMESLOT';
  }

  /** From choosing what to change to the order's products. */
  async updateItems(): Promise<void> {
    // Where the cart was the screen already, no other has come to take this dialog's place.
    const isOpen = await this.reopen({ updateOrderV2: null, step: null, isCancelOnClose: null, orderId: null });
    if (isOpen && !this.isLeft) await this.close({ shouldKeepEditMode: true });
  }

  /**
   * Puts the order into the cart, whose screen takes this dialog's place. Until then the dialog shows that it works. In
   * another branch the app starts anew with the cart and these parameters.
   */
  private async reopen(paramsAnew: RawParams): Promise<boolean> {
    if (this.loading) return false;
    this.loading = true;
    try {
      await this.orders.enableEditOrder(this.orderId(), paramsAnew);
      return true;
    } catch {
      // The shopper has been told, and may try again.
      return false;
    } finally {
      this.loading = false;
    }
  }

  /** The order isn't in edit: there is no slot to choose yet. */
  begin(): void {
    if (this.currentTab === 'TIMESLOT' && !this.loading && !this.isClosing) this.currentTab = 'LAUNCH_EDIT';
  }

  back(): void {
    this.currentTab = 'TIMESLOT';
  }

  showSales(sales: IrrelevantSalesResult): void {
    this.irreSalesData = sales;
    this.currentTab = 'IRRE_SALES';
  }

  /** The dialog closes, which gives up the slot: what was under way for that doesn't go on. */
  get isLeft(): boolean {
    return this.isClosing || !this.state.params['updateOrderV2'];
  }

  async updateOrder(): Promise<void> {
    const { slot, area } = this.delivery;
    // The cart, opened in another tab meanwhile, gives up what is only being looked at.
    if (slot && !this.slotChange.isTried) await this.slotChange.choose(slot, area);
    if (this.isLeft) return;
    this.loading = true;
    const isChangeDeliveryTime = !!this.delivery.slot && (this.isForSlot || this.isCancelOnClose());
    await this.updates.editOrder({ isChangeDeliveryTime });
    this.loading = false;
  }

  /** Whoever closes it ends an edit that began here; the order stays as it was then. */
  async close({ shouldKeepEditMode = !this.isCancelOnClose() } = {}): Promise<void> {
    // The app may start anew for the shopper's own branch: then without this dialog.
    await this.destination.after([this.state.current.name!], () => this.end(shouldKeepEditMode));
    await this.dialogs.backClose();
  }

  /** "Back" closes it, too; who looks at a product comes back to it. What is being sent already goes on. */
  private async leave(transition: Transition): Promise<void> {
    const isBack = this.address.isStepBack(transition);
    const isLeaving = isBack && this.dialogs.isOnTop && !transition.params()['updateOrderV2'];
    const isDone = this.isClosing || this.currentTab === 'LAUNCH_EDIT' || this.slotChange.isUnderWay;
    if (isLeaving && !isDone) await this.end();
  }

  private async end(shouldKeepEditMode = !this.isCancelOnClose()): Promise<void> {
    this.isClosing = true;
    this.cart.setIrreSalesData(null);
    if (!shouldKeepEditMode && this.currentTab !== 'LAUNCH_EDIT') {
      this.loading = true;
      if (this.edit.orderId) await this.carts.endOf(this.orderId(), 'closed');
      // What is put in until the cart has told of the edit isn't for the order.
      else void this.edit.leave(this.orderId(), () => this.carts.endOf(this.orderId(), 'tooLate'));
    }
    this.loading = false;
  }

  goToHomePage(): void {
    void this.updates.goToHomePage();
  }

  /** "Back" doesn't lead to the slots again. */
  private finish(): void {
    this.loading = false;
    this.currentTab = 'FINISH';
    void this.state.go('.', { step: 'FINISH' }, { location: 'replace' });
  }
}
