import { Component, DestroyRef, OnInit, inject, input } from '@angular/core';
import { RawParams, StateService, Transition, TransitionService, UIRouterGlobals, UIView } from '@uirouter/angular';
import { ChosenArea } from '../../areas/chosen-area';
import { Session } from '../../account/session';
import { CartCtrl } from '../../cart/cart/cart';
import { CartUnreachable } from '../../cart/cart-unreachable';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { TranslatePipe } from '../../frame/filters/translate';
import { Root } from '../../frame/root';
import { UPDATE_ORDER_PAYMENT_TYPE } from '../../orders/enums';
import { Orders } from '../../orders/orders';
import type { Order } from '../../orders/types';
import { OrderContents } from '../order-contents';
import { isCardProvedOnPayment, isRememberCardsMode } from '../payments/offered-methods';
import type { EbtCalculatedAmounts, PaymentDetails } from '../payments/types';
import { StepFrame, replaceBars } from '../step-frame/step-frame';
import { submitText } from '../submit-button';
import type { Resplit } from './ebt-payment/resplit';
import type { UpdateType } from '../types';

/**
 * Around the steps in which the change of a placed order is paid: one that was edited in the cart, or that the shopper
 * has approved. A step reaches it as its parent, says what the buttons do, and leaves here what the next one needs.
 */
@Component({
  selector: 'qv-update-order',
  imports: [CartUnreachable, OrderContents, StepFrame, TranslatePipe, UIView],
  templateUrl: './update.html',
})
export class UpdateOrderCtrl implements OnInit {
  private readonly chosen = inject(ChosenArea);
  private readonly cartScreen = inject(CartCtrl, { optional: true });
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly events = inject(Events);
  private readonly globals = inject(UIRouterGlobals);
  private readonly orders = inject(Orders);
  protected readonly root = inject(Root);
  private readonly session = inject(Session);
  private readonly state = inject(StateService);

  readonly updateType = input.required<UpdateType>();
  /** The order of a link to what the shopper has approved. */
  readonly confirmedOrder = input<Order>();

  /** None once it is updated. */
  order?: Order | null;
  /** Cards are kept and chosen here; else their page comes at the end. */
  isRememberCreditCardsMode = true;
  isCreditCard3DSActive = false;

  /** The buttons; one without anything to do is hidden. */
  exit?: () => unknown;
  back?: () => unknown;
  forward?: () => unknown;
  /** What the button that leads on says, if not the usual. */
  confirmButton?: string;
  withoutHeader = false;
  /** The update is being sent, or paid. */
  checkoutInProgress = false;

  paymentDetails?: PaymentDetails;
  /** What the shopper's EBT card pays, once the summary has reckoned it. */
  ebtCalculatedAmounts?: EbtCalculatedAmounts;
  /** How an order that an EBT card pays is divided anew. */
  resplit?: Resplit;
  /** Updates that order. */
  onConfirm?: () => unknown;

  /** The steps show once the order is known. */
  protected isReady = false;
  private isGone = false;

  constructor() {
    replaceBars(() => this.hasBack);
    // What became of the order before shows all the same.
    const isOutcome = (t: Transition) => t.dynamic() || t.to().name!.endsWith('.finish');
    const guarded = inject(TransitionService).onStart({}, t =>
      this.checkoutInProgress && !isOutcome(t) ? false : undefined,
    );
    inject(DestroyRef).onDestroy(() => {
      guarded();
      this.isGone = true;
    });
  }

  ngOnInit(): void {
    if (this.cartScreen) this.cartScreen.showCheckoutView = true;
    if (this.isEdit) this.exit = () => this.goToState(this.updateType().exitState);
    void this.start();
  }

  /** The cart holds the changed order. */
  get isEdit(): boolean {
    return this.updateType().type === UPDATE_ORDER_PAYMENT_TYPE.EDIT_ORDER_UPDATE;
  }

  protected get hasBack(): boolean {
    return !this.withoutHeader && !!this.back;
  }

  /** Goes to a screen, from under a dialog if need be. */
  async goToState(name: string, options?: Parameters<StateService['go']>[2], params: RawParams = {}): Promise<void> {
    if (!this.root.initDialogClosed) await this.events.next('initDialog.closed');
    if (this.isGone) return;
    if (this.design.activeDialog) this.design.ignoreNextUrlChange();
    await this.state.go(name, params, options).catch(() => undefined);
  }

  /** Goes to another of these steps. */
  goToStep(step: 'payment' | 'summary' | 'ebt-payment' | 'ebt-summary'): Promise<void> {
    return this.goToState(`${this.updateType().stateBase}.${step}`);
  }

  /** The order can still be updated here; leaves when it was updated, let go or given up elsewhere. */
  checkOrder(): boolean {
    const { order, orders } = this;
    // The shopper may have logged out in another tab, too.
    const isInEdit = orders.orderInEdit?.id === order?.id && !!this.session.getUserLoginData();
    if (order && (!this.isEdit || isInEdit)) return true;
    void this.goToState(this.updateType().exitState, { location: 'replace' });
    return false;
  }

  isLastView(): boolean {
    return !!this.state.includes(`${this.updateType().stateBase}.summary`);
  }

  protected get buttonText(): string {
    if (this.confirmButton) return this.confirmButton;
    if (!this.isLastView()) return 'Next';
    return submitText(this.paymentDetails?.paymentMethod, this.isRememberCreditCardsMode);
  }

  private async start(): Promise<void> {
    const { stateBase, exitState } = this.updateType();
    const isAt = (step: string) => this.globals.current.name!.startsWith(`${stateBase}.${step}`);
    // An update that is done stays so when the app is loaded anew.
    const isDone = isAt('finish');
    this.order = isDone ? null : this.isEdit ? await this.orders.findOrderInEdit() : this.confirmedOrder();
    if (this.isGone) return;
    if (!this.order && !isDone) return this.goToState(exitState, { location: 'replace' });
    if (this.order) this.readSettings(this.order);
    if (!isDone && !isAt('ebt-')) await this.goToState(`${stateBase}.payment`, { location: 'replace' });
    this.isReady = true;
  }

  private readSettings({ branchDeliveryTypeId }: Order): void {
    const { config } = this;
    this.isRememberCreditCardsMode = isRememberCardsMode(config, this.chosen, branchDeliveryTypeId!);
    this.isCreditCard3DSActive = this.isRememberCreditCardsMode && isCardProvedOnPayment(this.chosen);
  }
}
