import { Injectable, inject } from '@angular/core';
import { DataLayer } from '../../analytics/data-layer';
import { ChosenArea } from '../../areas/chosen-area';
import { Cart } from '../../cart/cart';
import { Api } from '../../frame/api/api';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { quietly } from '../../frame/quietly';
import { staying } from '../../frame/staying';
import type { Ending, Placed } from '../../payments/attempt-outcome';
import { SLOT_GONE, isBeyondCredit, isSlotGone } from '../../payments/failures';
import { PAYMENT_METHODS } from '../../payments/methods';
import { OrderAttempt } from '../../payments/order-attempt';
import { type Approval, PaymentPages } from '../../payments/payment-pages';
import { isPaypalAccountMissing, withoutSingleConsent } from '../../payments/paypal-consent';
import { showOrderFailure } from '../../payments/tell-order-failure';
import { WaitingWindow } from '../../payments/waiting-window';
import { OrderDraft } from '../order-draft';
import { CheckoutDelivery } from '../process/delivery';
import { CheckoutSteps } from '../process/steps';
import { STEPS } from '../step-order';
import { OrderSums } from '../summary/order-sums';
import { BitCheckout } from './bit-checkout';
import { LatestOrder } from './latest-order';
import { OrderEnd } from './order-end';
import { OrderPreparation } from './order-preparation';
import type { OrderRequest, PlacedOrder } from './types';

const { NAMES } = PAYMENT_METHODS;

/** Places the checkout's order. Shows the confirmation, or why there is no order. */
@Injectable()
export class OrderSubmission {
  private readonly chosen = inject(ChosenArea);
  private readonly api = inject(Api);
  private readonly attempt = inject(OrderAttempt);
  private readonly bit = inject(BitCheckout);
  private readonly cart = inject(Cart);
  private readonly config = inject(Config);
  private readonly dataLayer = inject(DataLayer);
  private readonly delivery = inject(CheckoutDelivery);
  private readonly design = inject(MDesign);
  private readonly draft = inject(OrderDraft);
  private readonly end = inject(OrderEnd);
  private readonly events = inject(Events);
  private readonly latest = inject(LatestOrder);
  private readonly pages = inject(PaymentPages);
  private readonly preparation = inject(OrderPreparation);
  private readonly staying = staying();
  private readonly steps = inject(CheckoutSteps);
  private readonly sums = inject(OrderSums);
  private readonly waiting = inject(WaitingWindow);

  /**
   * Places the order. `total` is what the shopper has seen: if the cart costs something else by now, orders nothing.
   */
  async submitOrder(total: number): Promise<void> {
    const { draft, steps } = this;
    if (steps.isPlacing) return;
    steps.isPlacing = true;
    if (steps.isPaymentLast) draft.paymentDetails = { paymentMethod: NAMES.CUSTOMER_CREDIT };
    const ending = isPaypalAccountMissing(draft.paymentDetails)
      ? undefined
      : await this.submit(total).catch((reason: unknown) => ({ is: 'given up', reason }) as const);
    steps.isPlacing = false;
    await quietly(this.handleFailure(ending));
  }

  private async submit(total: number): Promise<Ending<PlacedOrder> | undefined> {
    const { pages, preparation } = this;
    // Ask this before the window for a payment page opens, because that window closes when a dialog appears.
    if (!(await preparation.askAboutGiftCardExclusion())) return undefined;
    const request = preparation.createRequest();
    const approve = preparation.paymentApprovals(request);
    const place = async () =>
      (await preparation.checkCreditAndAddBarcode(request)) ? this.place(request, approve, total) : undefined;
    const ending = await (this.isByBit ? this.waiting.openDuring(place) : pages.runWithWindow(approve, place));
    if (ending?.is === 'placed') await this.finish(request, ending);
    return ending;
  }

  private get isByBit(): boolean {
    return this.draft.paymentDetails?.paymentMethod === NAMES.BIT;
  }

  private async place(request: OrderRequest, approve: Approval[], shown: number): Promise<Ending<PlacedOrder>> {
    const { attempt, draft, isByBit, sums } = this;
    let isSent = false;
    const ending = await attempt.payAndSend<PlacedOrder>({
      order: request,
      total: { shown, now: () => sums.bill.total },
      prepare: () => this.preparation.completeAndCheckDraft(request),
      approve,
      send: isByBit
        ? undefined
        : async (retries, checkoutResponse) => {
            isSent = true;
            this.latest.storeRequest(request, shown);
            const data = { ...request, retries, checkoutResponse };
            const url = '/v2/retailers/:rid/branches/:bid/users/:uid/_checkout';
            const http = { method: 'POST', url, data, takesLong: true };
            return this.api.request(http, { hideError: true, ownLoading: true });
          },
    });
    if (ending.is === 'free') await this.bit.openWallet(request);
    if (isSent && ending.is !== 'placed') {
      draft.paymentDetails = withoutSingleConsent(draft.paymentDetails);
      // The order wasn't placed, so remove its stored details. Otherwise, if another device orders this cart, the app
      // would take them for the details of that order.
      if (ending.is !== 'unknown') this.latest.forget();
    }
    return ending;
  }

  private async finish(
    { pickingBranchId }: OrderRequest,
    { id, answer, attempt, isOlder: orderExists }: Placed<PlacedOrder>,
  ): Promise<void> {
    quietly(this.delivery.setChosenAreaFromOrder());
    this.moveToPickingBranch(id, pickingBranchId);
    await this.end.finishOrder({ isCreditCardLoyalty: null, orderExists, ...answer, id }, attempt);
  }

  /** Tells the shopper why there is no order. If they can solve the problem in an earlier step, opens that step. */
  private async handleFailure(ending?: Ending<PlacedOrder>): Promise<void> {
    if (ending?.is === 'refused') {
      this.dataLayer.pushDebug('analytics debug on mobilePurchaseError', true);
      const { failure } = ending;
      const isTold = isBeyondCredit(failure) && (await this.cart.checkUserCreditLimited(true, 'app.cart'));
      if (!isTold) await showOrderFailure(this.design, this.events, failure);
    }
    // If the slot is gone, the back end usually refuses the order. But it may already refuse to open the card's payment
    // page. In that case, the attempt is "given up", and the failure is in `ending.reason`.
    const reason = ending?.is === 'given up' ? ending.reason : ending?.is === 'refused' && ending.failure;
    if (reason instanceof Error) console.warn(reason.message);
    if (isSlotGone(reason)) return this.offerOtherTimes();
    if (ending?.is === 'refused' && (await this.repeatStepIfTimesChanged())) return;
    if (isPaypalAccountMissing(this.draft.paymentDetails)) await this.steps.goTo(STEPS.PAYMENT);
  }

  /**
   * Loads the areas and slots again after a refused order. If the chosen pickup point or slot is gone, opens the step
   * where the shopper can choose another, and returns true.
   */
  private async repeatStepIfTimesChanged(): Promise<boolean> {
    const { delivery, steps } = this;
    const isNew = await this.staying(delivery.renewTimes(() => !steps.isPlacing));
    const step = isNew ? delivery.stepToRepeat : undefined;
    if (step) await steps.goTo(step);
    return !!step;
  }

  /**
   * Tells the shopper that the slot is no longer available, loads the current slots, and usually opens the times step.
   */
  private async offerOtherTimes(): Promise<void> {
    const { draft } = this;
    // The draft has no `timesDetails` if it was reset meanwhile, for example because the shopper has logged out.
    Object.assign(draft.timesDetails ?? {}, { deliveryTime: undefined, isTimeGone: true });
    const message = { ...SLOT_GONE, buttonText: 'Return to schedule', clickOutsideToClose: false };
    // If the shopper has left the checkout meanwhile, `staying` rejects, so that no step opens.
    await this.staying(this.design.alert(message));
    const refusal = await this.staying(this.delivery.refreshDeliveryTimes());
    const step = refusal ? STEPS.ADDRESS : STEPS.TIMES;
    draft.state = step;
    await this.steps.goTo(step);
  }

  private moveToPickingBranch(orderId: number, branchId?: number): void {
    const { branch } = this.chosen;
    const { retailer } = this.config;
    const picking = retailer!.branches.find(({ id }) => id === branchId);
    if (!picking) return;
    const data = {
      originalBranchId: branch?.id,
      branchId,
      branchAreaId: picking.areas?.[0]?.id,
      pickupBranchId: null,
    };
    const url = `/retailers/:rid/orders/${orderId}/updatePickingBranch`;
    quietly(this.api.request({ method: 'PATCH', url, data }, { hideError: true }));
  }
}
