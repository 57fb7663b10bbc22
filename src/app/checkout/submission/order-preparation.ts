import { inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { DataLayer } from '../../analytics/data-layer';
import type { GaParams } from '../../analytics/pipeline/ga-params';
import { Cart } from '../../cart/cart';
import { Api } from '../../frame/api/api';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { wait } from '../../frame/wait';
import { Orders } from '../../orders/orders';
import { PAYMENT_METHODS, type PaymentType } from '../payments/methods';
import { type Bill, billOf } from '../payments/bill';
import { orderPayments } from '../payments/order-payments';
import { PaymentsService } from '../payments/payments-service';
import type { PayOptions } from '../payments/types';
import type { CheckoutProcessCtrl } from '../process/process';
import { Ended } from './failures';
import { askAboutExclusion } from './gift-card-exclusion';
import { orderAddress, orderPhone, orderRequest } from './order-request';
import { branchAddress, isPaidOnPage, payByCard, payWithPin } from './payment-pages';
import type { OrderRequest } from './types';

const { IDS } = PAYMENT_METHODS;
const ANALYTICS_WITHIN = 3000;

/** Makes an order of what the shopper has said, and asks for what it still needs. */
export class OrderPreparation {
  private readonly api = inject(Api);
  private readonly cart = inject(Cart);
  private readonly config = inject(Config);
  private readonly dataLayer = inject(DataLayer);
  private readonly design = inject(MDesign);
  private readonly orders = inject(Orders);
  private readonly payments = inject(PaymentsService);
  private readonly state = inject(StateService);

  constructor(private readonly wizard: CheckoutProcessCtrl) {}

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

  get bill(): Bill {
    return billOf(this.cart, this.config, this.wizard.ebtCalculatedAmounts);
  }

  /** The order goes with what the shopper has said of phone and address, and the next one begins with it. */
  private async updateUser(): Promise<void> {
    const { config, wizard } = this;
    const { paymentDetails, data, isDelivery } = wizard;
    await this.api.request(
      {
        method: 'PATCH',
        url: 'retailers/:rid/users/:uid',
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
    const creditCardId = paymentDetails?.ebtCard?.id;
    const address = isDelivery
      ? { addressText: this.wizard.delivery.line, city: addressDetails.city, zipCode: addressDetails.zipCode }
      : branchAddress(this.config);
    const options = { creditCardId, address, isPickup: !isDelivery, isHideCancelIconBtn: true };
    return payWithPin(paymentType, options, this.payments, this.design);
  }

  /** The card's page, where cards aren't kept or the card must be proved. */
  private async payByCard(request: OrderRequest): Promise<void> {
    const { paymentDetails, timesDetails } = this.wizard;
    const { creditCard, cvv } = paymentDetails ?? {};
    const main = request.payments.at(-1)!;
    if (!isPaidOnPage(main, this.wizard)) return;
    const deliveryDate = timesDetails?.deliveryTime?.newTo;
    const options: PayOptions = {
      creditCardId: creditCard?.id,
      cvv,
      deliveryDate,
      actionData: request,
      action: 'checkout',
    };
    request.checkoutResponse = await payByCard(main, options, this.payments);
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
    const late = wait(ANALYTICS_WITHIN).then((): GaParams => ({ err: 'timeout' }));
    const gaParams = await Promise.race([this.dataLayer.getGaParams().catch(() => undefined), late]);
    if (!gaParams) return;
    let metaData: string;
    try {
      metaData = JSON.stringify({ gaParams });
    } catch {
      metaData = JSON.stringify({ gaParams: { err: 'json' } });
    }
    // Cookies from before a refusal aren't read either.
    const includeGaCookies = gaParams.ga_gc !== false;
    Object.assign(request, { metaData, savePreviousMetaData: true, includeGaCookies });
  }
}
