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
import { ShopperRecord } from './shopper-record';
import type { OrderRequest } from './types';

/** Creates the order request from what the shopper has entered, and checks whether they can order. */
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
  private readonly record = inject(ShopperRecord);
  private readonly state = inject(StateService);
  private readonly sums = inject(OrderSums);

  createRequest(): OrderRequest {
    const { cart, chosen, config, draft, form, sums } = this;
    const payments = orderPayments(draft.paymentDetails ?? {}, sums.bill, sums.isRememberCardsMode);
    return { ...orderRequest(draft, form, config, chosen, sums.ebt), cartId: cart.serverCartId, payments };
  }

  /**
   * Returns whether the shopper can order. Their credit must be sufficient, if they buy on credit. For pick and go,
   * they must have scanned the barcode of a shopping cart in a branch, which is added to the request.
   */
  async checkCreditAndAddBarcode(request: OrderRequest): Promise<boolean> {
    if (await this.cart.checkUserCreditLimited(true, 'app.cart')) return false;
    if (!this.draft.isPickAndGo) return true;
    request.barcode = await this.requireBarcode();
    return !!request.barcode;
  }

  /**
   * Adds what is missing in the shopper's account, and the data for analytics in the request. Returns false if the
   * order has been cancelled meanwhile.
   */
  async completeAndCheckDraft(request: OrderRequest): Promise<boolean> {
    await Promise.all([this.record.completeAccount(request, this.draft.paymentDetails), this.addAnalytics(request)]);
    // The draft is empty if it was reset meanwhile, for example because the shopper has logged out.
    return !!this.draft.paymentDetails;
  }

  /**
   * Returns the payments that the shopper has to approve outside the checkout, for example in a wallet or on a card's
   * payment page.
   */
  paymentApprovals(request: OrderRequest): Approval[] {
    const { paymentDetails, timesDetails } = this.draft;
    const deliveryDate = timesDetails?.deliveryTime?.newTo;
    // Pass the request itself, not a copy, because more data is added to it before the card's payment page opens.
    return this.pages.approvals(request.payments, {
      isRememberCardsMode: this.sums.isRememberCardsMode,
      creditCard: paymentDetails?.creditCard,
      byPin: this.pinOptions,
      byCard: { deliveryDate, actionData: request, action: 'checkout' },
    });
  }

  private async requireBarcode(): Promise<string | undefined> {
    const { barcode } = this.orders;
    if (barcode) return barcode;
    await this.design.alert("Your don't have cart barcode number, redirecting to cart barcode scanner. scan again.");
    this.state.go('app.pickAngGo');
    return undefined;
  }

  /** If gift cards can't pay for some products, tells the shopper. Returns whether they want to continue. */
  async askAboutGiftCardExclusion(): Promise<boolean> {
    const answer = await askAboutExclusion(this.draft.paymentDetails ?? {}, this.config, this.design);
    if (answer === 'return-list') this.state.go('app.cart');
    return answer === true;
  }

  private get pinOptions(): PayOptions {
    const { isDelivery, addressDetails = {} } = this.draft;
    const address = isDelivery
      ? { addressText: this.delivery.streetLine, city: addressDetails.city, zipCode: addressDetails.zipCode }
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
    // If the shopper has refused analytics, the back end must not use older analytics cookies either.
    const includeGaCookies = gaParams.ga_gc !== false;
    Object.assign(request, { metaData, savePreviousMetaData: true, includeGaCookies });
  }
}
