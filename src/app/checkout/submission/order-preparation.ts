import { Injectable, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { ChosenArea } from '../../areas/chosen-area';
import { Session } from '../../account/session';
import { User } from '../../account/user';
import { DataLayer } from '../../analytics/data-layer';
import { AddressForm } from '../../areas/address-form/address-form';
import { ShopperArea } from '../../areas/shopper-area';
import { forgetTypedTexts } from '../../areas/typed-place';
import { Cart } from '../../cart/cart';
import { Api } from '../../frame/api/api';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { onDevice } from '../../frame/kept';
import { quietly } from '../../frame/quietly';
import { Orders } from '../../orders/orders';
import { keepDetails, keptDetails } from '../address/given-details';
import { OrderDraft } from '../order-draft';
import { orderPayments } from '../../payments/order-payments';
import type { PayOptions } from '../../payments/types';
import { CheckoutDelivery } from '../process/delivery';
import { OrderSums } from '../summary/order-sums';
import { askAboutExclusion } from '../../payments/gift-card-exclusion';
import { orderAddress, orderPhone, orderRequest } from './order-request';
import { type Approval, PaymentPages, branchAddress } from '../../payments/payment-pages';
import type { OrderRequest } from './types';

/** Makes an order of what the shopper has said, and asks for what it still needs. */
@Injectable()
export class OrderPreparation {
  private readonly chosen = inject(ChosenArea);
  private readonly api = inject(Api);
  private readonly cart = inject(Cart);
  private readonly config = inject(Config);
  private readonly dataLayer = inject(DataLayer);
  private readonly delivery = inject(CheckoutDelivery);
  private readonly design = inject(MDesign);
  private readonly draft = inject(OrderDraft);
  private readonly form = inject(AddressForm);
  private readonly orders = inject(Orders);
  private readonly pages = inject(PaymentPages);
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

  /** Whether nothing keeps the shopper from ordering. */
  async mayOrder(request: OrderRequest): Promise<boolean> {
    if (await this.cart.checkUserCreditLimited(true, 'app.cart')) return false;
    if (!this.draft.isPickAndGo) return true;
    request.barcode = await this.barcode();
    return !!request.barcode;
  }

  /** Notes who orders, and what analytics knows of them. Answers whether the shopper goes on. */
  async complete(request: OrderRequest): Promise<boolean> {
    await Promise.all([this.updateUser().then(() => this.moveShopper()), this.addAnalytics(request)]);
    this.forgetAddress();
    // The shopper may have logged out, or begun anew.
    return !!this.draft.paymentDetails;
  }

  /** The shopper's record has it by now. The rest is given until there is an order, which may fail and be sent again. */
  private forgetAddress(): void {
    const uid = this.session.getUserLoginData()?.uid;
    const { times, preferences } = keptDetails(uid);
    forgetTypedTexts();
    keepDetails({ times, preferences }, uid);
  }

  /** The pages on which it is paid. */
  approvals(request: OrderRequest): Approval[] {
    const { paymentDetails, timesDetails } = this.draft;
    const deliveryDate = timesDetails?.deliveryTime?.newTo;
    // The card's page gets the request itself: a copy would lack what is added to it until then.
    return this.pages.approvals(request.payments, {
      isRememberCardsMode: this.sums.isRememberCardsMode,
      creditCard: paymentDetails?.creditCard,
      byPin: this.pinOptions,
      byCard: { deliveryDate, actionData: request, action: 'checkout' },
    });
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
      { hideError: true },
    );
  }

  /** Goes with the order to where it is brought, as does the fee in the cart. */
  private async moveShopper(): Promise<void> {
    const area = this.draft.timesDetails?.branchArea?.area;
    const { uid } = this.session.getUserLoginData() ?? {};
    // The login may have ended meanwhile.
    if (!uid || !area || area.id === this.user.settings.areaId) return;
    onDevice.setItem('areaId', String(area.id));
    onDevice.setItem('area', area.name);
    await quietly(this.shopperArea.setUserArea(area, uid));
  }

  private async barcode(): Promise<string | undefined> {
    const { barcode } = this.orders;
    if (barcode) return barcode;
    await this.design.alert("Your don't have cart barcode number, redirecting to cart barcode scanner. scan again.");
    this.state.go('app.pickAngGo');
    return undefined;
  }

  /** Whether the shopper knows what gift cards don't pay, and goes on. */
  async askAboutGiftCards(): Promise<boolean> {
    const answer = await askAboutExclusion(this.draft.paymentDetails ?? {}, this.config, this.design);
    if (answer === 'return-list') this.state.go('app.cart');
    return answer === true;
  }

  private get pinOptions(): PayOptions {
    const { isDelivery, addressDetails = {} } = this.draft;
    const address = isDelivery
      ? { addressText: this.delivery.line, city: addressDetails.city, zipCode: addressDetails.zipCode }
      : branchAddress(this.chosen);
    return { address, isPickup: !isDelivery, isHideCancelIconBtn: true };
  }

  private async addAnalytics(request: OrderRequest): Promise<void> {
    const gaParams = await this.dataLayer.getGaParams();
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
