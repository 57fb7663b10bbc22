import type { ChosenArea } from '../areas/chosen-area';
import type { MDesign } from '../frame/dialogs/m-design';
import { alreadyPlaced } from './already-placed';
import { PageClosed } from './finish-message';
import { PAYMENT_METHODS } from './methods';
import type { PaymentsService } from './payments-service';
import type { OrderPayment, PayOptions, PaymentDetails, PaymentFinish } from './types';
import { Ended } from './failures';

/** Has the shopper pay in the wallet's own window. */
export async function payWithMasterPass(
  details: PaymentDetails,
  payments: PaymentsService,
  design: MDesign,
): Promise<void> {
  const answer = await payments.openWallet(PAYMENT_METHODS.IDS.I_CREDIT_MASTER_PASS);
  const { error, paymentToken, authNum } = answer ?? {};
  const reason = typeof error === 'object' ? error.error : error;
  if (reason) await design.alert(reason);
  if (reason || !paymentToken) throw new Ended('MasterPass');
  Object.assign(details, { paymentToken, authNum });
}

/** Where an order is paid that is fetched. */
export const branchAddress = ({ branch }: ChosenArea): PayOptions['address'] => ({
  addressText: branch?.location,
  city: branch?.city,
  zipCode: branch?.zipCode,
});

/** How a screen takes cards, and which was chosen there. */
interface CardChoice {
  isRememberCreditCardsMode: boolean;
  isCreditCard3DSActive: boolean;
  paymentDetails?: PaymentDetails;
}

/** The card's page comes before the order: cards aren't kept, or this one has to be proved. */
export const isPaidOnPage = ({ methodId }: OrderPayment, choice: CardChoice): boolean =>
  methodId === PAYMENT_METHODS.IDS.CREDIT_CARD &&
  (!choice.isRememberCreditCardsMode || !!(choice.isCreditCard3DSActive && choice.paymentDetails?.creditCard?.is3DS));

/**
 * Charges a card on its page, and notes on its payment what that said. Answers the order when the back end has placed or
 * updated it there already. `mayBeSent` is called whenever the card may be on its way from now on: as the page opens, and
 * when it is closed without a word, which the shopper may do while the bank still thinks. `release` is called when the
 * order was there before the page could open: it stands on other payments than those approved for this try.
 */
export async function payByCard(
  payment: OrderPayment,
  options: PayOptions,
  payments: PaymentsService,
  { mayBeSent, release }: { mayBeSent: () => void; release: () => void },
): Promise<PaymentFinish['actionResponse']> {
  mayBeSent();
  const answer: PaymentFinish = await payments.payWithCreditCard(options).catch(failure => {
    const id = alreadyPlaced(failure);
    if (id) {
      release();
      return { actionResponse: { id } };
    }
    if (failure instanceof PageClosed) mayBeSent();
    throw failure;
  });
  const { actionResponse, skip3DS, paymentToken: token, authNum, isPaymentCompleted, amount, paymentsNumber } = answer;
  if (actionResponse) return actionResponse;
  if (skip3DS) payment.skip3DS = true;
  else {
    Object.assign(payment, { token, authNum, isPaymentCompleted, preAuthAmount: amount });
    if (paymentsNumber) payment.paymentsNumber = paymentsNumber;
  }
  return undefined;
}
