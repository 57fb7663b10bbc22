import { Component, DestroyRef, OnInit, inject, input } from '@angular/core';
import { StateService, TransitionService, UIRouterGlobals, UIView } from '@uirouter/angular';
import { Session } from '../../account/session';
import { DataLayer } from '../../analytics/data-layer';
import { EVENTS } from '../../analytics/enums';
import { copyLineProducts } from '../../analytics/line-products';
import { AddressForm } from '../../areas/address-form/address-form';
import { AddressPlace } from '../../areas/address-form/address-place';
import { AgeCheck } from '../../cart/age-check';
import { Cart } from '../../cart/cart';
import { CartSync } from '../../cart/sync/cart-sync';
import { waitUntilSyncedOrLate } from '../../cart/sync/settled';
import { isOutage, outageText } from '../../frame/api/outage';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { TranslatePipe, translate } from '../../frame/filters/translate';
import { quietly } from '../../frame/quietly';
import { Root } from '../../frame/root';
import { wait } from '../../frame/wait';
import { onReturnOrReconnect } from '../../frame/when-back';
import { Orders } from '../../orders/orders';
import { CheckoutCtrl } from '../checkout';
import { CheckoutViewIndicator } from '../checkout-view-indicator';
import { CHECKOUT_METHODS, type CheckoutMethod } from '../../areas/enums';
import { DraftOrigin } from '../draft-origin';
import { OrderContents } from '../order-contents';
import { OrderDraft } from '../order-draft';
import { fillInPreferences } from '../order-preferences/offered';
import { StepFrame, setUpStepFrame } from '../step-frame/step-frame';
import { CHECKOUT, PROCESS, STEPS, checkoutViewIndex } from '../step-order';
import type { BranchArea } from '../types';
import { BitCheckout } from '../submission/bit-checkout';
import { OrderPreparation } from '../submission/order-preparation';
import { OrderSubmission } from '../submission/order-submission';
import { submitButtonText } from '../submit-button';
import { OrderSums } from '../summary/order-sums';
import { leftToPay, totalAfterPoints } from '../summary/rows';
import { CheckoutDelivery } from './delivery';
import { SmallestOrder } from './smallest-order';
import { CheckoutSteps } from './steps';
import { TimeCheck } from './time-check';

const TIMES_INDEX = checkoutViewIndex(STEPS.TIMES);

/** The frame of the checkout. Shows one step at a time, and the button that leads to the next one. */
@Component({
  selector: 'checkout-process',
  imports: [CheckoutViewIndicator, OrderContents, StepFrame, TranslatePipe, UIView],
  templateUrl: './process.html',
  styleUrl: './process.scss',
  host: { '[class.map-open]': 'isNativeMapOpening', '(window:keyboardDidShow)': 'scrollToFocusedField()' },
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

  /** The area and its slots, loaded before the checkout opens. */
  readonly branchArea = input<BranchArea>();

  /** Resolves when the chosen time has been checked. The value is whether the shopper can continue with that time. */
  private timeChecked: Promise<boolean> = Promise.resolve(true);
  /** Whether the current step has been reported to analytics. */
  private isCounted = false;

  constructor() {
    const { destroyRef, draft, events, root } = this;
    const { from, method } = this.globals.params as { from?: string; method?: CheckoutMethod };
    const transitions = inject(TransitionService);
    // The account screen opens the checkout only to pin an address on its map. Don't change the order then.
    if (from !== 'app.account') {
      // The chosen area and slot belong to the previous delivery method.
      if (draft.method !== method) draft.timesDetails = undefined;
      draft.method = method;
    }
    const hasMoved = inject(DraftOrigin).trackDraftBasis(destroyRef);
    // When the shopper has got a loyalty card, perhaps on another device, the app normally reloads. Prevents that while
    // the checkout is open.
    void inject(Session).runWithoutReload(() => new Promise<void>(closed => destroyRef.onDestroy(closed)));
    fillInPreferences();

    events.on('nativeMap.opening', () => (root.header = false), destroyRef);
    events.on('nativeMap.closing', () => (root.header = true), destroyRef);
    events.on('cart.update.complete', () => this.reportStep(), destroyRef);
    const followed = transitions.onSuccess({}, t => void (t.dynamic() || this.enterStepAndCheckTime(t.to().name!)));
    setUpStepFrame(() => this.hasBack);
    onReturnOrReconnect(async () => {
      // Change nothing while the shopper is paying, perhaps in another app, or while the map is open.
      if (this.steps.isPlacing || this.isNativeMapOpening) return;
      if (this.isCartGone) this.exit();
      else if (await hasMoved()) await this.reopenCheckout();
      else await this.renewTimesAndRepeatStep();
    });
    destroyRef.onDestroy(() => {
      followed();
      quietly(this.timeCheck.cancelCheckAndReprice());
      // Pick and go uses a separate cart. The app switches back to the shopper's own cart after the next response, so
      // request the cart now.
      if (method === CHECKOUT_METHODS.VALUES.PICK_AND_GO) quietly(this.cart.init());
    });
  }

  ngOnInit(): void {
    this.enterStepAndCheckTime(this.globals.current.name!);
    this.delivery.setAreaAndMode(this.branchArea());
    void this.showNoticeAndOpenStep();
  }

  /** Leaves the checkout. Does nothing while the order is being placed, because leaving wouldn't stop the order. */
  protected readonly exit = (): void => {
    if (!this.steps.isPlacing) this.checkout.exit();
  };

  protected readonly forward = async (): Promise<void> => {
    const { step } = this.steps;
    const { total } = this.sums.bill;
    if (!(await this.timeChecked)) return;
    // Wait for the answer in the age dialog, which may have yet to open. Leaving the step would close it unanswered.
    await this.ageCheck.allAnswered;
    // Open the age dialog if the shopper has yet to confirm their age, for example because the dialog couldn't be
    // loaded before.
    if (this.steps.isLast && !(await this.ageCheck.confirmCart())) return;
    // Wait until the back end has all changes of the cart.
    if (!this.cart.isSynced) await waitUntilSyncedOrLate(this.cart, this.events);
    // The shopper may have opened another step meanwhile, with the browser's buttons or the step bar. If that is the
    // summary, this tap must not place the order.
    if (this.destroyRef.destroyed || step !== this.steps.step) return;
    if (!this.cart.isSynced) return this.design.alert(outageText());
    if (this.globals.current.name === STEPS.PAYMENT && !(await this.confirmLostDiscounts())) return;
    if (this.steps.isLast && !(await this.recheckChangedCart())) return;
    if (this.steps.isLast) await this.submission.submitOrder(total);
    else await step?.nextView?.();
  };

  /** Whether there is an earlier step, or a choice of the delivery method before the first step. */
  protected get hasBack(): boolean {
    return this.checkout.hasBeforeState || this.steps.position > 0;
  }

  protected readonly back = (): void => {
    if (this.steps.position > 0) return void this.steps.step?.previousView?.();
    if (this.draft.isPickAndGo) this.checkout.exit();
    else void this.steps.goTo(`${CHECKOUT}.before`);
  };

  /** The name of each step, to be translated. */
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

  /**
   * Whether the main button has to wait: for a step that is opening or being checked, for the order that is being
   * placed, or in the summary for the prices of the cart.
   */
  protected get isBusy(): boolean {
    const { isLast, isPending, isPlacing, step } = this.steps;
    const { isSynced, isStuck } = this.sync;
    const isPriced = !isLast || isStuck || isSynced;
    return !step || isPending || isPlacing || !isPriced;
  }

  /**
   * Whether the products appear beside the steps. With pick and go, they don't, because the store may have yet to scan
   * the products in the shopping cart.
   */
  protected get isCartShown(): boolean {
    return this.root.isWide && !this.draft.isPickAndGo;
  }

  /** The amount left to pay. Undefined with pick and go, because the store may have yet to scan the products. */
  protected get total(): number | undefined {
    return this.draft.isPickAndGo ? undefined : leftToPay(this.sums.all);
  }

  /** The label of `total`. It tells whether gift cards, a voucher or an EBT card already pay a part of the order. */
  protected get totalText(): string {
    return this.total === totalAfterPoints(this.sums.all) ? 'Total' : 'Balance to be paid';
  }

  /** Whether the back end has yet to price a change of the cart, such as the fee of a slot that was just chosen. */
  protected get isTotalPending(): boolean {
    const { changes, isStuck } = this.sync;
    return !isStuck && !changes.isEmpty;
  }

  /**
   * Whether a pick-and-go shopper has to scan their shopping cart again, because its barcode is stored for only three
   * hours.
   */
  private get isCartGone(): boolean {
    return this.draft.isPickAndGo && !this.orders.barcode;
  }

  protected get isNativeMapOpening(): boolean {
    return this.globals.current.name === STEPS.MAP;
  }

  protected get heading(): string | undefined {
    if (this.isNativeMapOpening) return undefined;
    if (!this.draft.isPickAndGo) return translate('checkout_title');
    // Keeps each part together with non-breaking spaces, so that the cart number moves to the second line as a whole.
    const lines = [translate('pick_and_go_title'), `${translate('Cart no.')} ${this.orders.barcode}`];
    return lines.map(line => line.replaceAll(' ', '\u00a0')).join(' ');
  }

  protected get buttonText(): string {
    if (this.isNativeMapOpening) return 'Save';
    return this.steps.isLast ? submitButtonText(this.chosenPaymentMethod, this.sums.isRememberCardsMode) : 'Next';
  }

  private get chosenPaymentMethod() {
    return this.steps.isPaymentLast ? undefined : this.draft.paymentDetails?.paymentMethod;
  }

  /** Scrolls to the focused field, because the phone's keyboard may cover it. */
  protected async scrollToFocusedField(): Promise<void> {
    await wait(100);
    const field = document.activeElement;
    if (!field?.matches('input, textarea') || globalThis.nativeShell?.keyboard?.isVisible === false) return;
    field.scrollIntoView({ behavior: 'smooth', block: 'start' });
  }

  /**
   * Shows the retailer's notice. Then, unless the URL names a step, opens the one where the shopper left the checkout,
   * or else the first. If they left the summary of an order paid by EBT card, opens the payment step.
   */
  private async showNoticeAndOpenStep(): Promise<void> {
    const { draft, steps } = this;
    await this.showNotice();
    if (this.destroyRef.destroyed || steps.position >= 0) return;
    const { paymentDetails, state = STEPS.ADDRESS } = draft;
    const isEbt = state === STEPS.SUMMARY && paymentDetails?.paymentMethod === 'EBT';
    await steps.goTo(isEbt ? STEPS.PAYMENT : state);
  }

  /** Shows the retailer's notice for shoppers who are about to order, if there is one. */
  private async showNotice(): Promise<void> {
    const markup = this.config.retailer?.settings.orderFinishedText;
    if (!markup) return;
    await wait(100);
    if (!this.destroyRef.destroyed) await this.design.alert({ markup, buttonText: 'OK' });
    // A link in the notice closes it before the link's screen has loaded.
    await quietly(this.globals.transition?.promise);
  }

  /**
   * Call this when a screen has opened. Prepares the checkout for the new step. If this step comes after the choice of
   * a time, but the previous one didn't, also checks the cart for the chosen time.
   */
  private enterStepAndCheckTime(name: string): void {
    // A step is usually reported to analytics when the cart is updated. If there was no update while the previous step
    // was open, report that step now.
    if (!this.isCounted) this.reportStep();
    this.steps.step = undefined;
    this.isCounted = false;
    if (!name.startsWith(PROCESS)) return;
    const { position: before } = this.steps;
    const position = (this.steps.position = checkoutViewIndex(name));
    if (position < 0) return;
    // A shopper who leaves the checkout without tapping its "×" continues at this step when they return.
    if (name !== STEPS.MAP) this.draft.state = name;
    if (before > TIMES_INDEX || position <= TIMES_INDEX) return;
    void this.delivery.addDeliveryProduct();
    this.timeChecked = this.checkTimeOrReopenStep();
  }

  /**
   * Reopens the checkout, because the shopper's name, address or phone number has changed on another device. Otherwise
   * the order would go to the old address, and the shopper's account would get the old address back.
   */
  private async reopenCheckout(): Promise<void> {
    await this.design.waitUntilNoneBlocks();
    if (this.steps.isPlacing || this.destroyRef.destroyed) return;
    await quietly(this.state.go(PROCESS, { method: this.draft.method }, { reload: CHECKOUT, location: 'replace' }));
  }

  /**
   * Loads the slots again if they are old. If the chosen one is gone, the shopper has to choose another now, instead of
   * learning it only after they have paid.
   */
  private async renewTimesAndRepeatStep(): Promise<void> {
    const { delivery, steps } = this;
    const isWanted = () => !steps.isPlacing && !steps.isPending && steps.position >= TIMES_INDEX;
    if (!isWanted() || !(await delivery.renewOldTimes(isWanted))) return;
    const { stepToRepeat } = delivery;
    if (steps.step?.takeNewTimes && stepToRepeat !== STEPS.ADDRESS) steps.step.takeNewTimes();
    else if (stepToRepeat) await steps.goTo(stepToRepeat);
  }

  /**
   * Checks the cart for the chosen time. Returns whether the shopper can continue with this time. If not, opens the
   * times step.
   */
  private async checkTimeOrReopenStep(): Promise<boolean> {
    const { timesDetails } = this.draft;
    if (!timesDetails?.deliveryDay) return true;
    const isRight = await this.timeCheck.check(timesDetails).catch(failure => {
      // If the back end refuses the cart, the cart's own code tells the shopper, and they can continue. After an
      // outage, they can't, because the prices for the chosen time are unknown.
      if (!isOutage(failure) || this.destroyRef.destroyed) return true;
      void this.design.alert(outageText());
      return false;
    });
    if (isRight) return true;
    // `forward` waits for `timeChecked`, which resolves with false now. So a tap on the main button during this check
    // does nothing. Later taps have to work again, so replace the promise.
    this.timeChecked = Promise.resolve(true);
    void this.steps.goTo(STEPS.TIMES);
    return false;
  }

  /**
   * If the cart has changed since the time was checked, checks the time again, and for a delivery also the minimum
   * order total. Returns whether the shopper can continue.
   */
  private async recheckChangedCart(): Promise<boolean> {
    if (!this.timeCheck.isOutdated) return true;
    if (this.draft.isDelivery && !(await this.delivery.checkMinimumOrder())) return false;
    this.timeChecked = this.checkTimeOrReopenStep();
    return this.timeChecked;
  }

  private async confirmLostDiscounts(): Promise<boolean> {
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

  private reportStep(): void {
    const { counted } = this.steps.step ?? {};
    if (!counted) return;
    this.isCounted = true;
    const products = copyLineProducts(Object.values(this.cart.lines));
    this.dataLayer.push(EVENTS.CHECKOUT, { products, data: { ...counted } });
  }
}
