import { Injectable } from '@angular/core';
import { UPDATE_ORDER_PAYMENT_TYPE } from '../../orders/enums';
import type { Order } from '../../orders/types';
import type { EbtCalculatedAmounts, PaymentDetails } from '../../payments/types';
import type { UpdateType } from '../types';
import type { Resplit } from './ebt-payment/resplit';

/**
 * The change of a placed order that is to be paid, and what the shopper has said so far of how: each step leaves here what
 * the next one needs. It goes with the steps, as the shopper chooses anew every time.
 */
@Injectable()
export class UpdateDraft {
  updateType!: UpdateType;
  /** None once it is updated. */
  order?: Order | null;
  /** Cards are kept and chosen here; else their page comes at the end. */
  isRememberCreditCardsMode = true;
  paymentDetails?: PaymentDetails;
  /** What the shopper's EBT card pays, once the summary has reckoned it. */
  ebtCalculatedAmounts?: EbtCalculatedAmounts;
  /** How an order that an EBT card pays is divided anew. */
  resplit?: Resplit;

  /** The cart holds the changed order. */
  get isEdit(): boolean {
    return this.updateType.type === UPDATE_ORDER_PAYMENT_TYPE.EDIT_ORDER_UPDATE;
  }
}
