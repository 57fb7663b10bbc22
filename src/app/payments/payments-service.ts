import { Injectable, inject } from '@angular/core';
import { ChosenArea } from '../areas/chosen-area';
import { Session } from '../account/session';
import { Cart } from '../cart/cart';
import { Api } from '../frame/api/api';
import { Config } from '../frame/config/config';
import { Retailer } from '../frame/config/retailer';
import { LocationChange, MDesign } from '../frame/dialogs/m-design';
import { PageClosed, PaymentPage, onFinish, showInWindow } from './finish-message';
import { CREDIT_CARD_WINDOW_TYPES, PAYMENT_METHODS, type PaymentMethodId, traitsOf } from './methods';
import { isOrderedOnPage } from './offered-methods';
import { type AddedMethodId, type PaymentsConfig, addingPage, payingPage } from './page-address';
import { showPaymentErrorDialog } from './payment-errors';
import type { IFrameOptions } from './payment-iframe-dialog/payment-iframe-dialog';
import type { AddCardOptions, EbtBalance, GiftCardBalance, PayOptions, PaymentFinish, VoucherAnswer } from './types';
import { WaitingWindow } from './waiting-window';

const { CREDIT_CARD, EBT, MAX_GIFT_CARD, FINITI } = PAYMENT_METHODS.IDS;

/**
 * The only way to the pages of the back end that take card data, to add a card or to pay. What they say, and their
 * addresses, are never stored, logged or recorded.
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

  /** Their page comes in a window of its own, not in a frame. */
  get areCardsInWindow(): boolean {
    const type = this.chosen.branch?.creditCardWindowType || this.config.retailer?.creditCardWindowType;
    return type === CREDIT_CARD_WINDOW_TYPES.WINDOW;
  }

  /** Answers what the card page said, nothing when the shopper closed it. Doesn't fail for that. */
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
   * Asks for a voucher's number, which may have been typed before. Answers its balance, `{ error, typed }` when that can't
   * be had, or nothing.
   */
  async addGiftCard(methodId: PaymentMethodId, typed = ''): Promise<VoucherAnswer | undefined> {
    const load = () => import('./inner-payment-dialog').then(m => m.InnerPaymentDialog);
    const getGiftCardBalance = (cardNum: string) => this.getGiftCardBalance(methodId, cardNum);
    const answer = this.design.dialog({ load, inputs: { getGiftCardBalance, typed }, focusOnOpen: false });
    return answer.catch(closed) as Promise<VoucherAnswer | undefined>;
  }

  /** Fails with "canceled" when the shopper closes the page, and with what the page says went wrong. */
  async payWithCreditCard(options: PayOptions): Promise<PaymentFinish> {
    const config = await this.getConfig(CREDIT_CARD);
    const { isExternalFlow, isInWindow } = config;
    const url = await this.payUrl(CREDIT_CARD, config, options);
    const finish = `${isExternalFlow ? 'external_' : ''}payment_${isInWindow ? 'window' : 'iframe'}.finished`;
    const page = { url, finish, from: [config.domain, url] };
    return this.check(
      await (isInWindow
        ? this.showInWindow(page)
        : this.showInFrame(page, { paymentMethodId: CREDIT_CARD, isAddCard: false })),
    );
  }

  /** Lets the shopper pay with the PIN of an EBT card. Fails as `payWithCreditCard` does. */
  async initEBTPayment(options: PayOptions): Promise<PaymentFinish> {
    const config = await this.getConfig(EBT);
    const url = payingPage(EBT, config, options);
    const page = { url, finish: traitsOf(EBT).finish!, from: [config.domain, url] };
    const { isHideCancelIconBtn } = options;
    return this.check(await this.showInFrame(page, { isHideCancelIconBtn, paymentMethodId: EBT, isAddCard: false }));
  }

  /** Opens a wallet's page in a window of its own. Answers what it said, nothing when the shopper closed it. */
  async openWallet(methodId: PaymentMethodId, options: PayOptions = {}): Promise<PaymentFinish | undefined> {
    const config = await this.getConfig(methodId);
    const url = payingPage(methodId, config, options);
    return this.showInWindow({ url, finish: traitsOf(methodId).finish!, from: [config.domain, url] });
  }

  /** The address of a payment's page, for who opens that without this service; no screen does so far. */
  async getPaymentUrl(methodId: PaymentMethodId, options: PayOptions = {}): Promise<string> {
    return this.payUrl(methodId, await this.getConfig(methodId), options);
  }

  /** By the token that an EBT card's PIN page answered; no screen needs it so far. */
  getEBTBalance(paymentToken: string): Promise<EbtBalance> {
    const url = '/retailers/:rid/users/:uid/_ebt-balance';
    return this.api.request({ method: 'POST', url, data: { paymentToken } });
  }

  /** The caller tells of a failure. */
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
      isExternalFlow: methodId === CREDIT_CARD && isOrderedOnPage(config, this.chosen),
    };
  }

  private async payUrl(methodId: PaymentMethodId, config: PaymentsConfig, options: PayOptions): Promise<string> {
    if (!config.isExternalFlow) return payingPage(methodId, config, options);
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
    const url = addingPage(methodId, config, options);
    const finish = `add_card_${isInWindow ? 'window' : 'iframe'}.finished`;
    const page = { url, finish, from: [config.domain, url] };
    const { isLoyalty, club } = options;
    const answer = await (isInWindow
      ? this.showInWindow(page)
      : this.showInFrame(page, { isLoyalty, club, paymentMethodId: methodId, isAddCard: true }));
    if (answer?.err?.error) void showPaymentErrorDialog(this.design, { error: answer.err.error });
    return answer;
  }

  private showInWindow(page: PaymentPage): Promise<PaymentFinish | undefined> {
    const content = 'The next page opens in a new window.';
    const mayGoOn = (until?: Promise<unknown>) => this.design.confirm({ content, ok: 'Continue', until });
    return showInWindow(page, mayGoOn, this.waiting.take());
  }

  /** Answers the page's finish message, nothing when the shopper closed the dialog before there was one. */
  private async showInFrame(
    page: PaymentPage,
    options: Omit<IFrameOptions, 'url'>,
  ): Promise<PaymentFinish | undefined> {
    const load = () => import('./payment-iframe-dialog/payment-iframe-dialog').then(m => m.PaymentIFrameDialogCtrl);
    let answer: PaymentFinish | undefined;
    let stop!: () => void;
    const finished = new Promise<void>(resolve => {
      stop = onFinish(page, message => {
        answer ??= message;
        resolve();
      });
    });
    const inputs = { options: { ...options, url: page.url }, finished };
    await this.design.dialog({ load, inputs, focusOnOpen: false }).catch(closed).finally(stop);
    return answer;
  }

  private check(answer: PaymentFinish | undefined): PaymentFinish {
    if (answer?.error) {
      const error = typeof answer.error === 'string' ? answer.error : answer.error.error;
      void showPaymentErrorDialog(this.design, { error });
      throw error ?? answer.error;
    }
    if (answer?.paymentToken || answer?.skip3DS || answer?.actionResponse) return answer;
    throw answer ? new Error('canceled') : new PageClosed('canceled');
  }
}

/** A dialog closed without an answer has none; whatever else ended it is a failure. */
function closed(reason: unknown): undefined {
  if (reason && !(reason instanceof LocationChange)) throw reason;
}
