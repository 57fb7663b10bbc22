import { Injectable } from '@angular/core';
import { UPDATE_ORDER_PAYMENT_TYPE } from '../../orders/enums';
import type { Order } from '../../orders/types';
import type { EbtCalculatedAmounts, PaymentDetails } from '../../payments/types';
import type { UpdateType } from '../types';
import type { Resplit } from './ebt-payment/resplit';

/**
 * The update of a placed order that has to be paid, and how the shopper wants to pay it. Each step stores here what the
 * next one needs. Nothing is kept when the shopper leaves the steps, so they choose again the next time.
 */
@Injectable()
export class UpdateDraft {
  updateType!: UpdateType;
  /** Null once the order is updated. */
  order?: Order | null;
  /**
   * Whether the shopper chooses one of their stored cards in these steps. If not, they enter a card on the payment page
   * at the end.
   */
  isRememberCreditCardsMode = true;
  paymentDetails?: PaymentDetails;
  /** What the shopper's EBT card pays. Calculated by the summary, and undefined before it opens. */
  ebtCalculatedAmounts?: EbtCalculatedAmounts;
  resplit?: Resplit;

  /**
   * Whether the shopper has edited the order in the cart. If not, they have approved changes that the store has made.
   */
  get isEdit(): boolean {
    return this.updateType.type === UPDATE_ORDER_PAYMENT_TYPE.EDIT_ORDER_UPDATE;
  }
}
