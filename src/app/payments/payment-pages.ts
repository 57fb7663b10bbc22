import { Injectable, inject } from '@angular/core';
import { ChosenArea } from '../areas/chosen-area';
import { MDesign } from '../frame/dialogs/m-design';
import { translate } from '../frame/filters/translate';
import { PageClosed } from './finish-message';
import { PAYMENT_METHODS, PAYMENT_TYPES, leadsToPage } from './methods';
import { isCardProvedOnPayment } from './offered-methods';
import { PaymentsService } from './payments-service';
import type { OrderPayment, PaymentDetails, PaymentFinish, PayOptions } from './types';
import { WaitingWindow } from './waiting-window';

const { CREDIT_CARD, EBT } = PAYMENT_METHODS.IDS;
const { EBT_SNAP } = PAYMENT_TYPES;

/** A payment that the shopper approves on a page of its own: by a PIN, in a wallet, or with a card. */
export interface Approval {
  payment: OrderPayment;
  options?: PayOptions;
  /** What more the payment takes from the answer of a card's page. */
  take?: (answer: PaymentFinish) => object;
}

interface PageOptions extends Pick<PaymentDetails, 'creditCard'> {
  isRememberCardsMode: boolean;
  byPin: PayOptions;
  byCard: PayOptions;
}

/** Has the shopper approve payments, each on its page. */
@Injectable({ providedIn: 'root' })
export class PaymentPages {
  private readonly chosen = inject(ChosenArea);
  private readonly design = inject(MDesign);
  private readonly payments = inject(PaymentsService);
  private readonly waiting = inject(WaitingWindow);

  /** Does what leads to the pages. The window of the first, if it has one, opens with the tap that calls for it. */
  lead<T>([first]: Approval[], work: () => Promise<T>): Promise<T> {
    const { methodId } = first?.payment ?? {};
    const isInWindow = methodId === CREDIT_CARD ? this.payments.areCardsInWindow : leadsToPage(methodId);
    return isInWindow ? this.waiting.during(work) : work();
  }

  /** Those of the payments that take a page: for a PIN, for a wallet, or for a card that isn't kept or has to be proved. */
  approvals(payments: OrderPayment[], { isRememberCardsMode, creditCard, byPin, byCard }: PageOptions): Approval[] {
    const isCardOnPage = !isRememberCardsMode || (!!creditCard?.is3DS && isCardProvedOnPayment(this.chosen));
    return payments.flatMap(payment => {
      const { methodId } = payment;
      if (methodId === EBT) return { payment, options: byPin };
      const isOnPage = leadsToPage(methodId) || (methodId === CREDIT_CARD && isCardOnPage);
      return isOnPage ? { payment, options: byCard } : [];
    });
  }

  /**
   * Notes on the payment what its page said. Answers the order when the back end has placed or changed it there already.
   * Fails when the shopper stops.
   */
  async open({ payment, options = {}, take }: Approval): Promise<PaymentFinish['actionResponse']> {
    const { methodId } = payment;
    if (methodId === EBT) await this.askPin(payment, options);
    else if (leadsToPage(methodId)) await this.openWallet(payment, options);
    else {
      const { creditCardId, cvv } = payment;
      const answer = await this.payments.payWithCreditCard({ creditCardId, cvv, ...options });
      if (answer.actionResponse) return answer.actionResponse;
      Object.assign(payment, paidByCard(answer), take?.(answer));
    }
    return undefined;
  }

  /** Food stamps take one PIN, cash benefits another. */
  private async askPin(payment: OrderPayment, options: PayOptions): Promise<void> {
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
    // Without one the credit card would pay this part as well.
    if (!paymentToken) throw new PageClosed('EBT');
    payment.token = paymentToken;
  }

  private async openWallet(payment: OrderPayment, { orderId, cartId }: PayOptions): Promise<void> {
    const answer = await this.payments.openWallet(payment.methodId, { orderId, cartId });
    const { error, paymentToken, authNum } = answer ?? {};
    const reason = typeof error === 'object' ? error.error : error;
    if (reason) await this.design.alert(reason);
    if (reason || !paymentToken) throw new PageClosed('wallet');
    Object.assign(payment, { token: paymentToken, authNum });
  }
}

const paidByCard = ({ skip3DS, paymentToken: token, ...answer }: PaymentFinish): Partial<OrderPayment> => {
  const { authNum, isPaymentCompleted, amount: preAuthAmount, paymentsNumber } = answer;
  if (skip3DS) return { skip3DS };
  return { token, authNum, isPaymentCompleted, preAuthAmount, ...(paymentsNumber && { paymentsNumber }) };
};

/** Where an order is paid that is fetched. */
export const branchAddress = ({ branch }: ChosenArea): PayOptions['address'] => ({
  addressText: branch?.location,
  city: branch?.city,
  zipCode: branch?.zipCode,
});
