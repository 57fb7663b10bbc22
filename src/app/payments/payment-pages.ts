import { Injectable, inject } from '@angular/core';
import { ChosenArea } from '../areas/chosen-area';
import { MDesign } from '../frame/dialogs/m-design';
import { translate } from '../frame/filters/translate';
import { PageClosed } from './finish-message';
import { PAYMENT_METHODS, PAYMENT_TYPES, opensOwnPage } from './methods';
import { mayNeedCardConfirmation } from './offered-methods';
import { PaymentsService } from './payments-service';
import type { OrderPayment, PaymentDetails, PaymentFinish, PayOptions } from './types';
import { WaitingWindow } from './waiting-window';

const { CREDIT_CARD, EBT } = PAYMENT_METHODS.IDS;
const { EBT_SNAP } = PAYMENT_TYPES;

/** A payment that the shopper has to approve on a separate page: with a PIN, in a wallet, or with a credit card. */
export interface Approval {
  payment: OrderPayment;
  options?: PayOptions;
  /** Returns further fields for the payment, taken from the result of the card's page. */
  take?: (answer: PaymentFinish) => object;
}

interface PageOptions extends Pick<PaymentDetails, 'creditCard'> {
  isRememberCardsMode: boolean;
  byPin: PayOptions;
  byCard: PayOptions;
}

/** Opens the pages on which the shopper approves payments. */
@Injectable({ providedIn: 'root' })
export class PaymentPages {
  private readonly chosen = inject(ChosenArea);
  private readonly design = inject(MDesign);
  private readonly payments = inject(PaymentsService);
  private readonly waiting = inject(WaitingWindow);

  /**
   * Runs `work`, which opens the payment pages later. If the first page needs a window, opens the window at once,
   * because browsers block windows that don't open right after a tap.
   */
  runWithWindow<T>([first]: Approval[], work: () => Promise<T>): Promise<T> {
    const { methodId } = first?.payment ?? {};
    const isInWindow = methodId === CREDIT_CARD ? this.payments.areCardsInWindow : opensOwnPage(methodId);
    return isInWindow ? this.waiting.openDuring(work) : work();
  }

  /**
   * Returns the payments that the shopper has to approve on a page: those by EBT card, by a wallet with its own page,
   * and by a credit card that isn't stored or may need a confirmation (3-D Secure).
   */
  approvals(payments: OrderPayment[], { isRememberCardsMode, creditCard, byPin, byCard }: PageOptions): Approval[] {
    const isCardOnPage = !isRememberCardsMode || (!!creditCard?.is3DS && mayNeedCardConfirmation(this.chosen));
    return payments.flatMap(payment => {
      const { methodId } = payment;
      if (methodId === EBT) return { payment, options: byPin };
      const isOnPage = opensOwnPage(methodId) || (methodId === CREDIT_CARD && isCardOnPage);
      return isOnPage ? { payment, options: byCard } : [];
    });
  }

  /**
   * Opens the page of a payment, and adds the result, such as a token, to the payment. Returns the order if the back
   * end has already placed or changed it. Rejects if the shopper cancels or the payment fails.
   */
  async approveOnPage({ payment, options = {}, take }: Approval): Promise<PaymentFinish['actionResponse']> {
    const { methodId } = payment;
    if (methodId === EBT) await this.approveByPin(payment, options);
    else if (opensOwnPage(methodId)) await this.approveByWallet(payment, options);
    else {
      const { creditCardId, cvv } = payment;
      const answer = await this.payments.payWithCreditCard({ creditCardId, cvv, ...options });
      if (answer.actionResponse) return answer.actionResponse;
      Object.assign(payment, cardPaymentFields(answer), take?.(answer));
    }
    return undefined;
  }

  /**
   * Opens the page for the PIN of an EBT card. Food stamps and cash benefits are two payments, each with its own page.
   */
  private async approveByPin(payment: OrderPayment, options: PayOptions): Promise<void> {
    const { creditCardId, typeId } = payment;
    const card = translate(typeId === EBT_SNAP ? 'EBT SNAP' : 'EBT cash');
    const isSure = await this.design.confirm({
      title: `${translate('Authorize your')} ${card}`,
      content: 'Enter your PIN on the next screen',
      ok: 'Proceed to PIN code',
      clickOutsideToClose: false,
    });
    if (!isSure) throw undefined;
    if (!creditCardId) throw new Error('no ebt card');
    const { paymentToken } = await this.payments.initEBTPayment({ ...options, creditCardId });
    // Without a token, the EBT card can't pay, so the order must not be sent.
    if (!paymentToken) throw new PageClosed('EBT');
    payment.token = paymentToken;
  }

  private async approveByWallet(payment: OrderPayment, { orderId, cartId }: PayOptions): Promise<void> {
    const answer = await this.payments.openWallet(payment.methodId, { orderId, cartId });
    const { error, paymentToken, authNum } = answer ?? {};
    const reason = typeof error === 'object' ? error.error : error;
    if (reason) await this.design.alert(reason);
    if (reason || !paymentToken) throw new PageClosed('wallet');
    Object.assign(payment, { token: paymentToken, authNum });
  }
}

const cardPaymentFields = ({ skip3DS, paymentToken: token, ...answer }: PaymentFinish): Partial<OrderPayment> => {
  const { authNum, isPaymentCompleted, amount: preAuthAmount, paymentsNumber } = answer;
  if (skip3DS) return { skip3DS };
  return { token, authNum, isPaymentCompleted, preAuthAmount, ...(paymentsNumber && { paymentsNumber }) };
};

/** Returns the address of the branch. For pickup orders, the page for the PIN of an EBT card gets this address. */
export const branchAddress = ({ branch }: ChosenArea): PayOptions['address'] => ({
  addressText: branch?.location,
  city: branch?.city,
  zipCode: branch?.zipCode,
});
