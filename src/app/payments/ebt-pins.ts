import { Injectable, inject } from '@angular/core';
import { MDesign } from '../frame/dialogs/m-design';
import { OrderAttempt } from './order-attempt';
import type { PaymentType } from './methods';
import { PaymentsService } from './payments-service';
import type { OrderPayment, PayOptions } from './types';
import { Ended } from './failures';

/** Has the shopper approve what an EBT card pays: food stamps with one PIN, cash benefits with another. */
@Injectable({ providedIn: 'root' })
export class EbtPins {
  private readonly attempt = inject(OrderAttempt);
  private readonly design = inject(MDesign);
  private readonly payments = inject(PaymentsService);

  /**
   * Puts a token on each payment; `note` has the device remember it, as the next page may be left. Who stops on the way has
   * approved the ones before for nothing: nothing was sent, so they come free at once.
   */
  async approve(payments: OrderPayment[], options: PayOptions, note: () => void): Promise<void> {
    try {
      for (const payment of payments) {
        const { typeId, creditCardId } = payment;
        payment.token = await this.getEBTTransaction(typeId!, { ...options, creditCardId });
        note();
      }
    } catch (failure) {
      this.attempt.failed();
      throw failure;
    }
  }

  /** Says that the card's PIN comes next, and asks for it on its page. Answers the payment's token. */
  private async getEBTTransaction(paymentType: PaymentType, options: PayOptions): Promise<string> {
    const load = () => import('./ebt-pin-message-dialog').then(m => m.EbtPinMessageDialog);
    const dialog = { load, inputs: { paymentType }, focusOnOpen: false, clickOutsideToClose: false };
    await this.design.dialog(dialog).catch(() => {
      throw new Ended('EBT');
    });
    if (!options.creditCardId) throw new Error('no ebt card');
    const { paymentToken } = await this.payments.initEBTPayment(options);
    // Without one the credit card would pay this part as well.
    if (!paymentToken) throw new Ended('EBT');
    return paymentToken;
  }
}
