import { Injectable, inject } from '@angular/core';
import { ChosenArea } from '../areas/chosen-area';
import { Session } from '../account/session';
import { Cart } from '../cart/cart';
import { Api } from '../frame/api/api';
import { Config } from '../frame/config/config';
import { Retailer } from '../frame/config/retailer';
import { LocationChange, MDesign } from '../frame/dialogs/m-design';
import { quietly } from '../frame/quietly';
import { PageClosed, PaymentPage, listenForFinish, showInWindow } from './finish-message';
import { CREDIT_CARD_WINDOW_TYPES, PAYMENT_METHODS, type PaymentMethodId, traitsOf } from './methods';
import { isOrderPlacedOnPage } from './offered-methods';
import { type AddedMethodId, type PaymentsConfig, addCardUrl, paymentUrl } from './page-address';
import { showPaymentErrorDialog } from './payment-errors';
import type { IFrameOptions } from './payment-iframe-dialog/payment-iframe-dialog';
import type { AddCardOptions, EbtBalance, GiftCardBalance, PayOptions, PaymentFinish, VoucherAnswer } from './types';
import { WaitingWindow } from './waiting-window';

const { CREDIT_CARD, EBT, MAX_GIFT_CARD, FINITI } = PAYMENT_METHODS.IDS;

export const NO_WINDOW =
  'The next page needs a new window. Please allow pop-up windows, or open our shop in another browser.';

/**
 * Opens the pages on which shoppers add a card or pay. Never log the URLs and the results of these pages, because they
 * may contain tokens and card data.
 */
@Injectable({ providedIn: 'root' })
export class PaymentsService {
  private readonly api = inject(Api);
  private readonly cart = inject(Cart);
  private readonly chosen = inject(ChosenArea);
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly retailer = inject(Retailer);
  private readonly session = inject(Session);
  private readonly waiting = inject(WaitingWindow);

  /** Whether the pages for credit cards open in a window instead of a frame. */
  get areCardsInWindow(): boolean {
    const type = this.chosen.branch?.creditCardWindowType || this.config.retailer?.creditCardWindowType;
    return type === CREDIT_CARD_WINDOW_TYPES.WINDOW;
  }

  /** Opens the page for a new credit card. Returns its result, or undefined if the shopper has closed the page. */
  addCreditCard(options?: AddCardOptions): Promise<PaymentFinish | undefined> {
    return this.addCard(CREDIT_CARD, options);
  }

  addEBTCard(): Promise<PaymentFinish | undefined> {
    return this.addCard(EBT);
  }

  addMaxGiftCard(options?: AddCardOptions): Promise<PaymentFinish | undefined> {
    return this.addCard(MAX_GIFT_CARD, options);
  }

  addFinitiCard(options?: AddCardOptions): Promise<PaymentFinish | undefined> {
    return this.addCard(FINITI, options);
  }

  /**
   * Asks the shopper for the number of a voucher. `typed` is the number from an earlier try. Returns the voucher's
   * balance, `{ error, typed }` if the balance can't be loaded, or undefined if the shopper cancels.
   */
  async addGiftCard(methodId: PaymentMethodId, typed = ''): Promise<VoucherAnswer | undefined> {
    const load = () => import('./inner-payment-dialog').then(m => m.InnerPaymentDialog);
    const getGiftCardBalance = (cardNum: string) => this.getGiftCardBalance(methodId, cardNum);
    const answer = this.design.dialog({ load, inputs: { getGiftCardBalance, typed }, focusOnOpen: false });
    return answer.catch(ignoreClosedDialog) as Promise<VoucherAnswer | undefined>;
  }

  /** Opens the page on which the shopper pays by credit card. Rejects if they close it, or if the payment fails. */
  async payWithCreditCard(options: PayOptions): Promise<PaymentFinish> {
    const config = await this.getConfig(CREDIT_CARD);
    const { isExternalFlow, isInWindow } = config;
    const url = await this.loadPaymentUrl(CREDIT_CARD, config, options);
    const finish = `${isExternalFlow ? 'external_' : ''}payment_${isInWindow ? 'window' : 'iframe'}.finished`;
    const page = { url, finish, from: [config.domain, url] };
    return this.requireSuccessOrAlert(
      await (isInWindow
        ? this.showInWindow(page)
        : this.showInFrame(page, { paymentMethodId: CREDIT_CARD, isAddCard: false })),
    );
  }

  /**
   * Opens the page on which the shopper pays with the PIN of an EBT card. Rejects if they close it, or if the payment
   * fails.
   */
  async initEBTPayment(options: PayOptions): Promise<PaymentFinish> {
    const config = await this.getConfig(EBT);
    const url = paymentUrl(EBT, config, options);
    const page = { url, finish: traitsOf(EBT).finish!, from: [config.domain, url] };
    const { isHideCancelIconBtn } = options;
    return this.requireSuccessOrAlert(
      await this.showInFrame(page, { isHideCancelIconBtn, paymentMethodId: EBT, isAddCard: false }),
    );
  }

  /** Opens the page of a wallet or of PayPal. Returns its result, or undefined if the shopper has closed the page. */
  async openWallet(methodId: PaymentMethodId, options: PayOptions = {}): Promise<PaymentFinish | undefined> {
    const config = await this.getConfig(methodId);
    const url = paymentUrl(methodId, config, options);
    return this.showInWindow({ url, finish: traitsOf(methodId).finish!, from: [config.domain, url] });
  }

  /** Returns the URL of a payment page, for callers that open the page themselves. No screen uses this yet. */
  async getPaymentUrl(methodId: PaymentMethodId, options: PayOptions = {}): Promise<string> {
    return this.loadPaymentUrl(methodId, await this.getConfig(methodId), options);
  }

  /** Requests the balance of an EBT card. The token comes from the page for the card's PIN. No screen uses this yet. */
  getEBTBalance(paymentToken: string): Promise<EbtBalance> {
    const url = '/retailers/:rid/users/:uid/_ebt-balance';
    return this.api.request({ method: 'POST', url, data: { paymentToken } });
  }

  /**
   * Requests the balance of a gift card or voucher. If that fails, no alert appears, so the caller has to tell the
   * shopper.
   */
  getGiftCardBalance(methodId: PaymentMethodId, cardNum: string): Promise<GiftCardBalance> {
    const url = '/retailers/:rid/users/:uid/_giftCard-balance';
    return this.api.request({ url, params: { cardNum, methodId } }, { hideError: true });
  }

  private async getConfig(methodId: PaymentMethodId): Promise<PaymentsConfig> {
    const { config } = this;
    const [domain] = await Promise.all([this.retailer.getRetailerMainDomain(), config.waitForInit()]);
    const login = this.session.getUserLoginData();
    return {
      retailerId: config.retailerId,
      branchId: this.chosen.branch?.id,
      userId: login?.uid,
      token: login?.token,
      cartId: this.cart.serverCartId,
      languageId: config.language.id,
      domain,
      isInWindow: methodId === CREDIT_CARD && this.areCardsInWindow,
      isExternalFlow: methodId === CREDIT_CARD && isOrderPlacedOnPage(config, this.chosen),
    };
  }

  private async loadPaymentUrl(
    methodId: PaymentMethodId,
    config: PaymentsConfig,
    options: PayOptions,
  ): Promise<string> {
    if (!config.isExternalFlow) return paymentUrl(methodId, config, options);
    const { cartId, orderId, creditCardId, cvv, isPickup, deliveryDate, action, actionData } = options;
    const { languageId, branchId } = config;
    const { url } = await this.api.request<{ url: string }>({
      method: 'POST',
      url: '/retailers/:rid/users/:uid/_init-external-payment',
      takesLong: true,
      data: {
        ...{ cartId, orderId, creditCardId, cvv, isPickup, deliveryDate, action, languageId, branchId },
        ...actionData,
      },
    });
    return url;
  }

  private async addCard(methodId: AddedMethodId, options: AddCardOptions = {}): Promise<PaymentFinish | undefined> {
    const config = await this.getConfig(methodId);
    const { isInWindow } = config;
    const url = addCardUrl(methodId, config, options);
    const finish = `add_card_${isInWindow ? 'window' : 'iframe'}.finished`;
    const page = { url, finish, from: [config.domain, url] };
    const { isLoyalty, club } = options;
    // If the login has expired, the page shows only an error. This request tells the app, which then tells the shopper.
    const account = { url: 'retailers/:rid/users/:uid', params: { refreshObligo: false } };
    quietly(this.api.request({ ...account, headers: { 'api-version': '2.0' } }, { fireAndForgot: true }));
    const answer = await (isInWindow
      ? this.showInWindow(page)
      : this.showInFrame(page, { isLoyalty, club, paymentMethodId: methodId, isAddCard: true }));
    if (answer?.err?.error) void showPaymentErrorDialog(this.design, { error: answer.err.error });
    return answer;
  }

  private showInWindow(page: PaymentPage): Promise<PaymentFinish | undefined> {
    const content = 'The next page opens in a new window.';
    // A tap outside the dialog, or on a link, mustn't cancel the payment.
    const question = { content, ok: 'Continue', clickOutsideToClose: false };
    const dialogs = {
      mayGoOn: (until?: Promise<unknown>) => this.design.confirm({ ...question, until }),
      alertBlocked: () => this.design.alert(NO_WINDOW),
    };
    return showInWindow(page, dialogs, this.waiting.takeWindow());
  }

  /** Shows the page in a dialog. Returns its finish message, or undefined if the shopper closes the dialog first. */
  private async showInFrame(
    page: PaymentPage,
    options: Omit<IFrameOptions, 'url'>,
  ): Promise<PaymentFinish | undefined> {
    const load = () => import('./payment-iframe-dialog/payment-iframe-dialog').then(m => m.PaymentIFrameDialogCtrl);
    let answer: PaymentFinish | undefined;
    let stop!: () => void;
    const finished = new Promise<void>(resolve => {
      stop = listenForFinish(page, message => {
        answer ??= message;
        resolve();
      });
    });
    const inputs = { options: { ...options, url: page.url }, finished };
    await this.design.dialog({ load, inputs, focusOnOpen: false }).catch(ignoreClosedDialog).finally(stop);
    return answer;
  }

  private requireSuccessOrAlert(answer: PaymentFinish | undefined): PaymentFinish {
    if (answer?.error) {
      const error = typeof answer.error === 'string' ? answer.error : answer.error.error;
      void showPaymentErrorDialog(this.design, { error });
      throw error ?? answer.error;
    }
    if (answer?.paymentToken || answer?.skip3DS || answer?.actionResponse) return answer;
    throw answer ? new Error('canceled') : new PageClosed('canceled');
  }
}

/** Ignores that the shopper or a change of the screen has closed a dialog without a result. Rethrows other errors. */
function ignoreClosedDialog(reason: unknown): undefined {
  if (reason && !(reason instanceof LocationChange)) throw reason;
}
