import { Injectable, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { ChosenArea } from '../../areas/chosen-area';
import { Session } from '../../account/session';
import { User } from '../../account/user';
import { DataLayer } from '../../analytics/data-layer';
import type { GaParams } from '../../analytics/pipeline/ga-params';
import { AddressForm } from '../../areas/address-form/address-form';
import { ShopperArea } from '../../areas/shopper-area';
import { forgetTypedTexts } from '../../areas/typed-place';
import { Cart } from '../../cart/cart';
import { Api } from '../../frame/api/api';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { wait } from '../../frame/wait';
import { OrderAttempt } from '../../payments/order-attempt';
import { Orders } from '../../orders/orders';
import { OrderDraft } from '../order-draft';
import { PAYMENT_METHODS } from '../../payments/methods';
import { isCardProvedOnPayment, isOrderedOnPage } from '../../payments/offered-methods';
import { orderPayments } from '../../payments/order-payments';
import { PaymentsService } from '../../payments/payments-service';
import type { PayOptions } from '../../payments/types';
import { CheckoutDelivery } from '../process/delivery';
import { OrderSums } from '../summary/order-sums';
import { EbtPins } from '../../payments/ebt-pins';
import { Ended } from '../../payments/failures';
import { askAboutExclusion } from '../../payments/gift-card-exclusion';
import { orderAddress, orderPhone, orderRequest } from './order-request';
import { branchAddress, isPaidOnPage, payByCard } from '../../payments/payment-pages';
import type { OrderRequest } from './types';

const { IDS } = PAYMENT_METHODS;
const ANALYTICS_WITHIN = 3000;

/** Makes an order of what the shopper has said, and asks for what it still needs. */
@Injectable()
export class OrderPreparation {
  private readonly chosen = inject(ChosenArea);
  private readonly api = inject(Api);
  private readonly attempt = inject(OrderAttempt);
  private readonly cart = inject(Cart);
  private readonly config = inject(Config);
  private readonly dataLayer = inject(DataLayer);
  private readonly delivery = inject(CheckoutDelivery);
  private readonly design = inject(MDesign);
  private readonly draft = inject(OrderDraft);
  private readonly form = inject(AddressForm);
  private readonly orders = inject(Orders);
  private readonly payments = inject(PaymentsService);
  private readonly pins = inject(EbtPins);
  private readonly session = inject(Session);
  private readonly shopperArea = inject(ShopperArea);
  private readonly state = inject(StateService);
  private readonly sums = inject(OrderSums);
  private readonly user = inject(User);

  /** The order as things stand. */
  request(): OrderRequest {
    const { cart, chosen, config, draft, form, sums } = this;
    const payments = orderPayments(draft.paymentDetails ?? {}, sums.bill, sums.isRememberCardsMode);
    return { ...orderRequest(draft, form, config, chosen, sums.ebt), cartId: cart.serverCartId, payments };
  }

  /** All that comes before the payment. Fails when the shopper stops here. */
  async begin(request: OrderRequest): Promise<void> {
    const { cart, draft } = this;
    if (await cart.checkUserCreditLimited(true, 'app.cart')) throw new Ended('userCreditLimited');
    await this.updateUser();
    forgetTypedTexts();
    if (draft.isPickAndGo) request.barcode = await this.barcode();
    await this.askAboutGiftCards();
  }

  /**
   * Asks for all that the order still needs: PINs, the card page. Answers whether the shopper was on such a page, and fails
   * when they stopped there.
   */
  async pay(request: OrderRequest): Promise<boolean> {
    // The shopper has logged out, or begun anew.
    if (!this.draft.paymentDetails) throw new Ended('given up');
    const { total } = this.sums.bill;
    const byPin = request.payments.filter(({ methodId }) => methodId === IDS.EBT);
    await this.pins.approve(byPin, this.pinOptions, () => this.attempt.note(request, total));
    const isByCard = await this.payOnPage(request);
    this.moveShopper();
    await this.addAnalytics(request);
    return isByCard || byPin.length > 0;
  }

  /** The order goes with what the shopper has said of phone and address, and the next one begins with it. */
  private async updateUser(): Promise<void> {
    const { config, draft, form } = this;
    const { paymentDetails, isDelivery, receiptOption } = draft;
    await this.api.request(
      {
        method: 'PATCH',
        url: 'retailers/:rid/users/:uid',
        data: {
          phones: { 3: orderPhone(draft, config) },
          storeCreditAccountNumber: paymentDetails?.storeCredit,
          paypalAccount: paymentDetails?.paypalAccount,
          receiptOption,
          address: isDelivery ? orderAddress(draft, form, config) : undefined,
        },
      },
      { hideError: false },
    );
  }

  private async barcode(): Promise<string> {
    const { barcode } = this.orders;
    if (barcode) return barcode;
    await this.design.alert("Your don't have cart barcode number, redirecting to cart barcode scanner. scan again.");
    this.state.go('app.pickAndGo');
    throw new Ended('no barcode');
  }

  private async askAboutGiftCards(): Promise<void> {
    const answer = await askAboutExclusion(this.draft.paymentDetails ?? {}, this.config, this.design);
    if (answer === true) return;
    if (answer === 'return-list') this.state.go('app.cart');
    throw new Ended('gift cards');
  }

  private get pinOptions(): PayOptions {
    const { isDelivery, addressDetails = {} } = this.draft;
    const address = isDelivery
      ? { addressText: this.delivery.line, city: addressDetails.city, zipCode: addressDetails.zipCode }
      : branchAddress(this.chosen);
    return { address, isPickup: !isDelivery, isHideCancelIconBtn: true };
  }

  /** The card's page, where cards aren't kept or the card must be proved. */
  private async payOnPage(request: OrderRequest): Promise<boolean> {
    const { draft } = this;
    const { paymentDetails, timesDetails } = draft;
    const { creditCard, cvv } = paymentDetails ?? {};
    const main = request.payments.at(-1)!;
    const { isRememberCardsMode } = this.sums;
    const isCreditCard3DSActive = isRememberCardsMode && isCardProvedOnPayment(this.chosen);
    const choice = { isRememberCreditCardsMode: isRememberCardsMode, isCreditCard3DSActive, paymentDetails };
    if (!isPaidOnPage(main, choice)) return false;
    const deliveryDate = timesDetails?.deliveryTime?.newTo;
    const options: PayOptions = {
      creditCardId: creditCard?.id,
      cvv,
      deliveryDate,
      actionData: request,
      action: 'checkout',
    };
    const { total } = this.sums.bill;
    request.checkoutResponse = await payByCard(main, options, this.payments, {
      mayBeSent: () => this.attempt.note(request, total, isOrderedOnPage(this.config, this.chosen)),
      release: () => this.attempt.failed(),
    });
    // An order that the page has placed stands on all that was approved, also after a reload.
    this.attempt.note(request, total, !!request.checkoutResponse);
    return true;
  }

  private moveShopper(): void {
    const area = this.draft.timesDetails?.branchArea?.area;
    if (!area || area.id === this.user.settings.areaId) return;
    localStorage.setItem('areaId', String(area.id));
    localStorage.setItem('area', area.name);
    this.shopperArea.setUserArea(area, this.session.getUserLoginData()?.uid).catch(() => undefined);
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
