import { DestroyRef, Injectable, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { ChosenArea } from '../../areas/chosen-area';
import { DataLayer } from '../../analytics/data-layer';
import { isMapMethod } from '../../areas/address-form/rules';
import { Api } from '../../frame/api/api';
import { isOutage } from '../../frame/api/outage';
import { tellFailure } from '../../frame/api/tell-failure';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { wait } from '../../frame/wait';
import { alreadyPlaced } from '../../payments/already-placed';
import { OrderAttempt, OutcomeUnknown } from '../../payments/order-attempt';
import { OrderDraft } from '../order-draft';
import { PAYMENT_METHODS } from '../../payments/methods';
import { triesFor } from '../../payments/order-payments';
import { PaymentErrors } from '../../payments/payment-errors';
import { PaymentsService } from '../../payments/payments-service';
import { isConsentGiven, isConsentMissing, withoutConsent } from '../../payments/paypal-consent';
import { CheckoutDelivery } from '../process/delivery';
import { CheckoutSteps } from '../process/steps';
import { PROCESS, STEPS } from '../step-order';
import { OrderSums } from '../summary/order-sums';
import { BitCheckout } from './bit-checkout';
import { type CheckoutFailure, Ended, isSlotGone } from '../../payments/failures';
import { LatestOrder } from './latest-order';
import { OrderEnd } from './order-end';
import { type After, OrderLookup } from './order-lookup';
import { OrderPreparation } from './order-preparation';
import { payWithMasterPass } from '../../payments/payment-pages';
import { TotalCheck } from '../../payments/total-check';
import type { OrderRequest, PlacedOrder } from './types';

const { NAMES } = PAYMENT_METHODS;
const TRY_AGAIN_AFTER = 5000;

/**
 * Places the order of the checkout: once, and paid once, whatever gets lost on the way. Nothing is paid before it is
 * known what became of the last try, and that no other device has ordered the cart.
 */
@Injectable()
export class OrderSubmission {
  private readonly chosen = inject(ChosenArea);
  private readonly api = inject(Api);
  private readonly attempt = inject(OrderAttempt);
  private readonly bit = inject(BitCheckout);
  private readonly config = inject(Config);
  private readonly dataLayer = inject(DataLayer);
  private readonly delivery = inject(CheckoutDelivery);
  private readonly design = inject(MDesign);
  private readonly destroyRef = inject(DestroyRef);
  private readonly draft = inject(OrderDraft);
  private readonly end = inject(OrderEnd);
  private readonly errors = inject(PaymentErrors);
  private readonly events = inject(Events);
  private readonly latest = inject(LatestOrder);
  private readonly lookup = inject(OrderLookup);
  private readonly payments = inject(PaymentsService);
  private readonly preparation = inject(OrderPreparation);
  private readonly state = inject(StateService);
  private readonly steps = inject(CheckoutSteps);
  private readonly sums = inject(OrderSums);
  private readonly totals = inject(TotalCheck);

  /** The last button of the checkout. Nothing is ordered for another total than the one that the shopper saw there. */
  async submitOrder(total: number): Promise<void> {
    const { steps } = this;
    if (steps.isPlacing) return;
    steps.isPlacing = true;
    const after = await this.lookup.alone(() => this.submit(total)).catch(failure => this.explain(failure));
    steps.isPlacing = false;
    await after?.();
  }

  private async submit(total: number): Promise<After> {
    const { bit, draft, steps } = this;
    if (steps.isPaymentLast) draft.paymentDetails = { paymentMethod: NAMES.CUSTOMER_CREDIT };
    if (isConsentMissing(draft.paymentDetails)) return () => steps.goTo(STEPS.PAYMENT);
    const { paymentMethod } = draft.paymentDetails ?? {};
    if (paymentMethod === NAMES.BIT) {
      await bit.pay(() => this.prepare(total));
      return undefined;
    }
    // Browsers open a window only right after a tap.
    const isPaidFirst = paymentMethod === NAMES.I_CREDIT_MASTER_PASS;
    if (isPaidFirst) await payWithMasterPass(draft.paymentDetails!, this.payments, this.design);
    return this.place(await this.prepare(total, isPaidFirst), total);
  }

  /** The order as it is to be sent, with all that pays it. `isPaid` says that the shopper's wallet has done so already. */
  private async prepare(total: number, isPaid = false): Promise<OrderRequest> {
    const { attempt, preparation, sums, totals } = this;
    const request = preparation.request();
    if (isPaid) attempt.note(request, total);
    let id: number | undefined;
    let isSettled = false;
    try {
      await preparation.begin(request);
      id = await attempt.ask({ ...request, total });
      if (!id) {
        const check = () => totals.check(total, () => sums.bill.total, request.cartId);
        await check();
        const wasAway = await preparation.pay(request);
        // The order stands already where the card's page has placed it.
        if (wasAway && !request.checkoutResponse) await check();
        return request;
      }
    } catch (failure) {
      // A card page may have placed the order before it was closed, or another device while the shopper was there.
      const ask = () => attempt.ask({ ...request, total }, { hideError: true }).catch(() => undefined);
      isSettled = !!attempt.open;
      id = await (isSettled ? attempt.find() : ask());
      if (!id) throw failure;
    }
    // That order doesn't stand on what a wallet has approved for this one.
    if (!isSettled) attempt.note(request, total);
    attempt.failed();
    await this.finish(request, { id, isCreditCardLoyalty: null, orderExists: true }, total);
    throw new Ended('placed');
  }

  private async place(request: OrderRequest, total: number): Promise<After> {
    let order: PlacedOrder;
    try {
      order = await this.send(request, total);
    } catch (failure) {
      const { draft, steps } = this;
      const isConsentUsed = isConsentGiven(draft.paymentDetails);
      if (isConsentUsed) draft.paymentDetails = withoutConsent(draft.paymentDetails);
      if (failure instanceof OutcomeUnknown) throw failure;
      return this.explain(failure) ?? (isConsentUsed ? () => steps.goTo(STEPS.PAYMENT) : undefined);
    }
    await this.finish(request, order, total);
    return undefined;
  }

  private async send(request: OrderRequest, total: number): Promise<PlacedOrder> {
    const { address, checkoutResponse } = request;
    const { attempt } = this;
    if (address && isMapMethod(this.config.retailer!)) {
      address.isDropPinAddress = !!(address.lat && address.lng) && !address.externalPlaceId;
    }
    const most = triesFor(request.payments) - 1;
    for (let retries = most; ; retries--) {
      const isFirst = retries === most;
      request.retries = retries;
      attempt.note(request, total, true);
      try {
        const url = '/v2/retailers/:rid/branches/:bid/users/:uid/_checkout';
        const http = { method: 'POST', url, data: request };
        return await this.api.request(http, { hideError: true, ownLoading: true });
      } catch (error) {
        const failure = error as CheckoutFailure;
        const { statusCode = 0 } = failure;
        const placed = alreadyPlaced(failure);
        // The answer to an earlier try was lost, or the card page has done it all.
        const id = placed ?? checkoutResponse?.id;
        // Another device was quicker: its order stands on another payment.
        if (placed && isFirst && !checkoutResponse) attempt.failed();
        if (id) return { id, isCreditCardLoyalty: checkoutResponse?.isCreditCardLoyalty ?? null };
        if (retries && !(statusCode >= 300 && statusCode < 500)) {
          await wait(TRY_AGAIN_AFTER);
          continue;
        }
        // A refusal may be due to the order that an earlier try has placed: its slot is taken, its cart empty.
        if (isOutage(failure) || !isFirst) {
          attempt.note(request, total, true);
          const found = await attempt.find();
          if (found) return { id: found, isCreditCardLoyalty: null };
        } else attempt.failed();
        this.dataLayer.pushDebug('analytics debug on mobilePurchaseError', true);
        this.tell(failure);
        throw failure;
      }
    }
  }

  private tell(failure: CheckoutFailure): void {
    const { response } = failure;
    if (response?.paymentError) void this.errors.showPaymentErrorDialog(response);
    else if (!(response?.xErrorCode && response.details)) tellFailure(this.events, failure);
  }

  /** What the shopper is yet to be told: there is no order. */
  private explain(failure: unknown): After {
    if (isSlotGone(failure)) return () => this.offerOtherTimes();
    if (failure instanceof Error && !(failure instanceof Ended)) console.error(failure.message);
    const { xErrorCode, details } = (failure as CheckoutFailure | undefined)?.response ?? {};
    if (!xErrorCode || !details) return undefined;
    const load = () => import('../../payments/ebt-error-dialog').then(m => m.EbtErrorDialog);
    return () => this.design.dialog({ load, inputs: { error: { xErrorCode, details } } }).catch(() => undefined);
  }

  /** Somebody else has taken the slot. */
  private async offerOtherTimes(): Promise<void> {
    const { draft } = this;
    Object.assign(draft.timesDetails!, { deliveryDay: undefined, deliveryTime: undefined });
    const load = () => import('./unavailable-time-slots-alert').then(m => m.UnavailableTimeSlotsAlert);
    await this.design.dialog({ load, clickOutsideToClose: false }).catch(() => undefined);
    const externalPlaceId = draft.addressDetails?.externalPlaceId ?? undefined;
    const refusal = await this.delivery.getFreshTimes({ externalPlaceId });
    // Who has given up the checkout meanwhile isn't taken back.
    if (this.destroyRef.destroyed) return;
    const step = refusal ? STEPS.ADDRESS : STEPS.TIMES;
    draft.state = step;
    await this.state.go(step, { method: draft.method }, { reload: PROCESS }).catch(() => undefined);
  }

  private async finish(request: OrderRequest, order: PlacedOrder, total: number): Promise<void> {
    const { attempt, latest } = this;
    const { open } = attempt;
    // The screen that comes next reads it.
    latest.keep(request, order.id, total);
    if (open?.sentAt) attempt.succeeded();
    const area = this.delivery.keepArea().catch(() => undefined);
    await this.end.show(order, open ?? request);
    await area;
    this.moveToPickingBranch(order.id, request.pickingBranchId);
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
    this.api.request({ method: 'PATCH', url, data }, { hideError: true }).catch(() => undefined);
  }
}
