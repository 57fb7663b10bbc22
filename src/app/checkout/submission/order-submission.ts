import { inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { DataLayer } from '../../analytics/data-layer';
import { EVENTS } from '../../analytics/enums';
import { Cart } from '../../cart/cart';
import { Api } from '../../frame/api/api';
import type { Failure, RequestError } from '../../frame/api/types';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { LocalStorage } from '../../frame/local-storage';
import { Orders } from '../../orders/orders';
import { CHECKOUT_METHODS } from '../enums';
import type { EbtError } from '../payments/ebt-error-dialog';
import { PAYMENT_METHODS, PAYMENT_TYPES, type PaymentType } from '../payments/methods';
import { type Bill, orderPayments, triesFor, withinBill } from '../payments/order-payments';
import { PaymentErrors } from '../payments/payment-errors';
import { PaymentsService } from '../payments/payments-service';
import type { OrderPayment, PayOptions, PaymentFinish } from '../payments/types';
import type { CheckoutProcessCtrl } from '../process/process';
import { PROCESS, STEPS } from '../step-order';
import { billOf } from './bill';
import { askAboutExclusion } from './gift-card-exclusion';
import { isMapMethod, orderAddress, orderPhone, orderRequest } from './order-request';
import type { LatestCheckoutData, OrderRequest, PlacedOrder } from './types';

const { IDS } = PAYMENT_METHODS;
const { EBT_SNAP } = PAYMENT_TYPES;
const USER = 'retailers/:rid/users/:uid';
const OF_USER = '/v2/retailers/:rid/branches/:bid/users/:uid';
const TRY_AGAIN_AFTER = 5000;
const ANALYTICS_WITHIN = 3000;

type CheckoutFailure = Partial<Omit<RequestError, 'response'>> & {
  response?: (Failure & Partial<EbtError> & { paymentError?: unknown; orderId?: number }) | null;
};

/** The shopper has been told, or has thought better of it: nothing more is to be said. */
class Ended extends Error {}

/** Places the order of the checkout: once, whatever gets lost on the way. */
export class OrderSubmission {
  private readonly api = inject(Api);
  private readonly cart = inject(Cart);
  private readonly config = inject(Config);
  private readonly dataLayer = inject(DataLayer);
  private readonly design = inject(MDesign);
  private readonly errors = inject(PaymentErrors);
  private readonly events = inject(Events);
  private readonly orders = inject(Orders);
  private readonly payments = inject(PaymentsService);
  private readonly state = inject(StateService);
  private readonly storage = inject(LocalStorage);

  constructor(private readonly wizard: CheckoutProcessCtrl) {}

  async submitOrder(): Promise<void> {
    const { wizard } = this;
    if (wizard.checkoutInProgress) return;
    wizard.checkoutInProgress = true;
    let after: (() => unknown) | undefined;
    try {
      const request = await this.preCheckout();
      after = await this.place(request);
    } catch (failure) {
      if (isSlotGone(failure)) after = () => this.offerOtherTimes();
      else if (failure instanceof Error && !(failure instanceof Ended)) console.error(failure.message);
    } finally {
      wizard.checkoutInProgress = false;
    }
    await after?.();
  }

  /** Asks for all that the order still needs: PINs, the card page. Fails when the shopper stops there. */
  async preCheckout(): Promise<OrderRequest> {
    const { cart, config, wizard } = this;
    if (await cart.checkUserCreditLimited(true, 'app.cart')) throw new Ended('userCreditLimited');
    await this.updateUser();
    for (const key of ['zentaroTypedAreaText', 'zentaroTypedAddressText', 'newAddress']) localStorage.removeItem(key);
    const payments = orderPayments(wizard.paymentDetails ?? {}, this.bill, wizard.isRememberCreditCardsMode);
    const request: OrderRequest = { ...orderRequest(wizard, config), cartId: cart.serverCartId, payments };
    if (wizard.checkout.isPickAndGo) request.barcode = await this.barcode();
    await this.askAboutGiftCards();

    for (const payment of payments) {
      if (payment.methodId === IDS.EBT) payment.token = await this.getEBTTransaction(payment.typeId!);
    }
    await this.payByCard(request);
    this.moveShopper();
    await this.addAnalytics(request);
    return request;
  }

  private get bill(): Bill {
    return billOf(this.cart, this.config, this.wizard.ebtCalculatedAmounts);
  }

  /** The order goes with what the shopper has said of phone and address, and the next one begins with it. */
  private async updateUser(): Promise<void> {
    const { config, wizard } = this;
    const { paymentDetails, data, isDelivery } = wizard;
    await this.api.request(
      {
        method: 'PATCH',
        url: USER,
        data: {
          phones: { 3: orderPhone(wizard, config) },
          storeCreditAccountNumber: paymentDetails?.storeCredit,
          paypalAccount: paymentDetails?.paypalAccount,
          receiptOption: data.receiptOption,
          address: isDelivery ? orderAddress(wizard, config) : undefined,
        },
      },
      { hideError: false },
    );
  }

  private async barcode(): Promise<string> {
    const { barcode } = this.orders;
    if (barcode) return barcode;
    await this.design.alert("Your don't have cart barcode number, redirecting to cart barcode scanner. scan again.");
    this.state.go('app.pickAngGo');
    throw new Ended('no barcode');
  }

  private async askAboutGiftCards(): Promise<void> {
    const answer = await askAboutExclusion(this.wizard.paymentDetails ?? {}, this.config, this.design);
    if (answer === true) return;
    if (answer === 'return-list') this.state.go('app.cart');
    throw new Ended('gift cards');
  }

  /** One EBT payment page; answers its token. */
  async getEBTTransaction(paymentType: PaymentType): Promise<string | undefined> {
    const { paymentDetails, isDelivery, addressDetails = {} } = this.wizard;
    const load = () => import('../payments/ebt-pin-message-dialog').then(m => m.EbtPinMessageDialog);
    await this.design.dialog({ load, inputs: { paymentType }, clickOutsideToClose: false }).catch(() => {
      throw new Ended(`EBT ${paymentType === EBT_SNAP ? 'SNAP' : 'cash'}`);
    });
    const creditCardId = paymentDetails?.ebtCard?.id;
    if (!creditCardId) throw new Error('no ebt card');
    const { branch } = this.config;
    const address: PayOptions['address'] = isDelivery
      ? { addressText: this.wizard.delivery.line, city: addressDetails.city, zipCode: addressDetails.zipCode }
      : { addressText: branch?.location, city: branch?.city };
    const options = { creditCardId, address, isPickup: !isDelivery, isHideCancelIconBtn: true };
    return (await this.payments.initEBTPayment(options)).paymentToken;
  }

  /** The card's page, where cards aren't kept or the card must be proved. */
  private async payByCard(request: OrderRequest): Promise<void> {
    const { isCreditCard3DSActive, isRememberCreditCardsMode, paymentDetails, timesDetails } = this.wizard;
    const { creditCard, cvv } = paymentDetails ?? {};
    const main = request.payments.at(-1)!;
    const isProved = isRememberCreditCardsMode && !(isCreditCard3DSActive && creditCard?.is3DS);
    if (main.methodId !== IDS.CREDIT_CARD || isProved) return;
    const answer: PaymentFinish = await this.payments
      .payWithCreditCard({
        creditCardId: creditCard?.id,
        cvv,
        deliveryDate: timesDetails?.deliveryTime?.newTo,
        actionData: request,
        action: 'checkout',
      })
      .catch(failure => {
        const id = alreadyPlaced(failure);
        if (id) return { actionResponse: { id } };
        throw failure;
      });
    const {
      actionResponse,
      skip3DS,
      paymentToken: token,
      authNum,
      isPaymentCompleted,
      amount,
      paymentsNumber,
    } = answer;
    if (actionResponse) request.checkoutResponse = actionResponse;
    else if (skip3DS) main.skip3DS = true;
    else {
      Object.assign(main, { token, authNum, isPaymentCompleted, preAuthAmount: amount });
      if (paymentsNumber) main.paymentsNumber = paymentsNumber;
    }
  }

  private moveShopper(): void {
    const area = this.wizard.timesDetails?.branchArea?.area;
    const { user } = this.wizard;
    if (!area || area.id === user.settings.areaId) return;
    localStorage.setItem('areaId', String(area.id));
    localStorage.setItem('area', area.name);
    user.setUserArea(area, user.getUserLoginData()?.uid).catch(() => undefined);
  }

  private async addAnalytics(request: OrderRequest): Promise<void> {
    const late = wait(ANALYTICS_WITHIN).then(() => ({ err: 'timeout' }));
    const gaParams = await Promise.race([this.dataLayer.getGaParams().catch(() => undefined), late]);
    if (!gaParams) return;
    let metaData: string;
    try {
      metaData = JSON.stringify({ gaParams });
    } catch {
      metaData = JSON.stringify({ gaParams: { err: 'json' } });
    }
    Object.assign(request, { metaData, savePreviousMetaData: true, includeGaCookies: true });
  }

  /** Answers what is to come once the wizard is free again. */
  private async place(request: OrderRequest): Promise<(() => unknown) | undefined> {
    const { total } = this.bill;
    this.wizard.checkout.summaryData = { total };
    // The cart may have changed while the shopper was on a payment page.
    request.payments = withinBill(request.payments, this.bill);
    let order: PlacedOrder;
    try {
      // What the card page has placed is this order itself.
      const existing = request.checkoutResponse ? undefined : await this.findDuplicate(request, total);
      order = existing ?? (await this.send(request));
    } catch (failure) {
      return this.undo(request, total, failure as CheckoutFailure);
    }
    await this.finish(request, order);
    return undefined;
  }

  private async findDuplicate(request: OrderRequest, total: number): Promise<PlacedOrder | undefined> {
    const { cartId, areaId } = request;
    const { deliveryTime, deliveryDay } = this.wizard.timesDetails ?? {};
    const { orderExists, orderId: id } = await this.api.request<{ orderExists?: boolean; orderId: number }>({
      method: 'POST',
      url: `${OF_USER}/isDuplicateOrder`,
      data: { cartId, areaId, deliveryTimeId: deliveryTime?.id, deliveryTimeDate: deliveryDay?.date, total },
    });
    return orderExists ? { id, isCreditCardLoyalty: null, orderExists } : undefined;
  }

  private async send(request: OrderRequest): Promise<PlacedOrder> {
    const { address } = request;
    if (address && isMapMethod(this.config)) {
      address.isDropPinAddress = !!(address.lat && address.lng) && !address.externalPlaceId;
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
    this.dataLayer.pushDebug('analytics debug on mobilePurchaseError');
    const main = request.payments.at(-1)!;
    if (main.token) {
      const payments: OrderPayment[] = [{ ...main, amount: total }];
      const url = `${OF_USER}/_cancelTokenPayment`;
      this.api.request({ method: 'POST', url, data: { payments } }, { hideError: true }).catch(() => undefined);
    }
    if (isSlotGone(failure)) return () => this.offerOtherTimes();
    const { xErrorCode, details } = failure.response ?? {};
    if (!xErrorCode || !details) return undefined;
    const load = () => import('../payments/ebt-error-dialog').then(m => m.EbtErrorDialog);
    return () => this.design.dialog({ load, inputs: { error: { xErrorCode, details } } }).catch(() => undefined);
  }

  /** Somebody else has taken the slot. */
  private async offerOtherTimes(): Promise<void> {
    const { wizard } = this;
    Object.assign(wizard.timesDetails!, { deliveryDay: undefined, deliveryTime: undefined });
    const load = () => import('./unavailable-time-slots-alert').then(m => m.UnavailableTimeSlotsAlert);
    await this.design.dialog({ load, clickOutsideToClose: false }).catch(() => undefined);
    const externalPlaceId = wizard.addressDetails?.externalPlaceId ?? undefined;
    const refusal = await wizard.delivery.getFreshTimes({ externalPlaceId });
    const step = refusal ? STEPS.ADDRESS : STEPS.TIMES;
    wizard.data.state = step;
    await this.state.go(step, { method: wizard.method }, { reload: PROCESS }).catch(() => undefined);
  }

  private async finish(request: OrderRequest, order: PlacedOrder): Promise<void> {
    const { cart, config, dataLayer, events, wizard } = this;
    const { id, isCreditCardLoyalty, orderExists } = order;
    // The screen that comes next reads it.
    this.keep(request, id);
    const purchase = this.purchase(id);
    dataLayer.pushDebug('analytics debug on mobilePurchaseA', true);
    events.emit('checkout', order);
    wizard.user.getUserSettings(true).catch(() => undefined);
    localStorage.removeItem('zentaroTypedAreaAddressComponents');
    this.orders.barcode = null;
    cart.clear(!orderExists).catch(() => undefined);
    if (orderExists) dataLayer.pushDebug('analytics debug on frontendPurchaseC', true);
    else {
      dataLayer.pushDebug('analytics debug on mobilePurchaseB', true);
      dataLayer.push(EVENTS.PURCHASE, purchase);
      dataLayer.pushDebug('analytics debug on mobilePurchaseBF', true);
    }
    config.checkoutData = undefined;
    events.emit('checkoutFinished');
    const area = wizard.delivery.keepArea();
    const screen = 'app.cart.checkout.finish';
    // There is no way back into an order that is placed.
    const options = { reload: screen, location: 'replace' } as const;
    await this.state.go(screen, { order: id, isCreditCardLoyalty }, options).catch(() => undefined);
    await area.catch(() => undefined);
    this.moveToPickingBranch(id, request.pickingBranchId);
  }

  private purchase(id: number) {
    const { checkout, paymentDetails } = this.wizard;
    const { deliveryType, grandTotal, taxAmount, shippingCost, couponData, dataLayerCartProducts } = checkout;
    const sums = { revenue: grandTotal ?? '', tax: taxAmount ?? '', shipping: shippingCost ?? '' };
    const more = { coupon: couponData ?? '', paymentType: paymentDetails?.paymentMethod };
    const purchase = { id, affiliation: deliveryType ?? '', ...sums, ...more };
    return { data: { purchase }, products: dataLayerCartProducts };
  }

  private moveToPickingBranch(orderId: number, branchId?: number): void {
    const { branch, retailer } = this.config;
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

  /** Without what could pay again. */
  private keep(request: OrderRequest, orderId: number): void {
    const payments = request.payments.map(payment => ({ ...payment, cvv: undefined, token: undefined }));
    const method = CHECKOUT_METHODS.BY_DELIVERY_TYPE[request.deliveryMethod!];
    const isDelivery = method !== CHECKOUT_METHODS.VALUES.PICKUP;
    const latest: LatestCheckoutData = { ...request, payments, orderId, isDelivery };
    try {
      this.storage.setItem('latestCheckoutData', JSON.stringify(latest));
    } catch {
      // The device is full; the order stands.
    }
  }
}

/** The order that a cart has become before, when that is why the request failed. */
function alreadyPlaced({ statusCode, response }: CheckoutFailure): number | undefined {
  return statusCode === 409 && response?.error === 'Already checked out' ? response.orderId : undefined;
}

const isSlotGone = (failure: unknown): boolean =>
  (failure as CheckoutFailure | undefined)?.response?.code === 'deliveryTimeNotAvailable';

const wait = (ms: number) => new Promise<void>(resolve => setTimeout(resolve, ms));
