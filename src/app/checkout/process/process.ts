import { Component, DestroyRef, OnInit, inject, input } from '@angular/core';
import { StateRegistry, StateService, Transition, TransitionService, UIRouterGlobals, UIView } from '@uirouter/angular';
import { User } from '../../account/user';
import { DataLayer } from '../../analytics/data-layer';
import { EVENTS } from '../../analytics/enums';
import { lineProducts } from '../../analytics/line-products';
import { AddressForm } from '../../areas/address-form/address-form';
import { AddressPlace } from '../../areas/address-form/address-place';
import { DELIVERY_TYPES } from '../../areas/enums';
import { Cart } from '../../cart/cart';
import { orderTotal } from '../../cart/order-total';
import { ShippingTermsPopup } from '../../cart/shipping-terms-popup/shipping-terms-popup';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { FILTERS } from '../../frame/filters/filters';
import { translate } from '../../frame/filters/translate';
import { QvIcon } from '../../frame/icons/icon';
import { Root } from '../../frame/root';
import { wait } from '../../frame/wait';
import { Orders } from '../../orders/orders';
import { CheckoutCtrl } from '../checkout';
import { CheckoutViewIndicator } from '../checkout-view-indicator';
import {
  CHECKOUT_METHODS,
  CheckoutMethod,
  DEFAULT_AFTER_FIRST_ORDER,
  ReceiptTypeId,
  SUBSTITUTE_PREFERENCES,
  SubstitutePreference,
} from '../enums';
import { PAYMENT_METHODS } from '../payments/methods';
import { isCardProvedOnPayment, isRememberCardsMode, offersMethod } from '../payments/offered-methods';
import type { EbtCalculatedAmounts, PaymentDetails } from '../payments/types';
import { CHECKOUT, PROCESS, STEPS, indexOf, orderSteps } from '../step-order';
import type { AddressDetails, BranchArea, CheckoutData, CheckoutStep, TimesDetails } from '../types';
import { OrderSubmission } from '../submission/order-submission';
import { paysAtOnce, submitText } from '../submit-button';
import { CheckoutDelivery } from './delivery';
import { StepGuard } from './step-guard';
import { TimeCheck } from './time-check';

const { CREDIT_CARD, EBT, I_CREDIT_MASTER_PASS } = PAYMENT_METHODS.NAMES;
const { DELIVERY, PICK_AND_GO } = CHECKOUT_METHODS.VALUES;

/**
 * The checkout: its steps one after another, and the button that leads on. A step reaches it as its parent and says what
 * the buttons do as long as it is on the screen:
 *
 *     private readonly wizard = inject(CheckoutProcessCtrl);
 *
 *     ngOnInit(): void {
 *       this.wizard.begin({
 *         nextView: () => this.wizard.goToState(STEPS.PAYMENT),
 *         previousView: () => this.wizard.goToState(STEPS.ADDRESS),
 *         validateView: () => (this.slot ? undefined : { msg: 'Choose a time' }),
 *         counted: { step: 3, option: 'time slot' },
 *       });
 *     }
 *
 * The steps' records are `addressDetails`, `timesDetails` and `paymentDetails`. They stay while the app runs, so that
 * the shopper can leave and come back. A step that misses the record of an earlier one sends the shopper there with
 * `goToState(..., 500)`.
 */
@Component({
  selector: 'checkout-process',
  imports: [CheckoutViewIndicator, FILTERS, QvIcon, UIView],
  templateUrl: './process.html',
  styleUrl: './process.scss',
  host: { '[class.map-open]': 'isNativeMapOpening' },
  providers: [AddressForm, AddressPlace],
})
export class CheckoutProcessCtrl implements OnInit {
  protected readonly cart = inject(Cart);
  private readonly config = inject(Config);
  private readonly dataLayer = inject(DataLayer);
  private readonly design = inject(MDesign);
  private readonly destroyed = inject(DestroyRef);
  private readonly events = inject(Events);
  private readonly globals = inject(UIRouterGlobals);
  protected readonly orders = inject(Orders);
  private readonly root = inject(Root);
  private readonly state = inject(StateService);
  private readonly states = inject(StateRegistry);
  private readonly terms = inject(ShippingTermsPopup);
  private readonly timeCheck = inject(TimeCheck);
  readonly user = inject(User);
  readonly checkout = inject(CheckoutCtrl);
  protected readonly guard = new StepGuard(this);
  /** Which area brings the order, and what that costs: `getDeliveryTimes()` finds it for the address. */
  readonly delivery = new CheckoutDelivery(this);
  private readonly submission = new OrderSubmission(this);

  /** The area and slots with which the checkout began. */
  readonly branchArea = input<BranchArea>();
  readonly method: CheckoutMethod = this.globals.params['method'];
  /** Somebody brings the order. */
  readonly isDelivery = this.method === DELIVERY || this.method === PICK_AND_GO;
  /** What the shopper has said so far. */
  readonly data: CheckoutData = (this.config.checkoutData ??= {});
  /** How the address step finds and checks addresses. */
  readonly addressForm = inject(AddressForm);

  /** Of the step on the screen. */
  step: CheckoutStep = {};
  /** The place of that step; nothing before the first. */
  currentView?: number;
  /** The last move went back. */
  isPrevViewAnimation = false;
  isNativeMapOpening = false;
  /** The order is being placed. */
  checkoutInProgress = false;
  nextButtonDisabled = false;
  /** What the shopper's EBT card pays, once the summary has reckoned it. */
  ebtCalculatedAmounts?: EbtCalculatedAmounts;
  /** The explanation that is open. */
  shownToolTip?: string;

  /** Cards are kept and chosen here; else their page comes when the order is placed. */
  isRememberCreditCardsMode = false;
  isCreditCard3DSActive = false;
  hasPaypalOption = false;
  hasICReditMasterPassOption = false;

  protected readonly steps = STEPS;
  private isForwarding = false;
  /** Whether the chosen time may stay, once that is known. */
  private timeChecked: Promise<boolean> = Promise.resolve(true);
  private shownAt = 0;
  private isGone = false;
  /** Analytics has heard of the step. */
  private isCounted = false;

  get hasLoyaltyCreditCards(): boolean {
    return !!this.user.settings.creditCards?.some(({ isLoyalty }) => isLoyalty);
  }

  get addressDetails(): AddressDetails | undefined {
    return this.data.addressDetails;
  }

  set addressDetails(details: AddressDetails | undefined) {
    this.data.addressDetails = details;
  }

  get timesDetails(): TimesDetails | undefined {
    return this.data.timesDetails;
  }

  set timesDetails(details: TimesDetails | undefined) {
    this.data.timesDetails = details;
  }

  get paymentDetails(): PaymentDetails | undefined {
    return this.data.paymentDetails;
  }

  set paymentDetails(details: PaymentDetails | undefined) {
    this.data.paymentDetails = details;
  }

  /** The ways to treat what is missing, the best known first. */
  readonly substitutions = this.offeredSubstitutions();

  get substitutePreference(): SubstitutePreference | undefined {
    return this.data.substitutePreference;
  }

  set substitutePreference(preference: SubstitutePreference | undefined) {
    this.data.substitutePreference = preference;
  }

  constructor() {
    const { data, destroyed, events, root } = this;
    const transitions = inject(TransitionService);
    this.checkout.isPickAndGo = this.method === PICK_AND_GO;
    // The account only borrows the map: no way to deliver is chosen by that.
    if (this.globals.params['from'] !== 'app.account') {
      // Times of another way to deliver are none of this one.
      if (data.method !== this.method) delete data.timesDetails;
      data.method = this.method;
    }
    data.receiptOption ??= this.firstReceiptOption();
    data.substitutePreference ??= this.substitutions[0];
    orderSteps(this.states, this.isPaymentLast());
    this.readPaymentSettings();

    events.on('app.cart.checkout.exit', () => (this.config.checkoutData = {}), destroyed);
    events.on('nativeMap.opening', () => (this.isNativeMapOpening = !(root.header = false)), destroyed);
    events.on('nativeMap.closing', () => (this.isNativeMapOpening = !(root.header = true)), destroyed);
    events.on('cart.update.complete', () => this.count(), destroyed);
    const followed = transitions.onSuccess({}, transition => transition.dynamic() || this.follow(transition));
    // Before the new step says what it does.
    const left = transitions.onSuccess({}, t => void (t.dynamic() || this.endStep()), { priority: 10 });
    const typing = () => setTimeout(() => this.showField(), 100);
    addEventListener('keyboardDidShow', typing);
    // The button that leads on stands in its place.
    root.footer = false;
    root.hasOwnBack = () => this.hasBack;
    destroyed.onDestroy(() => {
      this.isGone = true;
      followed();
      left();
      removeEventListener('keyboardDidShow', typing);
      root.footer = true;
      root.hasOwnBack = undefined;
      this.cart.disableLoyalty(false);
      void this.timeCheck.end();
    });
  }

  ngOnInit(): void {
    const { state } = this.data;
    this.showStep(this.globals.current.name!);
    const areas = this.branchArea()?.area.areas ?? [];
    if (areas.length > 1) this.delivery.setAreas(areas);
    this.delivery.followMode();
    void this.start(state);
  }

  /** A step has come on the screen. */
  begin(step: CheckoutStep): void {
    this.step = step;
    if (this.globals.current.name !== STEPS.MAP) void this.terms.showWithRedirect('app.cart');
  }

  /** Goes to a step. With a delay it is a correction, to which "back" doesn't lead. */
  async goToState(name: string, delay = 0, isExitFocused = false): Promise<void> {
    if (delay) await wait(delay);
    if (!this.root.intiDialogClosed) await this.events.next('initDialog.closed');
    // A message would keep the shopper here, and close unread.
    await this.design.allClosed();
    if (this.isGone) return;
    const location = delay || this.globals.current.name === PROCESS ? 'replace' : true;
    await this.state.go(name, { method: this.method }, { location }).catch(() => undefined);
    if (isExitFocused) document.querySelector<HTMLElement>('#checkout_views header .exit')?.focus();
  }

  /** The button below. The second of two quick taps isn't meant for a step that has only just come. */
  protected press({ detail }: MouseEvent): void {
    if (detail < 2 || performance.now() - this.shownAt > DOUBLE_TAP) void this.forward();
  }

  async forward(): Promise<void> {
    if (this.isBusy) return;
    this.isForwarding = true;
    try {
      if (await this.timeChecked) await this.goForward();
    } finally {
      this.isForwarding = false;
    }
  }

  /** There is a step before this one, or the choice of the way to deliver. */
  protected get hasBack(): boolean {
    return this.checkout.hasBeforeState || !!this.currentView;
  }

  back(): void {
    if (this.currentView) return void this.step.previousView?.();
    if (!this.checkout.hasBeforeState) return;
    if (this.checkout.isPickAndGo) {
      delete this.config.checkoutData;
      this.state.go('app.pickAngGo');
    } else {
      this.state.go(`${CHECKOUT}.before`);
    }
  }

  /** The shopper has a card of the club's and doesn't pay with it, which costs the club's discounts. */
  isNonLoyaltyCardWarning(): boolean {
    const { paymentMethod, creditCard } = this.paymentDetails ?? {};
    return this.hasLoyaltyCreditCards && !(paymentMethod === CREDIT_CARD && creditCard?.isLoyalty);
  }

  /** Who buys on credit sees the summary before anything of a payment. */
  isPaymentLast(): boolean {
    return this.root.isCreditCustomer;
  }

  /** The order is placed from this step. */
  isLastView(): boolean {
    const name = this.globals.current.name;
    return name === STEPS.SUMMARY || (this.isPaymentLast() && name === STEPS.PAYMENT);
  }

  /** The last button pays right away. */
  isPaymentSubmitButton(): boolean {
    const name = this.isPaymentLast() ? undefined : this.paymentDetails?.paymentMethod;
    return paysAtOnce(name, this.isRememberCreditCardsMode);
  }

  /** A circle of the steps was tapped. */
  protected async choose(step: string): Promise<void> {
    if (this.currentView) await this.delivery.addDeliveryProduct();
    await this.goToState(step);
  }

  setToolTip(name = 'default'): void {
    this.shownToolTip = name;
  }

  clearToolTip(event?: Event): void {
    event?.preventDefault();
    this.shownToolTip = undefined;
  }

  /** For the circles of the steps: before the first, none is active. */
  protected get place(): number {
    return this.currentView ?? -1;
  }

  /** The step is being left forwards, which may take its time. */
  get isBusy(): boolean {
    const isEmpty = this.currentView === undefined;
    return isEmpty || this.isForwarding || this.guard.isPending || this.checkoutInProgress;
  }

  protected readonly orderTotal = orderTotal;

  protected get buttonText(): string {
    if (this.isNativeMapOpening) return 'Save';
    if (!this.isLastView()) return 'Next';
    const name = this.isPaymentLast() ? undefined : this.paymentDetails?.paymentMethod;
    return submitText(name, this.isRememberCreditCardsMode);
  }

  /** The phone's keyboard may lie over the field that it is for. */
  private showField(): void {
    const field = document.activeElement;
    if (!field?.matches('input, textarea') || globalThis.nativeShell?.keyboard?.isVisible === false) return;
    field.scrollIntoView({ behavior: 'smooth', block: 'start' });
  }

  private showStep(name: string): void {
    this.currentView = indexOf(this.states, name);
    // The checkout goes on there when the shopper comes back.
    if (this.currentView !== undefined && name !== STEPS.MAP) this.data.state = name;
  }

  private async start(state?: string): Promise<void> {
    await this.showNotice();
    const shown = this.currentView ?? indexOf(this.states, state);
    if (shown && shown > TIMES_INDEX) void this.delivery.addDeliveryProduct();
    if (this.isGone || this.currentView !== undefined) return;
    const isEbt = state === STEPS.SUMMARY && this.paymentDetails?.paymentMethod === EBT;
    await this.goToState(isEbt ? STEPS.PAYMENT : (state ?? STEPS.ADDRESS), 0, true);
  }

  /** What the retailer tells everybody who is about to order. */
  private async showNotice(): Promise<void> {
    const markup = this.config.retailer?.settings.orderFinishedText;
    if (!markup) return;
    await wait(100);
    if (!this.isGone) await this.design.alert({ markup, buttonText: 'OK' });
  }

  private follow(transition: Transition): void {
    const { name = '' } = transition.to();
    if (!name.startsWith(PROCESS)) return;
    const before = this.currentView ?? 0;
    this.showStep(name);
    this.shownAt = performance.now();
    this.clearToolTip();
    if (before <= TIMES_INDEX && this.currentView! > TIMES_INDEX) this.timeChecked = this.checkTime();
  }

  /** What the chosen time changes in the cart; the shopper may choose another. */
  private async checkTime(): Promise<boolean> {
    if (!this.timesDetails?.deliveryDay) return true;
    const isRight = await this.timeCheck.check(this.timesDetails).catch(() => true);
    if (isRight) return true;
    // What was pressed meanwhile ends here.
    this.timeChecked = Promise.resolve(true);
    void this.goToState(STEPS.TIMES);
    return false;
  }

  private async goForward(): Promise<void> {
    const { root } = this;
    // A change of the cart is still on its way.
    if (!this.cart.sendingSucceeded) await Promise.race([this.events.next('cart.update.complete'), wait(10_000)]);
    if (this.isGone) return;
    if (!this.cart.sendingSucceeded) return this.design.alert('Something went wrong');
    root.selectedDeliveryType = this.isDelivery ? DELIVERY_TYPES.DELIVERY : DELIVERY_TYPES.PICKUP;
    if (this.globals.current.name === STEPS.PAYMENT && !(await this.mayLoseDiscounts())) return;
    if (this.isLastView()) await this.submission.submitOrder();
    else await this.step.nextView?.();
  }

  private async mayLoseDiscounts(): Promise<boolean> {
    if (!this.isNonLoyaltyCardWarning()) return true;
    const club = this.config.retailer?.loyaltyClubDriver?.name ?? '';
    const loss = translate('Paying with different payment method will discard {clubname} club discounts');
    return this.design.confirm({
      title: 'Pay attention',
      content: `${loss.replace('{clubname}', () => club)}. ${translate('Do you want to continue', '?')}`,
      ok: 'Continue without club discounts',
      cancel: 'Return and pay with loyalty credit card',
    });
  }

  /** However soon the shopper goes on, each step has counted. */
  private endStep(): void {
    if (!this.isCounted) this.count();
    this.step = {};
    this.isCounted = false;
  }

  private count(): void {
    const { counted } = this.step;
    if (!counted) return;
    this.isCounted = true;
    const products = lineProducts(Object.values(this.cart.lines));
    this.dataLayer.push(EVENTS.CHECKOUT, { products, data: { ...counted } });
  }

  private firstReceiptOption(): ReceiptTypeId | undefined {
    const { receiptAfterFirstOrder, receiptDefault } = this.config.retailer!.settings;
    const isDefault = Number(receiptAfterFirstOrder) === DEFAULT_AFTER_FIRST_ORDER.DEFAULT;
    return ((!isDefault && this.user.settings.receiptTypeId) || Number(receiptDefault) || undefined) as
      ReceiptTypeId | undefined;
  }

  private offeredSubstitutions(): SubstitutePreference[] {
    const { ALLOW, CALL_ME, DO_NOT_ALLOW, SEND_SMS, WHATSAPP } = SUBSTITUTE_PREFERENCES;
    const { availableSubstitutePreferences: available } = this.config.getBranchSettings();
    return [WHATSAPP, SEND_SMS, CALL_ME, ALLOW, DO_NOT_ALLOW].filter(each => available?.[each]);
  }

  private readPaymentSettings(): void {
    const { config, method } = this;
    this.hasPaypalOption = offersMethod(config, PAYMENT_METHODS.NAMES.PAYPAL, method);
    this.hasICReditMasterPassOption = offersMethod(config, I_CREDIT_MASTER_PASS, method);
    this.isRememberCreditCardsMode = isRememberCardsMode(config, method);
    this.isCreditCard3DSActive = this.isRememberCreditCardsMode && isCardProvedOnPayment(config);
  }
}

const TIMES_INDEX = 1;
const DOUBLE_TAP = 400;
