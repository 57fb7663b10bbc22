import { Injectable, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { ChosenArea } from '../../areas/chosen-area';
import { DataLayer } from '../../analytics/data-layer';
import { AddressForm } from '../../areas/address-form/address-form';
import { Cart } from '../../cart/cart';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { Orders } from '../../orders/orders';
import { OrderDraft } from '../order-draft';
import { orderPayments } from '../../payments/order-payments';
import type { PayOptions } from '../../payments/types';
import { CheckoutDelivery } from '../process/delivery';
import { OrderSums } from '../summary/order-sums';
import { askAboutExclusion } from '../../payments/gift-card-exclusion';
import { orderRequest } from './order-request';
import { type Approval, PaymentPages, branchAddress } from '../../payments/payment-pages';
import type { OrderRequest } from './types';

/** Makes an order of what the shopper has said, and asks for what it still needs. */
@Injectable()
export class OrderPreparation {
  private readonly chosen = inject(ChosenArea);
  private readonly cart = inject(Cart);
  private readonly config = inject(Config);
  private readonly dataLayer = inject(DataLayer);
  private readonly delivery = inject(CheckoutDelivery);
  private readonly design = inject(MDesign);
  private readonly draft = inject(OrderDraft);
  private readonly form = inject(AddressForm);
  private readonly orders = inject(Orders);
  private readonly pages = inject(PaymentPages);
  private readonly state = inject(StateService);
  private readonly sums = inject(OrderSums);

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

  /** Notes what analytics knows of the shopper. Answers whether they go on. */
  async complete(request: OrderRequest): Promise<boolean> {
    await this.addAnalytics(request);
    // The shopper may have logged out, or begun anew.
    return !!this.draft.paymentDetails;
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
