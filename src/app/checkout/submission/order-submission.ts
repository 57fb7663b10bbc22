import { Injectable, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { ChosenArea } from '../../areas/chosen-area';
import { User } from '../../account/user';
import { DataLayer } from '../../analytics/data-layer';
import { EVENTS } from '../../analytics/enums';
import { Cart } from '../../cart/cart';
import { Api } from '../../frame/api/api';
import { isOutage } from '../../frame/api/outage';
import type { ApiOptions, RequestError } from '../../frame/api/types';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { tryParseJson } from '../../frame/json';
import { wait } from '../../frame/wait';
import { alreadyPlaced } from '../../orders/already-placed';
import { Orders } from '../../orders/orders';
import { ExternalCheckout } from '../external-checkout/external-checkout';
import { OrderDraft } from '../order-draft';
import { PAYMENT_METHODS } from '../payments/methods';
import { mainPayment, triesFor, withinBill } from '../payments/order-payments';
import { PaymentErrors } from '../payments/payment-errors';
import { PaymentsService } from '../payments/payments-service';
import type { OrderPayment } from '../payments/types';
import { CheckoutDelivery } from '../process/delivery';
import { CheckoutSteps } from '../process/steps';
import { PROCESS, STEPS } from '../step-order';
import { BitCheckout } from './bit-checkout';
import { type CheckoutFailure, Ended, isSlotGone } from './failures';
import { LatestOrder } from './latest-order';
import { OrderPreparation } from './order-preparation';
import { isMapMethod } from './order-request';
import { payWithMasterPass } from './payment-pages';
import { purchaseOf } from './purchase';
import type { OrderRequest, PlacedOrder } from './types';

const { IDS, NAMES } = PAYMENT_METHODS;
const OF_USER = '/v2/retailers/:rid/branches/:bid/users/:uid';
const TRY_AGAIN_AFTER = 5000;
/** What was last sent as an order and has had no answer yet. */
const UNANSWERED = 'unansweredOrder';

interface Sent {
  cartId?: number;
  areaId?: number;
  deliveryTimeId?: number;
  total: number;
}

/** Places the order of the checkout: once, whatever gets lost on the way. */
@Injectable()
export class OrderSubmission {
  private readonly chosen = inject(ChosenArea);
  private readonly api = inject(Api);
  private readonly bit = inject(BitCheckout);
  private readonly cart = inject(Cart);
  private readonly config = inject(Config);
  private readonly dataLayer = inject(DataLayer);
  private readonly delivery = inject(CheckoutDelivery);
  private readonly design = inject(MDesign);
  private readonly draft = inject(OrderDraft);
  private readonly errors = inject(PaymentErrors);
  private readonly events = inject(Events);
  private readonly external = inject(ExternalCheckout);
  private readonly latest = inject(LatestOrder);
  private readonly orders = inject(Orders);
  private readonly payments = inject(PaymentsService);
  private readonly preparation = inject(OrderPreparation);
  private readonly state = inject(StateService);
  private readonly steps = inject(CheckoutSteps);
  private readonly user = inject(User);

  /** The last button of the checkout. */
  async submitOrder(): Promise<void> {
    const { bit, draft, preparation, steps } = this;
    if (steps.isPlacing) return;
    steps.isPlacing = true;
    if (steps.isPaymentLast) draft.paymentDetails = { paymentMethod: NAMES.CUSTOMER_CREDIT };
    const { paymentMethod } = draft.paymentDetails ?? {};
    let after: (() => unknown) | undefined;
    try {
      if (paymentMethod === NAMES.BIT) await bit.pay(() => this.prepareForWallet());
      else if (paymentMethod === NAMES.I_CREDIT_MASTER_PASS) after = await this.placeWithMasterPass();
      else after = await this.place(await preparation.preCheckout());
    } catch (failure) {
      if (isSlotGone(failure)) after = () => this.offerOtherTimes();
      else if (failure instanceof Error && !(failure instanceof Ended)) console.error(failure.message);
    } finally {
      steps.isPlacing = false;
    }
    await after?.();
  }

  /** An earlier visit to the wallet may have paid the order already. */
  private async prepareForWallet(): Promise<OrderRequest> {
    const request = await this.preparation.preCheckout();
    const existing = await this.findDuplicate(request, this.preparation.bill.total);
    if (!existing) return request;
    await this.finish(request, existing, this.preparation.bill.total);
    throw new Ended('placed');
  }

  private async placeWithMasterPass(): Promise<(() => unknown) | undefined> {
    const details = this.draft.paymentDetails!;
    await payWithMasterPass(details, this.payments, this.design);
    const request = await this.preparation.preCheckout().catch(failure => {
      // The next press pays anew.
      this.release(mainPayment(details, false), this.preparation.bill.total);
      throw failure;
    });
    return this.place(request);
  }

  /** Answers what is to come once the wizard is free again. */
  private async place(request: OrderRequest): Promise<(() => unknown) | undefined> {
    const { total } = this.preparation.bill;
    // The cart may have changed while the shopper was on a payment page.
    request.payments = withinBill(request.payments, this.preparation.bill);
    let order: PlacedOrder;
    try {
      // What the card page has placed is this order itself.
      const existing = request.checkoutResponse ? undefined : await this.findPlaced(request, total);
      order = existing ?? (await this.send(request, total));
    } catch (failure) {
      return this.undo(request, total, failure as CheckoutFailure);
    }
    await this.finish(request, order, total);
    return undefined;
  }

  /** An order whose answer was lost took its cart with it, and the same things may lie in a new one by now. */
  private async findPlaced(request: OrderRequest, total: number): Promise<PlacedOrder | undefined> {
    const existing = await this.findDuplicate(request, total);
    const sent = tryParseJson<Partial<Sent> | null>(localStorage.getItem(UNANSWERED), null);
    if (existing || !sent?.cartId || sent.cartId === request.cartId) return existing;
    const { cartId } = sent;
    const isSame = JSON.stringify(sent) === JSON.stringify(this.sent({ ...request, cartId }, total));
    return isSame ? this.findDuplicate({ ...request, cartId }, total) : undefined;
  }

  private sent({ cartId, areaId }: OrderRequest, total: number): Sent {
    return { cartId, areaId, deliveryTimeId: this.draft.timesDetails?.deliveryTime?.id, total };
  }

  private async findDuplicate(
    request: OrderRequest,
    total: number,
    options?: ApiOptions,
  ): Promise<PlacedOrder | undefined> {
    const { cartId, areaId } = request;
    const { deliveryTime, deliveryDay } = this.draft.timesDetails ?? {};
    const data = { cartId, areaId, deliveryTimeId: deliveryTime?.id, deliveryTimeDate: deliveryDay?.date, total };
    const { orderExists, orderId: id } = await this.api.request<{ orderExists?: boolean; orderId: number }>(
      { method: 'POST', url: `${OF_USER}/isDuplicateOrder`, data },
      options,
    );
    return orderExists ? { id, isCreditCardLoyalty: null, orderExists } : undefined;
  }

  private async send(request: OrderRequest, total: number): Promise<PlacedOrder> {
    const { address } = request;
    if (address && isMapMethod(this.config)) {
      address.isDropPinAddress = !!(address.lat && address.lng) && !address.externalPlaceId;
    }
    try {
      localStorage.setItem(UNANSWERED, JSON.stringify(this.sent(request, total)));
    } catch {
      // The device is full; the order goes all the same.
    }
    for (let retries = triesFor(request.payments) - 1; ; retries--) {
      request.retries = retries;
      try {
        const url = `${OF_USER}/_checkout`;
        return await this.api.request({ method: 'POST', url, data: request }, { hideError: true, ownLoading: true });
      } catch (error) {
        const failure = error as CheckoutFailure;
        const { statusCode = 0 } = failure;
        // The answer to an earlier try was lost, or the card page has done it all.
        const id = alreadyPlaced(failure) ?? request.checkoutResponse?.id;
        if (id) return { id, isCreditCardLoyalty: request.checkoutResponse?.isCreditCardLoyalty ?? null };
        if (!retries || (statusCode >= 300 && statusCode < 500)) {
          // Without an answer there may be an order all the same.
          const lost = isOutage(failure) && this.findDuplicate(request, total, { hideError: true });
          const found = lost && (await lost.catch(() => undefined));
          if (found) return { id: found.id, isCreditCardLoyalty: null };
          this.tell(failure);
          throw failure;
        }
        await wait(TRY_AGAIN_AFTER);
      }
    }
  }

  private tell(failure: CheckoutFailure): void {
    const { response, apiOptions } = failure;
    if (response?.paymentError) void this.errors.showPaymentErrorDialog(response);
    else if (!response?.xErrorCode) {
      this.events.emit('qvApi.error', { ...failure, apiOptions: { ...apiOptions, hideError: false } } as RequestError);
    }
  }

  /** There is no order: what the payment holds back comes free. */
  private undo(request: OrderRequest, total: number, failure: CheckoutFailure): (() => unknown) | undefined {
    this.dataLayer.pushDebug('analytics debug on mobilePurchaseError', true);
    const main = request.payments.at(-1)!;
    this.release(main, total);
    if (isSlotGone(failure)) return () => this.offerOtherTimes();
    const { xErrorCode, details } = failure.response ?? {};
    if (!xErrorCode || !details) return main.methodId === IDS.PAYPAL && main.token ? () => this.askAgain() : undefined;
    const load = () => import('../payments/ebt-error-dialog').then(m => m.EbtErrorDialog);
    return () => this.design.dialog({ load, inputs: { error: { xErrorCode, details } } }).catch(() => undefined);
  }

  /** A consent for one payment is used up with it. */
  private askAgain(): Promise<void> {
    const { draft } = this;
    draft.paymentDetails = { ...draft.paymentDetails, paymentToken: undefined, paypalPayerId: undefined };
    return this.steps.goTo(STEPS.PAYMENT);
  }

  private release(main: OrderPayment, total: number): void {
    if (!main.token) return;
    const payments: OrderPayment[] = [{ ...main, amount: total }];
    const url = `${OF_USER}/_cancelTokenPayment`;
    this.api.request({ method: 'POST', url, data: { payments } }, { hideError: true }).catch(() => undefined);
  }

  /** Somebody else has taken the slot. */
  private async offerOtherTimes(): Promise<void> {
    const { draft } = this;
    Object.assign(draft.timesDetails!, { deliveryDay: undefined, deliveryTime: undefined });
    const load = () => import('./unavailable-time-slots-alert').then(m => m.UnavailableTimeSlotsAlert);
    await this.design.dialog({ load, clickOutsideToClose: false }).catch(() => undefined);
    const externalPlaceId = draft.addressDetails?.externalPlaceId ?? undefined;
    const refusal = await this.delivery.getFreshTimes({ externalPlaceId });
    const step = refusal ? STEPS.ADDRESS : STEPS.TIMES;
    draft.state = step;
    await this.state.go(step, { method: draft.method }, { reload: PROCESS }).catch(() => undefined);
  }

  private async finish(request: OrderRequest, order: PlacedOrder, total: number): Promise<void> {
    const { cart, dataLayer, draft, events } = this;
    const { id, isCreditCardLoyalty, orderExists } = order;
    // The screen that comes next reads it.
    this.latest.keep(request, id, total);
    const purchase = purchaseOf(cart, draft, id);
    dataLayer.pushDebug('analytics debug on mobilePurchaseA', true);
    events.emit('checkout', order);
    this.user.getUserSettings(true).catch(() => undefined);
    localStorage.removeItem('zentaroTypedAreaAddressComponents');
    localStorage.removeItem(UNANSWERED);
    this.orders.barcode = null;
    cart.clear(!orderExists).catch(() => undefined);
    if (orderExists) dataLayer.pushDebug('analytics debug on frontendPurchaseC', true);
    else {
      dataLayer.pushDebug('analytics debug on mobilePurchaseB', true);
      dataLayer.push(EVENTS.PURCHASE, purchase, true);
      dataLayer.pushDebug('analytics debug on mobilePurchaseBF', true);
    }
    draft.begin();
    this.external.abandon();
    events.emit('checkoutFinished');
    const area = this.delivery.keepArea();
    const screen = 'app.cart.checkout.finish';
    // There is no way back into an order that is placed.
    const options = { reload: screen, location: 'replace' } as const;
    await this.state.go(screen, { order: id, isCreditCardLoyalty }, options).catch(() => undefined);
    await area.catch(() => undefined);
    this.moveToPickingBranch(id, request.pickingBranchId);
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
