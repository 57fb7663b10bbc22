import { Component, DestroyRef, OnInit, inject, input } from '@angular/core';
import { StateService, TransitionService, UIRouterGlobals, UIView } from '@uirouter/angular';
import { Session } from '../../account/session';
import { DataLayer } from '../../analytics/data-layer';
import { EVENTS } from '../../analytics/enums';
import { lineProducts } from '../../analytics/line-products';
import { AddressForm } from '../../areas/address-form/address-form';
import { AddressPlace } from '../../areas/address-form/address-place';
import { AgeCheck } from '../../cart/age-check';
import { Cart } from '../../cart/cart';
import { CartSync } from '../../cart/sync/cart-sync';
import { cartSettledWithin } from '../../cart/sync/settled';
import { isOutage, whatFailed } from '../../frame/api/outage';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { TranslatePipe, translate } from '../../frame/filters/translate';
import { quietly } from '../../frame/quietly';
import { Root } from '../../frame/root';
import { wait } from '../../frame/wait';
import { whenBack } from '../../frame/when-back';
import { Orders } from '../../orders/orders';
import { CheckoutCtrl } from '../checkout';
import { CheckoutViewIndicator } from '../checkout-view-indicator';
import { CHECKOUT_METHODS, type CheckoutMethod } from '../../areas/enums';
import { DraftOrigin } from '../draft-origin';
import { OrderContents } from '../order-contents';
import { OrderDraft } from '../order-draft';
import { fillInPreferences } from '../order-preferences/offered';
import { StepFrame, replaceBars } from '../step-frame/step-frame';
import { CHECKOUT, PROCESS, STEPS, checkoutViewIndex } from '../step-order';
import type { BranchArea } from '../types';
import { BitCheckout } from '../submission/bit-checkout';
import { OrderPreparation } from '../submission/order-preparation';
import { OrderSubmission } from '../submission/order-submission';
import { submitText } from '../submit-button';
import { OrderSums } from '../summary/order-sums';
import { leftToPay, toPay } from '../summary/rows';
import { CheckoutDelivery } from './delivery';
import { SmallestOrder } from './smallest-order';
import { CheckoutSteps } from './steps';
import { TimeCheck } from './time-check';

const TIMES_INDEX = checkoutViewIndex(STEPS.TIMES);

/** The checkout: its steps one after another, and the button that leads on. */
@Component({
  selector: 'checkout-process',
  imports: [CheckoutViewIndicator, OrderContents, StepFrame, TranslatePipe, UIView],
  templateUrl: './process.html',
  styleUrl: './process.scss',
  host: { '[class.map-open]': 'isNativeMapOpening', '(window:keyboardDidShow)': 'showField()' },
  providers: [
    AddressForm,
    AddressPlace,
    BitCheckout,
    CheckoutDelivery,
    CheckoutSteps,
    OrderPreparation,
    OrderSubmission,
    SmallestOrder,
    TimeCheck,
  ],
})
export class CheckoutProcessCtrl implements OnInit {
  private readonly ageCheck = inject(AgeCheck);
  private readonly cart = inject(Cart);
  private readonly checkout = inject(CheckoutCtrl);
  private readonly config = inject(Config);
  private readonly dataLayer = inject(DataLayer);
  private readonly delivery = inject(CheckoutDelivery);
  private readonly design = inject(MDesign);
  private readonly destroyRef = inject(DestroyRef);
  private readonly draft = inject(OrderDraft);
  private readonly events = inject(Events);
  protected readonly globals = inject(UIRouterGlobals);
  private readonly orders = inject(Orders);
  private readonly root = inject(Root);
  private readonly state = inject(StateService);
  protected readonly steps = inject(CheckoutSteps);
  private readonly submission = inject(OrderSubmission);
  private readonly sums = inject(OrderSums);
  private readonly sync = inject(CartSync);
  private readonly timeCheck = inject(TimeCheck);

  /** The area and slots with which the checkout began. */
  readonly branchArea = input<BranchArea>();

  /** Whether the chosen time may stay, once that is known. */
  private timeChecked: Promise<boolean> = Promise.resolve(true);
  /** Analytics has heard of the step. */
  private isCounted = false;

  constructor() {
    const { destroyRef, draft, events, root } = this;
    const { from, method } = this.globals.params as { from?: string; method?: CheckoutMethod };
    const transitions = inject(TransitionService);
    // The account only borrows the map: no way to deliver is chosen by that.
    if (from !== 'app.account') {
      // Times of another way to deliver are none of this one.
      if (draft.method !== method) draft.timesDetails = undefined;
      draft.method = method;
    }
    const hasMoved = inject(DraftOrigin).follow(destroyRef);
    // A club's card that another device brings changes the price, but takes nobody out of their order.
    void inject(Session).withoutReload(() => new Promise<void>(closed => destroyRef.onDestroy(closed)));
    fillInPreferences();

    events.on('nativeMap.opening', () => (root.header = false), destroyRef);
    events.on('nativeMap.closing', () => (root.header = true), destroyRef);
    events.on('cart.update.complete', () => this.count(), destroyRef);
    const followed = transitions.onSuccess({}, t => void (t.dynamic() || this.follow(t.to().name!)));
    replaceBars(() => this.hasBack);
    whenBack(async () => {
      // Who pays in another app, or looks at the map, goes on there.
      if (this.steps.isPlacing || this.isNativeMapOpening) return;
      if (this.isCartGone) this.exit();
      else if (await hasMoved()) await this.beginAnew();
      else await this.renewTimes();
    });
    destroyRef.onDestroy(() => {
      followed();
      quietly(this.timeCheck.end());
      // Whoever leaves the store's cart has their own again.
      if (method === CHECKOUT_METHODS.VALUES.PICK_AND_GO) quietly(this.cart.init());
    });
  }

  ngOnInit(): void {
    this.follow(this.globals.current.name!);
    this.delivery.beginWith(this.branchArea());
    void this.start();
  }

  /** Not out of an order that is being placed: it would come all the same. */
  protected readonly exit = (): void => {
    if (!this.steps.isPlacing) this.checkout.exit();
  };

  protected readonly forward = async (): Promise<void> => {
    const { step } = this.steps;
    const { total } = this.sums.bill;
    if (!(await this.timeChecked)) return;
    // The question for the age may still be on its way to the screen.
    await this.ageCheck.answered;
    // A change of the cart is still on its way.
    if (!this.cart.isInStep) await cartSettledWithin(this.cart, this.events);
    // By the browser's buttons or the circles another step may have come meanwhile, such as the one that orders.
    if (this.destroyRef.destroyed || step !== this.steps.step) return;
    if (!this.cart.isInStep) return this.design.alert(whatFailed());
    if (this.globals.current.name === STEPS.PAYMENT && !(await this.mayLoseDiscounts())) return;
    if (this.steps.isLast && !(await this.mayStillCome())) return;
    if (this.steps.isLast) await this.submission.submitOrder(total);
    else await step?.nextView?.();
  };

  /** There is a step before this one, or the choice of the way to deliver. */
  protected get hasBack(): boolean {
    return this.checkout.hasBeforeState || this.steps.position > 0;
  }

  protected readonly back = (): void => {
    if (this.steps.position > 0) return void this.steps.step?.previousView?.();
    if (this.draft.isPickAndGo) this.checkout.exit();
    else void this.steps.goTo(`${CHECKOUT}.before`);
  };

  /** What the steps are called. */
  protected get names(): Record<string, string | undefined> {
    return {
      [STEPS.ADDRESS]: this.draft.isDelivery ? 'Address' : 'Pickup',
      [STEPS.TIMES]: 'Time',
      [STEPS.PAYMENT]: 'Payment',
      [STEPS.SUMMARY]: 'Summary',
    };
  }

  protected get stepName(): string | undefined {
    const name = this.names[this.globals.current.name!];
    return name && translate(name);
  }

  /** The step hasn't begun, or is being left, which may take its time; or what is to be ordered isn't priced yet. */
  protected get isBusy(): boolean {
    const { isLast, isPending, isPlacing, step } = this.steps;
    const { isInStep, isStuck } = this.sync;
    const isPriced = !isLast || isStuck || isInStep;
    return !step || isPending || isPlacing || !isPriced;
  }

  /** What is ordered stands beside the steps, unless the shop has yet to scan it. */
  protected get isCartShown(): boolean {
    return this.root.isWide && !this.draft.isPickAndGo;
  }

  /** What is left to pay, once the shop has scanned what that is for. */
  protected get total(): number | undefined {
    return this.draft.isPickAndGo ? undefined : leftToPay(this.sums.all);
  }

  /** Gift cards and the like pay a part of it. */
  protected get totalText(): string {
    return this.total === toPay(this.sums.all) ? 'Total' : 'Balance to be paid';
  }

  /** The back end has yet to price a line, such as the fee of the slot that was just chosen. */
  protected get isTotalPending(): boolean {
    const { changes, isStuck } = this.sync;
    return !isStuck && !changes.isEmpty;
  }

  /** The store's cart was scanned so long ago that it isn't the shopper's any more. */
  private get isCartGone(): boolean {
    return this.draft.isPickAndGo && !this.orders.barcode;
  }

  protected get isNativeMapOpening(): boolean {
    return this.globals.current.name === STEPS.MAP;
  }

  protected get heading(): string | undefined {
    if (this.isNativeMapOpening) return undefined;
    if (!this.draft.isPickAndGo) return translate('checkout_title');
    // Where that takes two lines, the cart has its own.
    const lines = [translate('pick_and_go_title'), `${translate('Cart no.')} ${this.orders.barcode}`];
    return lines.map(line => line.replaceAll(' ', '\u00a0')).join(' ');
  }

  protected get buttonText(): string {
    if (this.isNativeMapOpening) return 'Save';
    return this.steps.isLast ? submitText(this.chosenMethod, this.sums.isRememberCardsMode) : 'Next';
  }

  private get chosenMethod() {
    return this.steps.isPaymentLast ? undefined : this.draft.paymentDetails?.paymentMethod;
  }

  /** The phone's keyboard may lie over the field that it is for. */
  protected async showField(): Promise<void> {
    await wait(100);
    const field = document.activeElement;
    if (!field?.matches('input, textarea') || globalThis.nativeShell?.keyboard?.isVisible === false) return;
    field.scrollIntoView({ behavior: 'smooth', block: 'start' });
  }

  /** At the step where the shopper left the checkout, unless the address names one. */
  private async start(): Promise<void> {
    const { draft, steps } = this;
    await this.showNotice();
    if (this.destroyRef.destroyed || steps.position >= 0) return;
    const { paymentDetails, state = STEPS.ADDRESS } = draft;
    const isEbt = state === STEPS.SUMMARY && paymentDetails?.paymentMethod === 'EBT';
    await steps.goTo(isEbt ? STEPS.PAYMENT : state);
  }

  /** What the retailer tells everybody who is about to order. */
  private async showNotice(): Promise<void> {
    const markup = this.config.retailer?.settings.orderFinishedText;
    if (!markup) return;
    await wait(100);
    if (!this.destroyRef.destroyed) await this.design.alert({ markup, buttonText: 'OK' });
  }

  /** Another screen is shown; the browser's buttons may have led there. */
  private follow(name: string): void {
    // However soon the shopper goes on, each step has counted.
    if (!this.isCounted) this.count();
    this.steps.step = undefined;
    this.isCounted = false;
    if (!name.startsWith(PROCESS)) return;
    const { position: before } = this.steps;
    const position = (this.steps.position = checkoutViewIndex(name));
    if (position < 0) return;
    // The checkout goes on there when the shopper comes back.
    if (name !== STEPS.MAP) this.draft.state = name;
    if (before > TIMES_INDEX || position <= TIMES_INDEX) return;
    void this.delivery.addDeliveryProduct();
    this.timeChecked = this.checkTime();
  }

  /** The order would go to where the shopper lived before, and their record take that back. */
  private async beginAnew(): Promise<void> {
    await this.design.allClosed();
    if (this.steps.isPlacing || this.destroyRef.destroyed) return;
    await quietly(this.state.go(PROCESS, { method: this.draft.method }, { reload: CHECKOUT, location: 'replace' }));
  }

  /** Who comes back after a night doesn't read only once the order is sent, or even paid, that its time has passed. */
  private async renewTimes(): Promise<void> {
    const { delivery, steps } = this;
    const isWanted = () => !steps.isPlacing && !steps.isPending && steps.position >= TIMES_INDEX;
    if (!isWanted() || !(await delivery.renewOld(isWanted))) return;
    const { stepToRepeat } = delivery;
    if (steps.step?.takeNewTimes && stepToRepeat !== STEPS.ADDRESS) steps.step.takeNewTimes();
    else if (stepToRepeat) await steps.goTo(stepToRepeat);
  }

  /** What the chosen time changes in the cart; the shopper may choose another. */
  private async checkTime(): Promise<boolean> {
    const { timesDetails } = this.draft;
    if (!timesDetails?.deliveryDay) return true;
    const isRight = await this.timeCheck.check(timesDetails).catch(failure => {
      // The cart tells of a refusal itself. After an outage nobody knows what holds at that time.
      if (!isOutage(failure) || this.destroyRef.destroyed) return true;
      void this.design.alert(whatFailed());
      return false;
    });
    if (isRight) return true;
    // What was pressed meanwhile ends here.
    this.timeChecked = Promise.resolve(true);
    void this.steps.goTo(STEPS.TIMES);
    return false;
  }

  /** What has come into the cart since the time was chosen, or has left it, may need another, or be too little. */
  private async mayStillCome(): Promise<boolean> {
    if (!this.timeCheck.isOutdated) return true;
    if (this.draft.isDelivery && !(await this.delivery.isWorthIt())) return false;
    this.timeChecked = this.checkTime();
    return this.timeChecked;
  }

  private async mayLoseDiscounts(): Promise<boolean> {
    if (!this.sums.all.isClubLost) return true;
    const club = this.config.retailer?.loyaltyClubDriver?.name ?? '';
    const loss = translate('Paying with different payment method will discard {clubname} club discounts');
    return this.design.confirm({
      title: 'Pay attention',
      content: `${loss.replace('{clubname}', () => club)}. ${translate('Do you want to continue', '?')}`,
      ok: 'Continue without club discounts',
      cancel: 'Return and pay with loyalty credit card',
    });
  }

  private count(): void {
    const { counted } = this.steps.step ?? {};
    if (!counted) return;
    this.isCounted = true;
    const products = lineProducts(Object.values(this.cart.lines));
    this.dataLayer.push(EVENTS.CHECKOUT, { products, data: { ...counted } });
  }
}
